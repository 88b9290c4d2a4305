#include "memapi/paraminfo.h"
#include "memapi/simplenotifier.h"
#include "memapi/undostep.h"
#include "tests/link/fixture.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QMouseEvent>
#include <QWidget>

namespace {

struct Address {
    int element, parameter, channel;
};

// A control without a face.
class Dial : public QWidget, public TMemProxy {
public:
    void process(const Q_UINT8* data, int operation, Q_UINT32) override {
        shown = memAPI->MAPI_getValue(element, parameter, channel, 0, nullptr);
        if (operation == MemOperation::Copy) TParamInfoWriter(*this, shown, MemOperation::stream(data));
        if (operation == MemOperation::Defaults || operation == MemOperation::AlternativeDefaults)
            set(memAPI->MAPI_defaultValue(element, parameter, channel,
                                          operation == MemOperation::AlternativeDefaults, nullptr));
    }
    void connectMemAPI() override {
        memAPI->MAPI_registerObserver(this, observerKey(element, parameter, channel));
    }
    void set(int value) {
        const UserAct act(*this, UserAct::Turn);
        memAPI->MAPI_setValue(element, parameter, channel, value, Change::All, 1);
    }
    void click(Qt::KeyboardModifiers modifiers = {}, Qt::MouseButton button = Qt::LeftButton) {
        QMouseEvent press(QEvent::MouseButtonPress, {}, {}, button, button, modifiers);
        QCoreApplication::sendEvent(this, &press);
    }
    void mousePressEvent(QMouseEvent*) override { ++presses; }
    void wheelEvent(QWheelEvent* event) override { set(shown + event->angleDelta().y() / 120); }

    int shown = -1;
    int presses = 0;
};

} // namespace

TEST(NamedAddress, FollowsTheChannelsOfAWindow) {
    const char* const eq = "FEkInputEQ/kEQ4G;10FEkMixEQ/kEQ4G;08FEkMatrixEQ/kEQ4G;03FEkStereoEQ/kEQ4G";
    const char* const sends = "FEkInputToMix/kMix11Level;10FE;080AkMixToMatrix/@kMatrix1Level;03FE;";
    const struct {
        const char* name;
        int channel;
        Address address;
    } cases[] = {
        {eq, 7, {kInputEQ, kEQ4G, 7}},
        {eq, 56, {kMixEQ, kEQ4G, 0}},
        {eq, 56 + 16, {kMatrixEQ, kEQ4G, 0}},
        {eq, 56 + 16 + 8 + 2, {kStereoEQ, kEQ4G, 2}},
        {eq, 56 + 16 + 8 + 3, {-1, -1, -1}},
        {sends, 3, {kInputToMix, kMix11Level, 3}},
        {sends, 60, {0, 0, 4}},
        {sends, 56 + 16 + 2, {kMixToMatrix, kMatrix1Level + 6, 10}},
        {"FCkInputFader/kFader", 2, {kInputFader, kFader, 50}},
        {"FDkBackupKeySelect/kKeySelectSelCh", 4, {kBackupKeySelect, kKeySelectSelCh, 5}},
        {"01kMixFadeTime/kFadeLevelOn", 30, {kMixFadeTime, kFadeLevelOn, 1}},
        {"FEkNoSuchModule/kFader", 3, {0, 0, 3}},
        {"F", 0, {-1, -1, -1}},
        {"GGkInputFader/kFader", 0, {-1, -1, -1}},
        {"FEkInputFader/kFader;1", 0, {-1, -1, -1}},
    };
    Link link;
    for (const auto& c : cases) {
        Dial dial;
        dial.setNamedAddress(c.name);
        link.api->MAPI_bindProxy(&dial, c.channel);
        EXPECT_EQ(std::tuple(dial.element, dial.parameter, dial.channel),
                  std::tuple(c.address.element, c.address.parameter, c.address.channel))
            << c.name << ' ' << c.channel;
        EXPECT_EQ(dial.connected, c.address.element >= 0);
    }

    TAddressTableRecord table[] = {{"kInputEQ/kEQ4G"}, {"kNothing/kEQ4G"}, {}};
    EXPECT_EQ(link.api->MAPI_resolveAddressTable(table), S_OK);
    EXPECT_EQ(std::pair(table[0].element, table[0].parameter), std::pair(short(kInputEQ), short(kEQ4G)));
    EXPECT_EQ(table[1].element, 0);
}

