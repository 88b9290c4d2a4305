#include "bench/fixture.h"
#include "console/link/protocol/messages.h"
#include "memapi/simplenotifier.h"
#include "utilities/circularbuffer.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

namespace {

// With a fader of every channel shown.
class WithFaders : public Running {
public:
    WithFaders() {
        for (int channel = 0; channel < 56; ++channel)
            CSimpleNotifier::Create(*api, &window, "FEkInputFader/kFader", channel, nullptr);
    }

private:
    QObject window;
};

// From the ring in which the port leaves it to the stored value.
void incoming_change(benchmark::State& state) {
    WithFaders memory;
    CircularBuffer ring(1 << 16);
    std::array<unsigned char, 18> taken;
    int i = 0;
    for (auto _ : state) {
        const SysExMessage message = parameterChange(0, kInputFader, kFader, i % 56, unsigned(i / 56 % 1024));
        ring.write(message.data(), int(message.size()));
        ring.read(taken.data(), int(taken.size()));
        memory.api->MAPI_readMIDIFromPort(0, taken.data() + 1, int(taken.size()) - 1, true, false);
        if (++i % 1000 == 0) QCoreApplication::processEvents();
    }
    state.SetItemsProcessed(state.iterations());
}

// The road of a user's edit: rules, marks, the message in the outbox, and one observer waiting for its
// refresh.
void set_and_distribute(benchmark::State& state) {
    WithFaders memory;
    int i = 0;
    for (auto _ : state) {
        memory.api->MAPI_setValue(kInputFader, kFader, short(i % 56), i / 56 % 1024, Change::All, 1);
        if (++i % 1000 == 0) QCoreApplication::processEvents();
    }
    state.SetItemsProcessed(state.iterations());
}

} // namespace

BENCHMARK(incoming_change);
BENCHMARK(set_and_distribute);
