#include "console/link/sync/recordtransfer.h"
#include "memapi/simplenotifier.h"
#include "memapi/times.h"
#include "tests/bytes.h"
#include "tests/link/fixture.h"

#include <gtest/gtest.h>

#include <random>
#include <set>
#include <thread>

namespace {

// Every parameter, of its first channel, with a value that it does not have.
template <class Use> void forEachParameter(const Link& link, const Use& use) {
    for (short element = 1; element < kModuleCount; ++element)
        for (short p = 0; p < link.api->MAPI_numParameters(element, nullptr); ++p) {
            const int lowest = link.api->MAPI_minValue(element, p, 0, nullptr);
            const int highest = link.api->MAPI_maxValue(element, p, 0, nullptr);
            const int present = link.api->MAPI_getValue(element, p, 0, 0, nullptr);
            use(SimConsole::Address{element, p, 0}, present == highest ? lowest : highest);
        }
}

} // namespace

TEST(Live, AUsersChangeIsSentOnce) {
    Link link;
    link.goOnline();
    EXPECT_EQ(link.set(kInputEQ, kEQ4G, 5, 120), S_OK);
    EXPECT_EQ(link.set(kInputEQ, kEQ4G, 5, 120), S_OK);
    EXPECT_EQ(link.set(kInputEQ, kEQ4G, 6, 90, 0), S_OK); // not to be transmitted
    link.quiet();
    EXPECT_EQ(link.told(), QList{bytes("F0 id 10 3E 1101 003C 0016 0005 0000000078 F7")});
}

TEST(Live, ChangesMadeWhileIntermediateOnesAreIgnoredAreSentAsWell) {
    Link link;
    link.goOnline();
    link.api->MAPI_setIgnoreIntermediateChanges(true);
    link.set(kInputEQ, kEQ4G, 5, 120);
    link.api->MAPI_setIgnoreIntermediateChanges(false);
    EXPECT_TRUE(link.console.waitForMessages(1));
}

TEST(Live, AChangeOfTheConsoleIsShownAndNotSentBack) {
    Link link;
    link.goOnline();
    QObject window;
    auto* const dial =
        CSimpleNotifier::Create(*link.api, &window, "FEkInputEQ/kEQ4G;10FEkMixEQ/kEQ4G", 5, nullptr);
    std::vector<int> shown;
    QObject::connect(dial, &CSimpleNotifier::valueChanged, [&](int value) { shown.push_back(value); });

    link.console.edit({kInputEQ, kEQ4G, 5}, 120);
    ASSERT_TRUE(eventually([&] { return !shown.empty(); }));
    EXPECT_EQ(shown, std::vector{120});
    link.quiet();
    EXPECT_TRUE(link.console.messages().isEmpty());

    dial->setValue(60);
    link.quiet();
    EXPECT_EQ(link.told(), QList{bytes("F0 id 10 3E 1101 003C 0016 0005 000000003C F7")});
}

// Also not by way of the rules that a change sets off.
TEST(Live, NothingThatTheConsoleChangesIsSentBack) {
    Link link;
    link.goOnline();
    const int before = link.console.changesHeard();
    forEachParameter(link, [&](const SimConsole::Address& address, int value) {
        const QByteArray message = wire::parameterChange(0, address, value);
        link.api->MAPI_processMIDI(message.data(), int(message.size()), false, false);
    });
    link.quiet();
    EXPECT_EQ(link.console.changesHeard(), before); // it is only asked for what isn't possible here
}

TEST(Live, WhateverTheUserChangesIsSentOnceAndNothingElse) {
    Link link;
    link.goOnline();
    std::set<QByteArray> changed;
    forEachParameter(link, [&](const SimConsole::Address& address, int value) {
        link.set(address.element, address.parameter, address.channel, value);
        changed.insert(wire::parameterChange(0, address, 0).first(12));
    });
    link.quiet();
    std::set<QByteArray> sent;
    for (const QByteArray& message : link.console.messages()) {
        const wire::Class kind = wire::kindOf(message);
        if (kind == wire::DumpRequest || kind == wire::Request) continue; // what the console has made of it
        EXPECT_TRUE(changed.contains(message.left(12))) << message.toHex(' ').data();
        EXPECT_TRUE(sent.insert(message.left(12)).second) << message.toHex(' ').data();
    }
    EXPECT_GT(sent.size(), 1500u);
}

TEST(Live, ComingOnlineAsksForTheConsolesState) {
    Link link;
    QList<QByteArray> asked;
    link.port.overhear([&](const QByteArray& message) { asked += message; });
    link.goOnline();
    link.port.overhear({});     // or it would go on beside this thread
    EXPECT_GE(asked.size(), 8); // first of all which cards it has, and whether it is busy
    EXPECT_EQ(asked.value(0), bytes("F0 id 30 3E 1101 0335 0000 0000 F7"));
    link.api->MAPI_setOnline(Online::Connected);
    link.quiet();
    EXPECT_TRUE(link.console.messages().isEmpty());
}

