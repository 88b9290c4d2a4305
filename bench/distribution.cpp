/*
 * Measures how long random edits take to reach their observers. Each channel of each parameter
 * gets an observer before the timing starts; the loop then sets values and turns the event loop
 * now and then, so that waiting notifications go out. The observers' counts are added up
 * afterwards.
 */
#include "bench/fixture.h"
#include "memapi/simplenotifier.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

#include <random>

namespace {

class Observer : public TMemProxyBasic {
public:
    // Only counts the calls; the data is ignored, so the observer itself costs next to nothing.
    void process(const Q_UINT8*, int, Q_UINT32) override { ++refreshes; }
    std::int64_t refreshes = 0;
};

// 100,000 edits anywhere in a scene, every parameter observed, until the last observer has been told.
void set_and_observe_random(benchmark::State& state) {
    constexpr int Edits = 100'000;
    constexpr int PerTurn = 1000; // between two turns of the event loop
    Running memory;
    IMemAPI& api = *memory.api;
    struct Address {
        short element, parameter, channel;
    };
    std::vector<Address> addresses;
    for (short e = 1; e <= 161; ++e)
        for (short p = 0; p < api.MAPI_numParameters(e, nullptr); ++p)
            for (short c = 0; c < api.MAPI_numChannels(e, nullptr); ++c) addresses.push_back({e, p, c});
    std::vector<std::unique_ptr<Observer>> observers;
    for (const Address& a : addresses) {
        // Held by pointer, because the memory is given the address of each observer and the vector
        // moves its elements as it grows.
        observers.push_back(std::make_unique<Observer>());
        api.MAPI_registerObserver(observers.back().get(), observerKey(a.element, a.parameter, a.channel));
    }
    // The fixed seed gives the same edits in each run, which keeps results comparable.
    std::mt19937 random(1);
    const unsigned all = api.MAPI_allChangeKinds(nullptr);
    for (auto _ : state) {
        for (int i = 0; i < Edits; ++i) {
            const Address& a = addresses[random() % addresses.size()];
            const int low = api.MAPI_minValue(a.element, a.parameter, a.channel, nullptr);
            // Counted unsigned, since the distance can exceed an int: from -100 to 50 it is 150.
            const unsigned span =
                unsigned(api.MAPI_maxValue(a.element, a.parameter, a.channel, nullptr)) - low;
            // span + 1 takes in the highest value. For the full range it would wrap to 0 and
            // divide by zero, so there the random number is used as it is.
            const int value = low + int(span == ~0u ? random() : random() % (span + 1));
            api.MAPI_setValue(a.element, a.parameter, a.channel, value, all, 1);
            if (i % PerTurn == 0) QCoreApplication::processEvents();
        }
        // Turns the loop once more, so that the edits since the last turn are also part of the
        // time.
        QCoreApplication::processEvents();
    }
    std::int64_t refreshes = 0;
    for (const auto& observer : observers) refreshes += observer->refreshes;
    // Divided by the iterations, so it reads as refreshes per 100,000 edits.
    state.counters["refreshes"] = benchmark::Counter(double(refreshes), benchmark::Counter::kAvgIterations);
    state.SetItemsProcessed(state.iterations() * Edits);
}

BENCHMARK(set_and_observe_random)->Unit(benchmark::kMillisecond);

} // namespace