TEST(Binding, AWindowShowsAnotherChannel) {
    Link link;
    link.set(kInputFader, kFader, 3, 500);
    QWidget window;
    Dial fader;
    fader.setParent(&window);
    fader.setNamedAddress("FEkInputFader/kFader");
    link.api->MAPI_bindChannel(&window, 0);
    EXPECT_EQ(fader.shown, 0);
    link.api->MAPI_bindChannel(&window, 3);
    EXPECT_EQ(fader.shown, 500);
    EXPECT_FALSE(window.signalsBlocked() || fader.signalsBlocked());

    link.set(kInputFader, kFader, 0, 100); // no longer its channel
    link.set(kInputFader, kFader, 3, 200);
    EXPECT_TRUE(eventually([&] { return fader.shown == 200; }));
    // Requests for one window and then for all both count.
    fader.shown = -1;
    link.api->MAPI_forceRecursiveUpdate(&window);
    link.api->MAPI_forceRecursiveUpdate(nullptr);
    EXPECT_TRUE(eventually([&] { return fader.shown == -1; })); // there is no workspace
}

TEST(Values, HaveRangesAndDefaultsOfTheirOwn) {
    Link link;
    const auto byDefault = [&](Address a, bool alternative) {
        Result result = -99;
        const int value = link.api->MAPI_defaultValue(short(a.element), short(a.parameter), short(a.channel),
                                                      alternative, &result);
        return std::pair(value, result);
    };
    EXPECT_EQ(byDefault({kMixFader, kFader, 0}, false), std::pair(0, S_OK));
    EXPECT_EQ(byDefault({kInputToMix, kMix3Level, 0}, true), std::pair(823, S_OK));
    EXPECT_EQ(byDefault({kInputToMix, kMix3Level + 1, 0}, true), std::pair(0, E_FAIL));
    EXPECT_EQ(byDefault({kInputToMix, kMix3Level, 56}, false), std::pair(0, E_FAIL));
    EXPECT_EQ(link.api->MAPI_maxValue(kBackupEffect, kEffectVUAdjust, 0, nullptr), 20);
    EXPECT_EQ(link.api->MAPI_numChannels(kSetupCueInput, nullptr), 56);
    EXPECT_EQ(link.api->MAPI_numElements(nullptr), 530);

    const short bad[][3] = {{0, 0, 0},
                            {-1, 0, 0},
                            {530, 0, 0},
                            {kInputEQ, -1, 0},
                            {kInputEQ, 23, 0},
                            {kInputEQ, 0, 56},
                            {kInputEQ, 0x7FFF, 0x7FFF}};
    for (const auto& [element, parameter, channel] : bad) {
        EXPECT_EQ(link.api->MAPI_setValue(element, parameter, channel, 1, Change::All, 1), E_FAIL);
        EXPECT_EQ(link.api->MAPI_setValueAndNotify(element, parameter, channel, 1, Change::All), E_FAIL);
        EXPECT_EQ(link.api->MAPI_testChangeKinds(element, parameter, channel, 2, true), E_FAIL);
        EXPECT_EQ(link.api->MAPI_getValue(element, parameter, channel, 0, nullptr), 0);
    }
    EXPECT_EQ(link.api->MAPI_testChangeKinds(kInputEQ, kEQ4G, 0, 2, true), S_FALSE);
}

TEST(Values, SelectionFollowsModelAndPreference) {
    Link link;
    link.goOnline();
    link.preferences.values[1] = 0; // selections stay here
    link.api->MAPI_setConsoleModel(false);
    link.quiet();
    link.console.forget();
    for (const auto& [set, stored] : {std::pair(35, 48), {45, 31}, {20, 20}, {50, 50}}) {
        link.set(kBackupKeySelect, kKeySelectSelCh, 0, set);
        EXPECT_EQ(link.value(kBackupKeySelect, kKeySelectSelCh, 0), stored);
    }
    link.quiet();
    EXPECT_TRUE(link.console.messages().isEmpty());
    EXPECT_EQ(link.preferences.values[514], 0);
}

