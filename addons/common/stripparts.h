#pragma once

#include "widgets/controls/compositeaux.h"
#include "widgets/forms/form.h"

// The parts that the strips of all kinds of channels are made of. A strip's form puts the parts together;
// which pictures it needs follows from its rows.
namespace strips {

inline constexpr int width = 54; // of a channel

// A channel within a strip. In its addresses "*" stands for its module: "k*Fader/kFader".
struct Column {
    QString pictures; // how their names begin: "talvo_over"
    QString module;
    QString code = "FE";
    int left = 0;
    unsigned selectOffset = 0; // from the strip's channel to the console's number of it

    Column at(int newLeft) const { return {pictures, module, code, newLeft, selectOffset}; }
    QString picture(const char* name) const { return pictures + '_' + name; }
    QString address(QString pattern) const { return code + pattern.replace('*', module); }
    QRect place(const QRect& at) const { return at.translated(left, 0); }

    forms::Row key(const char* object, const char* parent, QPoint at, const char* picture,
                   const QString& parameter) const;
    forms::Row selectKey(const char* object, const char* parent) const;
    forms::Row value(const char* object, const char* parent, int top, const char* editFormat = nullptr) const;
    // The lamps of gain reduction, or of a gate.
    forms::Row reduction(const char* object, const char* parent, int processor = 1) const;
    forms::Row name(const char* object, const char* parent, int top = 204) const;

    // The sections that strips are put together from, by their controls' names.
    struct HeadAmp {
        const char *gain, *value, *phantom, *phase;
        const char *filter, *frequency;
    };
    // With the high-pass filter, which has a section of its own.
    std::vector<forms::Row> headAmp(const HeadAmp& names) const;
    std::vector<forms::Row> equalizer(const char* parent, const char* on, const char* curve) const;
    std::vector<forms::Row> dynamics(const char* parent, const char* on, const char* lamps,
                                     int processor = 1) const;
    // With keys for the routing to stereo and mono, in place of which one for all three may stand.
    std::vector<forms::Row> pan(const char* parent, const char* dial, const char* value,
                                const char* knob = "knob_st_61") const;

    struct Fader {
        const char* fader;
        const char* value;
        const char* number; // of the channel
        const char* cue = nullptr;
        const char* on = nullptr;
        const char* muteGroups = nullptr;
        // Marks of a channel that is safe from recalls and group mutes; DCAs can't be muted by groups.
        const char* recallSafe = "recallSafe";
        const char* muteSafe = "muteSafe";
        const char* cap = "fdr_knob";
        int top = 50;
    };
    // Inputs also show their DCAs.
    std::vector<forms::Row> fader(const char* parent, const Fader& names) const;

private:
    forms::Row smallKey(const char* object, const char* parent, QPoint at, const char* picture,
                        const char* parameter) const;
    forms::Row dial(const char* object, const char* parent, const char* picture, int tableId,
                    const char* parameter, const char* display) const;
    // Groups that a channel belongs to, in a column of numbers.
    forms::Row groups(const char* object, const char* parent, int left, const char* picture,
                      const char* parameter) const;
};

// A group of sends that a block can show.
struct SendSource {
    const char* picture; // behind them
    int count;
    int first;                   // number
    const char* address;         // see CCompositeAux
    const char* marks = nullptr; // beside the bars in place of numbers, separated by ";"
    const char* title = nullptr; // above them, where no choice of sources stands
};

struct SendBlock {
    QRect at;
    const char* layers = "40;40;40;41"; // heights
    int header = 14;
    int margin = 15;
    CCompositeAux::EAddressingMode mode = CCompositeAux::eMix;
};

forms::Row sends(const char* object, const char* parent, const SendBlock& block, const SendSource& source);

// Paints the grounds of all its sources. Before the form is built.
void addSendGrounds(const SendBlock& block, std::span<const SendSource> sources);

// All other pictures that the rows show; and those that a strip exchanges, of the given size.
std::vector<forms::Paint> picturesOf(const std::vector<forms::Row>& rows, const QString& pictures);
void addPicture(const QString& pictures, const char* name, QSize size);

} // namespace strips
