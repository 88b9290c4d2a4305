#pragma once

#include "console/link/records.h"
#include "console/link/sync/librarylink.h"
#include "tests/sync/desk.h"

#include <map>

inline constexpr wire::Address theFader{kInputFader, kFader, 3};

using Scenes = std::map<int, int>; // levels by number

// An evening with a few scenes, which are told apart by the level of one fader.
struct Evening : Desk {
    // Scenes that were moved wait until the test sends them, however long that takes.
    static constexpr LinkTimes unhurried{.handsRest = std::chrono::milliseconds(5),
                                         .pulse = std::chrono::seconds(10),
                                         .selectiveReception = std::chrono::hours(1)};

    explicit Evening(const LinkTimes& times = unhurried)
        : Desk(times) {
        goOnline();
    }
    static void fill(CMixerMemory& memory, const Scenes& scenes) {
        for (const auto& [number, level] : scenes) {
            memory.SetValueOf(kInputFader, 3, kFader, level, Change::None);
            memory.library(0)->Store(0, 0, number, Change::None);
        }
    }
    void fillThere(const Scenes& scenes) {
        console.meanwhile([&] { fill(store.memory(), scenes); });
    }
    void share(const Scenes& scenes) {
        fillThere(scenes);
        EXPECT_EQ(synchronise(false), S_OK);
        quiet();
        console.forget();
    }
    // Then the session gets scenes of its own, and only the mix is brought together.
    void differ(const Scenes& common, const Scenes& ours, const Scenes& theirs) {
        share(common);
        api->agreement().part({PartingReason::ChangedOffline});
        fillThere(theirs);
        act([&](CLibraryBase&) { fill(api->image(), ours); });
        EXPECT_EQ(synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
        quiet();
        console.forget();
    }
    static void tune(CMixerMemory& memory, int gain) {
        for (int channel = 0; channel < 56; ++channel)
            for (const short parameter : {kEQ1G, kEQ2G, kEQ3G})
                memory.SetValueOf(kInputEQ, channel, parameter, gain, Change::None);
    }
    void tuneThere(int gain) {
        console.meanwhile([&] { tune(store.memory(), gain); });
    }
    void act(const std::function<void(CLibraryBase& scenes)>& user) {
        const MemLocker lock(*api);
        user(library(0));
    }
    // What both users do before the editor has heard of the console's, or asked for anything.
    void cross(const std::function<void()>& acts) {
        const Comparer::Pause pause(api->agreement().comparer());
        act([&](CLibraryBase&) { acts(); });
        console.settle();
    }
    void storeThere(int number, int level) {
        console.edit(theFader, level);
        console.command("LibStr__", "SCENE___", {number, kLiveRecords});
    }
    template <class Record> Scenes levels(Record recordOf) {
        const MemLocker lock(*api);
        Scenes all;
        for (int number = 1; number < 12; ++number)
            if (const std::vector<std::byte> record = recordOf(number); !record.empty())
                all[number] = *library(0).GetRecordField({kInputFader, kFader, 3}, record);
        return all;
    }
    Scenes here() {
        return levels([&](int number) { return MemoryRecords(api->image()).read(0, number); });
    }
    Scenes there() {
        return levels([&](int number) {
            const QByteArray block = console.block('M', number);
            const auto bytes = std::as_bytes(std::span(block));
            return std::vector(bytes.begin(), bytes.end());
        });
    }
    QObject& entry(int number) {
        QObject* object = nullptr;
        api->MAPI_libraryInfo(0, number, &object, nullptr, false, 0);
        return *object;
    }
    bool isUnsure(int number) { return entry(number).property("lib_unsure").toBool(); }
    int level() { return value(kInputFader, kFader, 3); }
    bool is(unsigned bit) const { return api->MAPI_online() & bit; }
    std::string line(const char* part = "difference") {
        return api->document().property(part).toString().toStdString();
    }
};
