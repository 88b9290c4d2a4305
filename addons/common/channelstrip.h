#pragma once

#include "addons/common/stripparts.h"
#include "addons/common/stripwindow.h"
#include "memapi/vocabulary.h"
#include "widgets/controls/labeldisplay.h"

// A strip of one of the overviews, with what they have in common.
class ChannelStrip : public Strip {
public:
    ChannelStrip(const forms::Form& form, QWidget* parent, int number);

protected:
    void numberIn(const char* label);
    // The console's name of the channel, from the given parameter on.
    void nameIn(const char* editor, const QString& address);
    // While a send is dragged, its level takes the display's place.
    void sendsShownIn(const char* display);
};

// A strip whose block of sends shows one of several groups of them. All strips of a window show the same one,
// which a choice in any of them changes.
class SendStrip : public ChannelStrip {
public:
    SendStrip(const forms::Form& form, QWidget* parent, int number,
              std::span<const strips::SendSource> sources);

    int source() const { return wanted; }
    void chooseForAll(int source);

protected:
    // Sends that can't be changed, a bit for each. Told by look(), where it is needed.
    unsigned fixedSends = 0;

    void refresh() override;

private:
    CCompositeAux& sends() const { return *ui.get<CCompositeAux>("CompositeAux"); }

    const std::span<const strips::SendSource> offered;
    int wanted = 0;
    int shown = 0;
    unsigned shownFixed = 0;
};

namespace strips {

// The grounds of a strip's sections, one below the other.
std::vector<forms::Row> sections(std::span<const StripLayer> layers, const QString& pictures,
                                 int width = strips::width, const char* parent = "");

// The sections of all kinds of inputs, of which two have names of their own.
constexpr std::array<StripLayer, 13> inputSections(const char* patch, const char* pan) {
    return {{{patch, "Patch", 14, "patch"},
             {"HA_Gain", "HA", 38, "hagain"},
             {"High_Pass_Filter", "HPF", 26, "hpf"},
             {"Insert", "Insert/D.Out", 31, "insert"},
             {"Equalizer", "EQ", 50, "eq"},
             {"Gate", "Dynamics 1", 28, "dyn_1"},
             {"Compressor", "Dynamics 2", 28, "dyn_2"},
             {"CompositeAux", "Send 1-4", 54},
             {"CompositeAux", "Send 5-8", 40},
             {"CompositeAux", "Send 9-12", 40},
             {"CompositeAux", "Send 13-16", 41},
             {"Pan", pan, 38, "pan"},
             {"Fader", nullptr, 220, "fdr"}}};
}

// Parts of looks that several kinds of strips share.

// The keys of Column::pan() for stereo and mono, or the one in their place.
void showRouting(forms::View& view, bool leftCentreRight);
// Shows the controls of an input's head amp, while there is one.
void showHeadAmp(forms::View& view, std::initializer_list<const char*> controls, bool connected);
// The first processor is a gate, or one of several that reduce levels.
void showDynamics1(forms::View& view, const char* meter, const QString& pictures, int type);

// The first mix that carries the surround channels, and how many do.
struct SurroundBuses {
    int mode; // 0: none; 3-1, 5.1, 6.1
    int first;
    int count;
    bool contain(int bus) const { return bus >= first && bus < first + count; }
};
SurroundBuses surroundBuses(FollowedValues& values);
// Mixes whose sends have a fixed level, a bit for each. They are fixed in pairs.
unsigned fixedMixes(FollowedValues& values);

} // namespace strips