TEST(Values, AnEqualValueChangesNothing) {
    Link link;
    link.set(kInputEQ, kEQ4G, 5, 120);
    auto& document = link.api->document();
    EXPECT_TRUE(document.DSL_documentDirty());
    document.DSL_setDocumentDirty(false);
    link.set(kInputEQ, kEQ4G, 5, 120);
    link.set(kBackupKeySelect, kKeySelectIn, 0, 3);
    EXPECT_FALSE(document.DSL_documentDirty());
}

TEST(Values, WhatIsRefusedLeavesTheDocumentClean) {
    Link link;
    link.goOnline();
    link.console.edit({kUK_UserLevel, kUserLevel, 0}, 1); // a guest
    link.quiet();
    auto& document = link.api->document();
    document.DSL_setDocumentDirty(false);
    EXPECT_LT(link.set(kInputFader, kFader, 3, 500), 0);
    EXPECT_FALSE(document.DSL_documentDirty());
    // A user's rights are those at the console.
    for (const unsigned left : {Online::Wanted, Online::Answers}) {
        link.api->MAPI_setOnline(left);
        EXPECT_EQ(link.set(kInputFader, kFader, 3, 500 + int(left)), S_OK);
    }
}

TEST(Values, ACommandThatChangesOthersChangesTheDocument) {
    Link link;
    link.set(kInputEQ, kEQ4G, 5, 120);
    auto& document = link.api->document();
    document.DSL_setDocumentDirty(false);
    link.set(kInputEQ, kEQFlat, 5, 1);
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 0);
    EXPECT_TRUE(document.DSL_documentDirty());
}

TEST(Undo, TakesBackWhatTheMouseBegan) {
    Link link;
    Dial fader;
    fader.setNamedAddress("FEkInputFader/kFader");
    link.api->MAPI_bindProxy(&fader, 4);
    fader.set(100);
    link.api->MAPI_flushUndoBuffers();
    fader.click();
    fader.set(700);
    fader.click(); // changes nothing, and so is no step
    fader.click(Qt::ControlModifier | Qt::ShiftModifier);
    fader.click();
    EXPECT_EQ(fader.presses, 3); // the one with the keys went no further
    EXPECT_EQ(link.value(kInputFader, kFader, 4), 823);
    fader.click({}, Qt::RightButton);

    const auto step = [&](bool undo) {
        const Result result = link.api->MAPI_performUndoRedo(undo);
        return result == S_OK ? link.value(kInputFader, kFader, 4) : -1;
    };
    EXPECT_EQ(step(true), 700);
    EXPECT_EQ(step(true), 100);
    EXPECT_EQ(step(true), -1);
    EXPECT_EQ(step(false), 700);
    EXPECT_EQ(step(false), 823);
    EXPECT_EQ(step(false), -1);
    link.set(kMixEQ, kEQFlat, 0, 1);
    EXPECT_EQ(step(true), -1);
}

