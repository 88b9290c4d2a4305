/*
 * Holds what the strips of several overviews share. A SendStrip keeps the source that is wanted
 * apart from the one shown: chooseForAll() sets the first in all strips of the same parent, and
 * refresh() rebuilds the block of sends only where the two differ. The functions in `strips` lay
 * out sections, write shared parts of a look into a view, and read bus settings as ranges or bits.
 */
#include "addons/common/channelstrip.h"

#include "memapi/nameobserver.h"
#include "widgets/artwork/art.h"
#include "widgets/forms/rows.h"
#include "widgets/graphs/eqcurve.h"

ChannelStrip::ChannelStrip(const forms::Form& form, QWidget* parent, int number)
    : Strip(form, parent, number) {
    for (CEqCurve* curve : findChildren<CEqCurve*>()) curve->setMustCatchHandle(true);
}

void ChannelStrip::numberIn(const char* label) {
    ui.get<CLabelDisplay>(label)->setText(QString::number(number()));
}

void ChannelStrip::nameIn(const char* editor, const QString& address) {
    TNameObserver::CreateAndConnect(ui.get(editor), address, true, 2, false);
}

// The signals come from the block as a whole, so they stay connected when refresh() replaces its
// sends.
void ChannelStrip::sendsShownIn(const char* name) {
    auto* display = ui.get<CLabelDisplay>(name);
    for (CCompositeAux* sends : findChildren<CCompositeAux*>()) {
        connect(sends, &CCompositeAux::alternativeDisplayBegin, display, &CLabelDisplay::altDisplayBegin);
        connect(sends, &CCompositeAux::alternativeDisplayEnd, display, &CLabelDisplay::altDisplayEnd);
        connect(sends, &CCompositeAux::textualValueChange, display, &CLabelDisplay::setText);
    }
}

// Wanted and shown both start at 0, so refresh() sets nothing up for the first source: the form
// must already contain it. The array of sources must outlive the strip.
SendStrip::SendStrip(const forms::Form& form, QWidget* parent, int number,
                     std::span<const strips::SendSource> sources)
    : ChannelStrip(form, parent, number)
    , offered(sources) {}

void SendStrip::chooseForAll(int source) {
    // This strip is among the children too. The index must be valid for the sources of each strip
    // found.
    for (QObject* each : parent()->children()) {
        auto* strip = dynamic_cast<SendStrip*>(each);
        if (!strip) continue;
        strip->wanted = source;
        strip->arrange();
    }
}

void SendStrip::refresh() {
    const MemLocker lock(*boundMemory());
    ChannelStrip::refresh();
    if (wanted != shown) {
        const strips::SendSource& source = offered[wanted];
        sends().setNumChildren(0); // those that stayed would keep their addresses
        sends().setChildIndexStart(source.first);
        sends().setNumChildren(source.count);
        sends().setNamedAddress(source.address);
        sends().setPixmap(art::pixmap(source.picture));
        boundMemory()->MAPI_bindChannel(&sends(), channel());
        shown = wanted;
        // The sends have just been made anew, so each fixed one must count as changed below.
        shownFixed = 0;
    }
    // Only differences are passed on: from 0011 to 1100 all four bits differ, so sends 0 and 1 are
    // released and 2 and 3 fixed.
    const unsigned changed = fixedSends ^ shownFixed;
    for (int send = 0; send < offered[shown].count; ++send)
        if (changed >> send & 1) sends().setFixed(fixedSends >> send & 1, send);
    shownFixed = fixedSends;
}

namespace strips {

std::vector<forms::Row> sections(std::span<const StripLayer> layers, const QString& pictures, int width,
                                 const char* parent) {
    std::vector<forms::Row> rows;
    int top = 0;
    for (const auto& [widget, name, height, ground] : layers) {
        // A layer without a ground gets no frame but still takes its height: in inputSections()
        // the sends fill 215 to 390, where the pan section begins.
        if (ground) rows.push_back(forms::frame(widget, parent, {0, top, width, height}, pictures + ground));
        top += height;
    }
    return rows;
}

void showRouting(forms::View& view, bool leftCentreRight) {
    view.shown["onofLCR"] = leftCentreRight;
    view.shown["onofStereo"] = view.shown["onofMono"] = !leftCentreRight;
}

void showHeadAmp(forms::View& view, std::initializer_list<const char*> controls, bool connected) {
    for (const char* each : controls) view.shown[each] = connected;
}

void showDynamics1(forms::View& view, const char* meter, const QString& pictures, int type) {
    const bool gate = type == kGate;
    const QString name = meter;
    // The number of images must match the picture chosen below, so both depend on the same test.
    view.properties[name + ".nSubImages"] = gate ? 4 : 7;
    view.properties[name + ".meterThresholdTableId"] = gate ? 0 : 6;
    view.pictures[name] = pictures + (gate ? "_lmt_gate" : "_lmt_comp");
}

SurroundBuses surroundBuses(FollowedValues& values) {
    constexpr int channels[] = {0, 4, 6, 7};
    const int mode = values.value("kSceneSurroundMode/kSurroundMode", 0);
    const int first = values.value("kSetupSurrBusGroup/kSurrBusGroup", 0) ? 8 : 0;
    // Mode 2 with the second group gives mixes 8 to 13. An unknown mode gives a count of 0, so
    // that contain() is false for every bus.
    return {mode, first, mode >= 0 && mode < 4 ? channels[mode] : 0};
}

unsigned fixedMixes(FollowedValues& values) {
    constexpr int fixed = 2;
    unsigned mixes = 0;
    // Only the even bus of a pair is asked, and its answer holds for both: bus 4 sets bits 4 and
    // 5, 0x30.
    for (int bus = 0; bus < 16; bus += 2)
        if (values.value("kMixBusType/kBusType", bus) == fixed) mixes |= 3u << bus;
    return mixes;
}

} // namespace strips
