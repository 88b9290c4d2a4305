#include "console/link/files/sessionfiles.h"
#include "console/link/selections.h"
#include "console/SourceFiles/dictionary.h"
#include "console/SourceFiles/rules/usersettings.h"
#include "platform/persistentstream.h"
#include "tests/console/blocks.h"
#include "tests/console/desk/records.h"
#include "tests/sync/storm.h"

#include <map>

namespace {

using LiveValues = std::map<ParamAddress, int>;

enum User { Administrator, Guest, SomebodyElse };
enum Card { WithoutFormat0 = 1, WithAllFormats = 7 };

// The properties of a console that no session changes.
struct Equipment {
    int rate;
    Card card;
    bool testTone;
    User user = Administrator;

    void put(SimConsole& console) const {
        console.setValue({kBackupCurrentFs, kCurrentFs, 0}, rate);
        for (int slot = 0; slot < 3; ++slot) {
            console.setValue({kBackupDIOSlot, kSlotCardID, slot}, card);
            for (const int format : {kSlotHighFsFormIn, kSlotHighFsFormOut})
                console.setValue({kSetupSlotParam, format, slot}, card == WithoutFormat0);
        }
        console.setValue({kSetupOscSetting, kOscSettingOn, 0}, testTone);
        console.setValue({kSetupSurrMonitor, kSpeakerOscOn, 0}, testTone);
        console.setValue({kUK_UserLevel, kUserLevel, 0}, user);
    }
};

// The live values that travel in blocks.
LiveValues valuesOf(CMixerMemory& memory) {
    LiveValues all;
    for (const wire::BlockRun& run : wire::blockRuns()) {
        const auto [kind, part] = kindOfRun(run);
        for (int record = 0; kind <= 0 && record < run.count; ++record)
            for (const records::Place& place : records::placesOf(kind, part, record))
                if (const int module = place.module; ownerOf(module, place.parameter) != Owner::Each)
                    all[paramAddress(module, place.parameter, place.instance)] =
                        memory[module].GetRawValue(place.instance, place.parameter);
    }
    return all;
}

// Where a session has the value that belongs there; nothing when it has none.
std::optional<ParamAddress> placeInSession(const ParamAddress& at, User user) {
    if (ownerOf(at) != Owner::Both) return {};
    const auto copies =
        std::ranges::find(rules::kPreferenceCopies, at.module, &rules::PreferenceCopies::present);
    if (copies == std::end(rules::kPreferenceCopies)) return at;
    if (user == SomebodyElse) return {};
    return paramAddress(user == Guest ? copies->guest : copies->admin, at.parameter, at.instance);
}

} // namespace

// The next console may have other equipment, and another user.
TEST(ASessionThatTravels, ChangesNothingThatItDoesNotHold) {
    const struct {
        Equipment from, to;
    } ways[] = {{{3, WithAllFormats, true}, {3, WithAllFormats, false, Administrator}},
                {{0, WithoutFormat0, true}, {2, WithAllFormats, false, Guest}},
                {{3, WithAllFormats, false}, {0, WithoutFormat0, true, SomebodyElse}}};
    for (unsigned seed = 1; const auto& [from, to] : ways) {
        SCOPED_TRACE(testing::Message() << "way " << seed);
        QByteArray session;
        LiveValues saved;
        {
            Desk desk;
            desk.goOnline();
            TwoUsers(desk, seed).workAtTheConsole(300);
            from.put(desk.console);
            desk.quiet();
            ASSERT_EQ(desk.synchronise(false), S_OK);
            saved = valuesOf(desk.store.memory());
            PersistentStream stream(&session, QIODevice::WriteOnly);
            ASSERT_EQ(desk.api->document().DSL_saveToStream(stream, SessionFiles::EditorFile), S_OK);
        }
        Desk desk;
        desk.goOnline();
        TwoUsers(desk, 100 + seed++).workAtTheConsole(300);
        to.put(desk.console);
        desk.quiet();
        const LiveValues before = valuesOf(desk.store.memory());
        desk.api->document().DSL_clearDocument(SessionFiles::EditorFile);
        PersistentStream stream(session);
        ASSERT_EQ(desk.api->document().DSL_loadFromStream(stream, SessionFiles::EditorFile), S_OK);
        EXPECT_EQ(desk.synchronise(true), S_OK);
        QStringList wrong;
        for (const auto& [at, now] : valuesOf(desk.store.memory())) {
            const auto place = placeInSession(at, to.user);
            if (now != before.at(at) && !(place && now == saved.at(*place)))
                wrong << QStringLiteral("%1/%2[%3]: %4, was %5")
                             .arg(moduleName(at.module), parameterName(at.module, at.parameter))
                             .arg(at.instance)
                             .arg(now)
                             .arg(before.at(at));
        }
        EXPECT_EQ(wrong.join('\n').toStdString(), "");
        EXPECT_EQ(desk.difference(), "");
    }
}
