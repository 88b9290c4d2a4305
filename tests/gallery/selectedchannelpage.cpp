#include "tests/addons/loadedaddon.h"
#include "tests/gallery/pages.h"

#include <QHBoxLayout>

namespace {

// A show in progress.
void fill(LoadedAddOn& desk) {
    for (int channel = 0; channel < 56; ++channel) {
        desk.set("kBackupInputHA/kHAConnected", channel, 1);
        desk.set("kInputFader/kFader", channel, 700 + channel * 7 % 300);
        desk.set("kIconInputChannel/kIconID", channel, channel % 39);
        desk.set("kNameInputChannel/kNameShort1", channel, 'L' << 24 | 'e' << 16 | 'a' << 8 | 'd');
        desk.set("kNameInputChannel/kNameShort2", channel, ' ' << 24 | 'V' << 16 | 'o' << 8 | 'x');
        desk.set("kInputEQ/kEQOn", channel, 1);
        desk.set("kInputEQ/kEQ1G", channel, -40);
        desk.set("kInputEQ/kEQ3G", channel, 70);
        desk.set("kInputDynamics1/kDynaOn", channel, 1);
        desk.set("kInputDynamics2/kDynaOn", channel, 1);
        desk.set("kInputToMix/kMix1Level", channel, 823);
        desk.set("kInputToMix/kMix4Level", channel, 640);
        desk.set("kInputToMix/kMix10Level", channel, 500);
    }
    desk.set("kMixPair/kPair", 2, 1);
    desk.set("kMixPair/kPair", 3, 1);
    desk.set("kMatrixPair/kPair", 0, 1);
    desk.set("kMatrixPair/kPair", 1, 1);
    desk.set("kMixBusType/kBusType", 6, 2);
    desk.set("kMixBusType/kBusType", 7, 2);
}

// The window as main and as locked view.
class SelectedChannelPage : public QWidget {
public:
    explicit SelectedChannelPage(int channel)
        : desk("talvo2_selectedChannel_addon") {
        fill(desk);
        desk.set("kBackupKeySelect/kKeySelectSelCh", 0, channel);
        auto* row = new QHBoxLayout(this);
        for (const int entry : {1, 2}) row->addWidget(views[entry - 1] = desk.open(entry).release());
    }
    // Before the memory that they are bound to.
    ~SelectedChannelPage() override {
        for (QWidget* view : views) delete view;
    }

private:
    LoadedAddOn desk;
    QWidget* views[2] = {};
};

const bool joined = [] {
    for (const auto& [name, channel] : {std::pair("Input", 0),
                                        {"Stereo input", 48},
                                        {"Mix", 58},
                                        {"Matrix", 74},
                                        {"Stereo", 80},
                                        {"Mono", 82}})
        gallery::join(name, [channel = channel] { return new SelectedChannelPage(channel); });
    return true;
}();

} // namespace
