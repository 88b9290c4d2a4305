/*
 * Measures how long a large window of bound controls takes to show new values. Mixer builds the
 * strips, binds each dial, key and fader to the memory and remembers them as proxies. In each turn
 * change() sets all their parameters with the clock stopped, then the benchmark processes events
 * until the event filter has seen the last fader get its paint event.
 */
#include "bench/fixture.h"
#include "widgets/artwork/recipes.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/onoffbutton.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

namespace {

// Each strip has 8 dials, 8 texts, 3 keys and 1 fader, which makes 20 controls, and 50 strips make
// 1,000.
constexpr int kChannels = 50;
constexpr int kSends = 8;

// A window of 1,000 controls in strips: for each channel eight sends with their texts, three keys and a
// fader.
class Mixer : public QWidget {
public:
    explicit Mixer(IMemAPI& memory)
        : memory(memory) {
        const art::Picture pictures[] = {
            {"bench_knob", art::knob(theme::select), {25, 25}, 61},
            {"bench_key", art::key("ON", theme::on), {25, 11}, 3},
            {"bench_cap", art::faderCap(), {12, 24}, 1},
        };
        // Must come before the strips are built, because place() looks the pictures up by name.
        art::add(pictures);
        resize(kChannels * 28, 600);
        for (int channel = 0; channel < kChannels; ++channel) addStrip(channel);
        show();
        QCoreApplication::processEvents();
    }

    // Every parameter shown takes a new value, as if the console had sent it.
    void change(int value) {
        painted = false;
        // All kinds of change except the one for the console, so the new values are not marked for
        // sending there.
        const unsigned kinds = memory.MAPI_allChangeKinds(nullptr) & ~memory.MAPI_consoleChangeKind(nullptr);
        for (TMemProxy* proxy : proxies) {
            // The maximum plus one, so that the remainder lies between 0 and the maximum. A key
            // with a maximum of 1 gets 37 % 2 = 1, then 74 % 2 = 0, and so switches in each turn.
            const int range =
                memory.MAPI_maxValue(proxy->element, proxy->parameter, proxy->channel, nullptr) + 1;
            memory.MAPI_setValue(proxy->element, proxy->parameter, proxy->channel, value % range, kinds, 0);
        }
    }

    bool painted = false; // the last control since the last change

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        // Only adds to the flag: later events of other types must not clear it before the
        // benchmark looks.
        painted |= event->type() == QEvent::Paint;
        // The event goes on to the fader, which still has to paint itself.
        return false;
    }

private:
    template <class Control>
    Control* place(QWidget& strip, QRect place, const QString& address, const char* picture) {
        auto* control = new Control(&strip);
        control->setGeometry(place);
        control->setNamedAddress(address);
        // A fader takes one picture for its cap; the other controls take a strip of pictures and
        // need the number of its rows.
        if constexpr (std::is_same_v<Control, CFader>) {
            control->setThumbImage(art::pixmap(picture));
        } else {
            control->setnSubImages(art::find(picture)->rows);
            control->setCombinedImage(art::pixmap(picture));
        }
        // The address has to be set by now, as it says what is bound.
        memory.MAPI_bindProxy(control, 0);
        proxies.push_back(control);
        return control;
    }
    void addStrip(int channel) {
        auto& strip = *new QWidget(this);
        strip.setGeometry(channel * 28, 0, 28, height());
        // Two hexadecimal digits in front of the name choose the channel: channel 49 becomes "31".
        const QString number = QString("%1").arg(channel, 2, 16, QChar('0'));
        QWidget* last = nullptr;
        for (int send = 0; send < kSends; ++send) {
            auto* dial =
                place<CDial>(strip, {0, send * 38, 25, 25},
                             number + QString("kInputToMix/kMix%1Level").arg(send + 1), "bench_knob");
            dial->setTableId(5);
            auto* text = new CLabelDisplay(&strip);
            text->setGeometry(0, send * 38 + 26, 26, 9);
            connect(dial, &CDial::textualValueChange, text, &CLabelDisplay::setText);
        }
        // The keys follow at 318, 332 and 346 and the fader at 366, so its 200 pixels end at 566,
        // within the window's 600.
        int top = kSends * 38;
        for (const char* key : {"kInputToMix/kMix1On", "kInputToMix/kMix2On", "kInputOn/kChannelOn"})
            place<COnOffButton>(strip, {0, top += 14, 25, 11}, number + key, "bench_key");
        last = place<CFader>(strip, {0, top + 20, 12, 200}, number + "kInputFader/kFader", "bench_cap");
        // One control is watched for the whole window, which relies on this fader being painted
        // last.
        if (channel == kChannels - 1) last->installEventFilter(this);
    }

    IMemAPI& memory;
    std::vector<TMemProxy*> proxies;
};

// From the change of all parameters until the window is painted anew.
void refresh_controls(benchmark::State& state) {
    // Declared before the mixer, so that the bound controls are destroyed while the memory still
    // exists.
    Running memory;
    Mixer mixer(*memory.api);
    int value = 0;
    for (auto _ : state) {
        state.PauseTiming();
        // Successive values are 37 apart. The last fader must really change in each turn, or no
        // paint event comes and the loop below never ends.
        mixer.change(++value * 37);
        state.ResumeTiming();
        while (!mixer.painted) QCoreApplication::processEvents();
    }
}
BENCHMARK(refresh_controls)->Unit(benchmark::kMillisecond);

} // namespace