TEST(Live, OnlyWhatTheConsolesUserChangesChangesTheDocument) {
    Link link;
    link.console.setValue({kBackupCurrentFs, kCurrentFs, 0}, 3); // found when the link comes up
    link.console.setValue({kSetupVESKAType, kVESKAType, 2}, 1);
    link.goOnline();
    EXPECT_EQ(link.value(kBackupCurrentFs, kCurrentFs, 0), 3);
    const auto& document = link.api->document();
    EXPECT_FALSE(document.DSL_documentDirty());
    link.console.edit({kMixFader, kFader, 2}, link.value(kMixFader, kFader, 2));
    link.quiet();
    EXPECT_FALSE(document.DSL_documentDirty());
    EXPECT_EQ(link.value(kSetupVESKAType, kVESKAType, 2), 0); // the user decides whose set-up counts
    link.console.edit({kSetupVESKAType, kVESKAType, 2}, 1);
    link.quiet();
    EXPECT_TRUE(document.DSL_documentDirty());
}

TEST(Live, TakesOnlyWhatIsMeantForItAndWhole) {
    Link link;
    link.goOnline();
    link.preferences.values[2] = 0; // the selections of the console are not followed
    link.console.editAllChannels(kMatrixFader, kFader, {1, 2, 3, 4, 5, 6, 7, 8});
    link.console.editAllChannels(kMixFader, kFader, {1, 2, 3});
    link.console.edit({kBackupKeySelect, kKeySelectSelCh, 0}, 7);
    link.console.edit({kInputEQ, kEQ4G, 56}, 7);
    link.console.edit({kInputEQ, 23, 0}, 7);
    link.console.edit({600, 0, 0}, 7);
    link.console.say(wire::parameterChange(1, {kInputEQ, kEQ4G, 0}, 7));
    link.quiet();
    EXPECT_EQ(link.value(kMatrixFader, kFader, 7), 8);
    EXPECT_EQ(link.value(kMixFader, kFader, 0), 823);
    EXPECT_EQ(link.value(kBackupKeySelect, kKeySelectSelCh, 0), 0);
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 0), 0);

    link.api->MAPI_setOnline(Online::Answers);
    link.console.edit({kInputEQ, kEQ4G, 0}, 7);
    link.quiet();
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 0), 0);
    EXPECT_TRUE(link.console.messages().isEmpty());
}

TEST(Live, FollowsTheConsoleAlsoWhereItsUserHasNoRights) {
    Link link;
    link.goOnline();
    link.console.edit({kUK_UserLevel, kUserLevel, 0}, 1); // a guest
    link.quiet();
    link.console.edit({kInputFader, kFader, 3}, 500);
    link.quiet();
    EXPECT_EQ(link.value(kInputFader, kFader, 3), 500);
}

TEST(Live, AConsoleThatFallsSilentCountsAsGone) {
    Link link({.consoleSilence = std::chrono::milliseconds(150)});
    std::vector<bool> online;
    QObject::connect(&link.api->document(), &CorvanIMemAPIQObject::onlineChanged,
                     [&](bool on) { online.push_back(on); });
    link.api->rebuild(); // two that are apart would stay offline
    link.toConsole.cut(std::chrono::milliseconds(0));
    link.console.sayAlive();
    ASSERT_TRUE(eventually([&] { return std::ranges::count(online, true) && !online.back(); }));
    link.console.forget();
    link.console.sayAlive();
    ASSERT_TRUE(eventually([&] { return online.back(); }));
    EXPECT_TRUE(link.console.waitForMessages(26)); // asked anew
}

// Nobody here knows that byte before the console has said it.
TEST(Live, TheConsolesMakerIsLearntFromItsSignOfLife) {
    constexpr int maker = 0x2A;
    constexpr SimConsole::Address fader{kInputFader, kFader, 3};
    const auto fromAnother = [&](int value) { return wire::parameterChange({0, maker + 1}, fader, value); };
    Link link;
    link.console.setMaker(maker);
    link.console.say(wire::parameterChange({0, maker}, fader, 7)); // tells nothing of itself
    link.quiet();
    EXPECT_NE(link.value(kInputFader, kFader, 3), 7);
    link.goOnline();
    link.console.edit(fader, 500);
    link.console.say(fromAnother(7));
    for (const int device : {0, 1}) // nor does it count while this one answers
        link.console.say(wire::alive({device, maker + 1}));
    link.console.say(fromAnother(7));
    link.quiet();
    EXPECT_EQ(link.value(kInputFader, kFader, 3), 500);
    EXPECT_EQ(link.set(kInputFader, kFader, 3, 300), S_OK);
    link.quiet();
    EXPECT_EQ(link.console.value(fader), 300);

    // After a break, a single sign of life with another byte may be a spoilt one. Another console tells
    // twice.
    for (const int now : {maker, maker + 1}) {
        ASSERT_TRUE(eventually([&] {
            link.api->document().consoleNotResponding();
            return !(link.api->MAPI_online() & Online::Answers);
        }));
        link.console.setMaker(now);
        link.console.say(wire::alive({0, maker + 1}));
        link.console.sayAlive();
        ASSERT_TRUE(eventually([&] { return link.api->fullyOnline(); }));
        link.quiet();
        EXPECT_EQ(link.set(kInputFader, kFader, 3, now), S_OK);
        link.quiet();
        EXPECT_EQ(link.console.value(fader), now);
    }

    // The next time it is known from the first question on, which is answered before any sign of life.
    Link next;
    next.console.setMaker(maker + 1);
    next.preferences.values = link.preferences.values;
    next.api->MAPI_associate(&next.port, &next.preferences, 0, nullptr);
    next.toConsole.cut(std::chrono::milliseconds(0));
    next.switchOn();
    EXPECT_TRUE(eventually([&] { return next.api->fullyOnline(); }));
}

