#include "console/link/corvanimemapi.h"
#include "console/link/protocol/messages.h"
#include "memapi/simplenotifier.h"
#include "platform/services.h"
#include "utilities/circularbuffer.h"

#include <benchmark/benchmark.h>

#include <QApplication>

namespace {

class SilentPort : public TMIDIProxyInOut {
public:
    int read(int length, const void*, bool, bool) override { return length; }
    bool send(int, const unsigned char*) override { return true; }
    QUuid portIdentity(int) override { return {}; }
    Result setPorts(const QUuid*, int) override { return S_OK; }
    void setPortFlag(unsigned char) override {}
    unsigned char portFlag() override { return 0; }
};

// The memory as it runs in the editor, with a fader of every channel shown.
class Running {
public:
    Running() {
        static int argc = 1;
        static char name[] = "talvo2_bench";
        static char* argv[] = {name, nullptr};
        qputenv("QT_QPA_PLATFORM", "offscreen");
        if (!qApp) static QApplication application(argc, argv);
        api = new CorvanIMemAPI;
        api->MAPI_associate(&port, nullptr, 0, nullptr);
        for (int channel = 0; channel < 56; ++channel)
            CSimpleNotifier::Create(*api, &window, "FEkInputFader/kFader", channel, nullptr);
    }
    ~Running() {
        api->MAPI_associate(nullptr, nullptr, 0, nullptr);
        api->Release();
    }

    CorvanIMemAPI* api;

private:
    SilentPort port;
    QObject window;
};

// From the ring in which the port leaves it to the stored value.
void incoming_change(benchmark::State& state) {
    Running memory;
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
    Running memory;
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