TEST(Undo, TakesSeveralNotchesOfTheWheelBackAtOnce) {
    Link link;
    Dial fader;
    fader.setNamedAddress("FEkInputFader/kFader");
    link.api->MAPI_bindProxy(&fader, 4);
    fader.set(100);
    link.api->MAPI_flushUndoBuffers();
    fader.shown = 100;
    quint64 now = 10'000; // ms
    const auto turn = [&](int notches) {
        for (int i = 0; i < notches; ++i) {
            QWheelEvent notch({}, {}, {}, {0, 120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
            notch.setTimestamp(now += 300);
            QCoreApplication::sendEvent(&fader, &notch);
            QCoreApplication::processEvents();
        }
    };
    turn(3);
    EXPECT_EQ(link.value(kInputFader, kFader, 4), 103);
    link.api->MAPI_performUndoRedo(true);
    EXPECT_EQ(link.value(kInputFader, kFader, 4), 100);
    EXPECT_EQ(link.api->MAPI_performUndoRedo(true), E_FAIL);

    fader.shown = 100;
    turn(1);
    link.api->MAPI_flushUndoBuffers(); // as a recalled scene does
    turn(2);
    EXPECT_EQ(link.api->MAPI_performUndoRedo(true), S_OK);
    EXPECT_EQ(link.value(kInputFader, kFader, 4), 101);

    fader.shown = 101;
    turn(2);
    now += 60'000; // and a minute later, one more
    turn(1);
    EXPECT_EQ(link.api->MAPI_performUndoRedo(true), S_OK);
    EXPECT_EQ(link.value(kInputFader, kFader, 4), 103);
}

TEST(Undo, OfTheWheelBeginsAnewWhenTheControlShowsSomethingElse) {
    Link link;
    Dial fader;
    fader.setNamedAddress("FEkInputFader/kFader");
    const auto turn = [&] {
        fader.shown = link.value(kInputFader, kFader, fader.channel);
        QWheelEvent notch({}, {}, {}, {0, 120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&fader, &notch);
        QCoreApplication::processEvents();
    };
    const auto undone = [&] {
        link.api->MAPI_performUndoRedo(true);
        return std::pair(link.value(kInputFader, kFader, 4), link.value(kInputFader, kFader, 5));
    };
    for (const int input : {4, 5}) link.set(kInputFader, kFader, input, 100);
    for (const int input : {4, 5}) {
        link.api->MAPI_bindProxy(&fader, input);
        turn();
    }
    EXPECT_EQ(undone(), std::pair(101, 100)) << "another channel";

    turn();
    link.api->MAPI_setValueAndNotify(kInputFader, kFader, ~5, 700, Change::FromConsole);
    turn();
    turn();
    EXPECT_EQ(undone(), std::pair(101, 700)) << "moved at the console";
}

// For plug-ins that keep a control's state, or other values, ahead of their change.
TEST(Undo, TakesBackWhatWasAnnounced) {
    constexpr short first = 7, second = 8;
    Link link;
    Dial fader;
    fader.setNamedAddress("FEkInputFader/kFader");
    link.api->MAPI_bindProxy(&fader, 4);
    const auto set = [&](int channel, int value) { link.set(kInputFader, kFader, channel, value); };
    const auto values = [&] {
        return std::tuple(link.value(kInputFader, kFader, 4), link.value(kInputFader, kFader, first),
                          link.value(kInputFader, kFader, second));
    };
    link.api->MAPI_save4undo(&fader);
    set(4, 100);
    set(4, 200);
    auto* const step = link.api->MAPI_createUndoObject();
    step->open(QIODevice::WriteOnly);
    QDataStream stream(step);
    for (const short channel : {first, second}) TParamInfoWriter({kInputFader, channel, kFader, 0}, &stream);
    step->close();
    link.api->MAPI_pushUndoObject(step);
    set(first, 300);
    set(second, 400);
    link.api->MAPI_setValueAndNotify(kInputFader, kFader, ~second, 700, Change::FromConsole);
    link.api->MAPI_save4undo(&fader); // nothing follows
    link.api->MAPI_performUndoRedo(true);
    EXPECT_EQ(values(), std::tuple(200, 0, 700));
    link.api->MAPI_performUndoRedo(true);
    EXPECT_EQ(values(), std::tuple(0, 0, 700));
    EXPECT_EQ(link.api->MAPI_performUndoRedo(true), E_FAIL);
}

// The send to a pair is the one to its first bus. The second one's own level may be any, as when the
// console's user has moved another bus there.
TEST(Undo, OfASendToAPairHeedsNoHiddenLevel) {
    Link link;
    link.api->MAPI_pairChannels(kMixPair, 0, 1, 0);
    link.set(kInputToMix, kMix1Level, 3, 300);
    {
        const MemLocker lock(*link.api);
        link.api->image()[kInputToMix].PutValue(3, kMix2Level, 0, Change::None);
    }
    link.set(kInputToMix, kMix1Level, 3, 400);
    for (const auto& [undo, level] : {std::pair(true, 300), {false, 400}, {true, 300}}) {
        link.api->MAPI_performUndoRedo(undo);
        for (const int bus : {kMix1Level, kMix2Level}) EXPECT_EQ(link.value(kInputToMix, bus, 3), level);
    }
}

TEST(Undo, EndsWithAnActThatCannotBeTakenBack) {
    Link link;
    Dial fader;
    fader.setNamedAddress("FEkInputFader/kFader");
    link.api->MAPI_bindProxy(&fader, 4);
    const std::pair<const char*, std::function<void()>> acts[] = {
        {"a control without undo",
         [&] {
             fader.setUndoEnable(false);
             fader.set(300);
         }},
        {"the title of an entry",
         [&] {
             QObject* entry = nullptr;
             link.api->MAPI_libraryInfo(kSceneLibrary, 5, &entry, nullptr, false, 0);
             entry->setProperty("lib_store", 0);
             link.set(kInputFader, kFader, 3, 200);
             entry->setProperty("lib_title", "Kick");
         }},
    };
    for (int level = 100; const auto& [name, act] : acts) {
        link.set(kInputFader, kFader, 3, ++level);
        link.set(kBackupKeySelect, kKeySelectSelCh, 0, 3); // is no act
        EXPECT_EQ(link.api->MAPI_performUndoRedo(true), S_OK) << name;
        link.api->MAPI_performUndoRedo(false);
        act();
        EXPECT_EQ(link.api->MAPI_performUndoRedo(true), E_FAIL) << name;
    }
}

TEST(Undo, KeepsTheNewestSteps) {
    UndoHistory history;
    for (int i = 0; i < 1025; ++i)
        history.push(UndoHistory::Undo, {.changes = {{{kInputFader, kFader, 0}, i, i + 1}}});
    int steps = 0, oldest = -1;
    while (const auto step = history.takeNewest(UndoHistory::Undo)) {
        oldest = step->changes.front().before;
        ++steps;
    }
    EXPECT_EQ(steps, 1024);
    EXPECT_EQ(oldest, 1);
}

TEST(Texts, LieFourCharactersToAParameter) {
    Link link;
    QString text;
    link.api->MAPI_setParameterText(kSceneComment, kComment1, kComment8, 0, "H\u00E4llo", Change::All, 1);
    link.api->MAPI_parameterText(&text, kSceneComment, kComment1, kComment8, 0, nullptr);
    EXPECT_EQ(text, "H\u00E4llo");
    EXPECT_EQ(link.value(kSceneComment, kComment3, 0), 0);
    link.api->MAPI_setParameterText(kSceneComment, kComment1, kComment8, 0, "A\u20ACBCDE", Change::All, 1);
    link.api->MAPI_parameterText(&text, kSceneComment, kComment1, kComment8, 0, nullptr);
    EXPECT_EQ(text, "ADE");
}

TEST(Texts, NameValues) {
    Link link;
    QStringList texts;
    EXPECT_EQ(link.api->MAPI_stringList(-77, &texts), E_INVALIDARG);
    QString text;
    EXPECT_EQ(link.api->MAPI_valueText(0, 9999, &text, nullptr, 12, 0, 1, 0), E_INVALIDARG);
    EXPECT_EQ(text, "12");
    ASSERT_EQ(link.api->MAPI_stringList(4, &texts), S_OK);
    EXPECT_EQ(link.api->MAPI_valueText(0, 4, &text, nullptr, int(texts.size()), 0, 1, 0), S_OK);
    EXPECT_EQ(text, "");
    EXPECT_EQ(link.api->MAPI_valueText(0, 4, &text, nullptr, 1, 0, 1, 0), S_OK);
    EXPECT_EQ(text, texts[1]);
}

TEST(Passwords, AreKeptInMemoryAndPreferences) {
    Link link;
    QString password;
    EXPECT_TRUE(link.api->MAPI_passwordsMatch(nullptr)); // the console has none
    EXPECT_EQ(link.api->MAPI_setPassword(kUK_Password_Admin, "sesame123", 0), S_OK);
    EXPECT_FALSE(link.api->MAPI_passwordsMatch(nullptr));
    EXPECT_EQ(link.api->MAPI_setPassword(kUK_Password_Admin, "sesame12", 1), S_OK);
    EXPECT_TRUE(link.api->MAPI_passwordsMatch(nullptr));
    link.api->MAPI_password(&password, kUK_Password_Admin, 1, nullptr);
    EXPECT_EQ(password, "sesame12");
    EXPECT_EQ(link.api->MAPI_setPassword(kUK_Comment_Create, "x", 0), E_FAIL);
}

TEST(HeadAmps, AreFoundBehindTheInputPatch) {
    Link link;
    IMemAPI::TSingleBaseAddress address;
    bool none = false;
    const auto find = [&](int patch, int parameter) {
        link.set(kPatchInInput, kPatchIn, 3, patch);
        link.api->MAPI_getVESKAFromInpatch(kVESKA, short(parameter), 3, &none, &address, nullptr);
        return std::tuple(int(address.element), int(address.parameter), int(address.channel));
    };
    EXPECT_EQ(find(10, kVESKAGain1), std::tuple(kInputHA, kHAGain, 9));
    EXPECT_EQ(find(10, kVESKAPhantom1), std::tuple(kInputHA, kHAPhantom, 9));
    EXPECT_FALSE(none);
    EXPECT_EQ(link.api->MAPI_setVESKAFromInpatch(kVESKA, kVESKAGain1, 3, 20), S_OK);
    EXPECT_EQ(link.value(kInputHA, kHAGain, 9), 20);
    EXPECT_EQ(find(0, kVESKAGain1), std::tuple(-1, -1, -1));
    EXPECT_TRUE(none);
    EXPECT_EQ(link.api->MAPI_setVESKAFromInpatch(kVESKA, kVESKAGain1, 3, 10), S_OK);
}

TEST(Pairing, IsToldToTheConsole) {
    Link link;
    link.goOnline();
    const auto post = [&](MemEvent event, int module, int reset, ChangeKinds kinds) {
        const MemLocker lock(*link.api);
        link.api->image().post(event, kinds, {module, 3, 4, reset});
    };
    post(kChannelsPaired, kInputPair, 0, Change::All);
    post(kChannelsPaired, kMixPair, 1, Change::All);
    post(kChannelsUnpaired, kMatrixPair, 0, Change::All);
    post(kChannelsPaired, kInputPair, 0, Change::FromConsole);
    link.quiet();
    const auto said = [](const char* mode, int first) {
        return wire::command(0, "ChlPirCp", mode).word(first).word(first + 1).end();
    };
    EXPECT_EQ(link.console.messages(),
              (QList{said("PAIRONCP", 3), said("PAIRONRS", 256 + 3), said("PAIROFF_", 512 + 3)}));

    link.console.forget();
    EXPECT_EQ(link.api->MAPI_pairChannels(kInputPair, 4, 5, 0), S_OK);
    link.quiet();
    EXPECT_EQ(link.console.messages(), (QList{wire::command(0, "ChlPirCp", "PAIRONCP").word(4).word(5).end(),
                                              wire::parameterChange(0, {kInputPair, kPair, 4}, 1)}));
}

TEST(Dynamics, ATypeComesWithWhatItBeginsWith) {
    Link link;
    link.goOnline();
    const int mix4 = 56 + 3, release = kDynaAttack + 3;
    const int before = link.value(kMixDynamics, release, 3);
    EXPECT_EQ(link.api->MAPI_recallDynamicsLibrary(3, mix4, 0), S_OK);
    EXPECT_EQ(link.value(kMixDynamics, kDynaType, 3), 3);
    EXPECT_NE(link.value(kMixDynamics, release, 3), before);
    link.quiet();
    EXPECT_EQ(link.console.value({kMixDynamics, kDynaType, 3}), 3);
    EXPECT_EQ(link.api->MAPI_recallDynamicsLibrary(3, 83, 0), E_FAIL);
}