// The console may go on telling what was asked for before, with no room for a sign of life. Meanwhile the
// next record is awaited.
TEST(Live, AConsoleThatTellsWhatNobodyAwaitsIsThere) {
    Link link;
    const auto isThere = [&] {
        link.api->document().consoleNotResponding(); // for as long as it takes to count as gone
        return link.api->MAPI_online() & Online::Answers;
    };
    link.goOnline();
    ASSERT_TRUE(eventually([&] { return !isThere(); }));
    link.console.sayAlive();
    ASSERT_TRUE(eventually([&] { return link.api->MAPI_online() & Online::Answers; }));
    link.console.say(wire::dumpPacket(0, 'S', 0x201, 0, 4, "12345678"));
    ASSERT_TRUE(eventually([&] { return link.console.hasSaidAll() && link.fromConsole.idle(); }));
    {
        const MemLocker lock(*link.api);
        link.api->blocks().await({});
    }
    EXPECT_TRUE(isThere());
}

// A sweep over many controls at once: all of it is sent, in order, and the event loop goes on running.
// Mono inputs: the second half of a stereo input would already have its value.
TEST(Live, ABurstKeepsTheWindowsAlive) {
    Link link;
    link.goOnline();
    std::atomic<bool> done = false;
    std::thread worker([&] {
        for (int i = 1; i <= 10'000; ++i) link.set(kInputFader, kFader, i % 48, 1 + i / 48);
        done = true;
    });
    std::chrono::steady_clock::duration longest{};
    while (!done) {
        const auto start = std::chrono::steady_clock::now();
        link.value(kInputFader, kFader, 0);
        QCoreApplication::processEvents();
        longest = std::max(longest, std::chrono::steady_clock::now() - start);
    }
    worker.join();
    EXPECT_LT(longest, std::chrono::seconds(4)); // the console takes six

    ASSERT_TRUE(link.console.waitForMessages(10'000, std::chrono::seconds(60)));
    link.quiet();
    const QList<QByteArray> heard = link.told();
    ASSERT_EQ(heard.size(), 10'000);
    for (int i = 1; i <= 10'000; ++i)
        ASSERT_EQ(heard[i - 1], wire::parameterChange(0, {kInputFader, kFader, i % 48}, 1 + i / 48)) << i;
}

// Nothing is read beyond the end of a message, and only a good one changes anything.
TEST(Live, TruncatedMessagesChangeNothing) {
    Link link;
    link.goOnline();
    const QList<QByteArray> messages = {
        wire::parameterChange(0, {kInputEQ, kEQ4G, 5}, 120),
        wire::command(0, "ChCPMvCl", "CHCLEAR_").word(0).word(3).word(1).word(0).end(),
        wire::command(0, "WindCtrl", "ABCDEFGH").word(1).end(),
        wire::dumpPacket(0, 'S', 0x201, 0, 0, "12345678"),
        bytes("F0 id 10 3E 1121 05 00 7F 00 01 F7"),
    };
    link.api->document().DSL_setDocumentDirty(false);
    for (const QByteArray& message : messages)
        for (qsizetype length = 0; length < message.size(); ++length) {
            const std::vector<char> exact(message.begin(), message.begin() + length);
            link.api->MAPI_processMIDI(exact.data(), int(exact.size()), false, false);
        }
    EXPECT_FALSE(link.api->document().DSL_documentDirty());
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 0);
}

// Nearly good messages, of which some get as far as the memory; sanitizers watch what they do there.
TEST(Live, SurvivesNoise) {
    Link link;
    link.goOnline();
    std::minstd_rand random(7);
    const auto pick = [&](qsizetype below) { return int(random() % std::uint32_t(below)); };
    for (int i = 0; i < 200'000; ++i) {
        QByteArray message = i % 64
                                 ? wire::parameterChange(0, {pick(540), pick(30), pick(130)}, int(random()))
                                 : wire::command(0, "ChCPMvCl", i % 128 ? "CHMOVE__" : "CHPASTE_")
                                       .word(pick(6))
                                       .word(pick(60))
                                       .word(pick(60))
                                       .word(0)
                                       .end();
        if (pick(3) == 0) message[pick(message.size())] = char(random());
        const std::vector<char> exact(message.begin(), message.end() - pick(2));
        link.api->MAPI_processMIDI(exact.data(), int(exact.size()), false, false);
    }
}
