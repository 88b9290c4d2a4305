#include "addons/common/addon.h"
#include "addons/master/transferloss.h"
#include "memapi/syncselection.h"
#include "memapi/vocabulary.h"
#include "platform/host.h"
#include "platform/online.h"
#include "platform/plugin.h"
#include "tests/editorhost/fakememory.h"
#include "tests/events.h"
#include "tests/memapi/fakememapi.h"
#include "tests/preferences.h"
#include "tests/utilities/scripteddialogs.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QCloseEvent>
#include <QCoreApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLibrary>
#include <QProgressDialog>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QTimer>

#include <map>
#include <set>

namespace {

// A link that notes what it is asked for, and does what the test says.
struct Link : FakeMemApi {
    void MAPI_lookAtConsole(QObject* asker, unsigned parts,
                            std::function<void(const ConsoleContents&)> seen) override {
        if (parts & ItsMix) ++looks;
        answerSoon(asker, [=, this] {
            seen({parts & ItsMix ? hasMix : std::nullopt, parts & ItsEntries ? there : std::nullopt,
                  parts & ItsMix && lacksOurs});
        });
    }
    void answerSoon(QObject* asker, std::function<void()> answer) {
        QTimer::singleShot(0, asker, [=, this] { takesLong ? answerSoon(asker, answer) : answer(); });
    }
    // The console's user goes on while the question stands.
    void become(std::optional<bool> mix, std::optional<LibraryEntries> entries) {
        hasMix = mix;
        there = std::move(entries);
    }
    Result MAPI_setPassword(short, const QString& text, int source) override {
        if (source == FromPreferences) password = text;
        return S_OK;
    }
    IMemAPIxtnd* MAPI_xtnd(Result*) override { return this; }
    IPrefsQuery* MAPI_prefs() const override { return &preferences; }
    Result MAPI_synchronize(const SyncSelection* wanted, bool toConsole, unsigned wishes,
                            IMPClientProgressHandler* handler, Result*, QProgressDialog* dialog) override {
        ++runs;
        if (!wanted) MAPI_setOnline(MAPI_online() | Online::Wanted);
        selection = wanted;
        upload = toConsole;
        options = wishes;
        title = dialog->windowTitle();
        handler->progress(nullptr, 30, 70, u"Scenes");
        progress = QString("%1 %2/%3").arg(dialog->labelText()).arg(dialog->value()).arg(dialog->maximum());
        if (meanwhile) meanwhile(*dialog);
        for (const Result failure : std::exchange(failures, {})) handler->setStatus(nullptr, failure);
        return ended;
    }

    void holdSession() { // with unsaved work
        delete std::exchange(companion, new FakeDocument);
        dynamic_cast<FakeDocument*>(companion)->DSL_setDocumentDirty(true);
    }

    mutable FakePreferences preferences;
    std::optional<LibraryEntries> there{std::in_place};
    std::optional<bool> hasMix = true;
    bool lacksOurs = false;
    bool takesLong = false;
    int looks = 0; // for a mix
    QString password;
    std::function<void(QProgressDialog&)> meanwhile;
    std::vector<Result> failures;
    Result ended = S_OK;

    int runs = 0;
    const SyncSelection* selection = nullptr;
    bool upload = false;
    unsigned options = 0;
    QString title, progress;
};

class SyncDialog : public ::testing::Test {
protected:
    SyncDialog() {
        const auto make =
            PluginFactory(QLibrary::resolve(TALVO_PLUGINS "/libtalvo2_master_addon.so", "talvo2_factory"));
        addOn = ComPtr<IGenericEditorPluginInterface>(make());
        addOn->attachHost(&link, nullptr);
        link.MAPI_setOnline(Online::Connected);
        reopen();
    }
    void reopen() {
        dialog.reset(addOn->createEditor(3, nullptr));
        face().attachMemAPI(&link);
    }
    IEditorExtensions& face() { return *addOn->editorExtensionsOf(dialog.get(), nullptr); }
    QAbstractButton& item(const char* name) { return *dialog->findChild<QAbstractButton*>(name); }
    void runAndAnswer(bool yes) {
        QTimer::singleShot(0, dialog.get(), [this, yes] {
            auto& question = static_cast<QDialog&>(*dialog);
            yes ? question.accept() : question.reject();
        });
        face().runModal();
    }

    Link link;
    ScriptedDialogs told;
    ComPtr<IGenericEditorPluginInterface> addOn;
    std::unique_ptr<QWidget> dialog;
};

TEST_F(SyncDialog, DoesWhatWasChosenAndKeepsTheChoice) {
    link.MAPI_setOnline(Online::Connected | Online::Shared);
    EXPECT_TRUE(item("allLibs_item").isChecked() && item("console2pc_item").isChecked());
    item("pc2console_item").setChecked(true);
    runAndAnswer(false);
    EXPECT_EQ(link.runs, 0);
    EXPECT_TRUE(link.preferences.values.isEmpty());

    const struct {
        bool libraries, house, upload;
        const char* title;
        unsigned options;
    } cases[] = {
        {false, true, false, "TALVO V2 - Synchronization (console->pc)", IMemAPIxtnd::WithoutLibraries},
        {true, true, true, "TALVO V2 - Synchronization (pc->console)", IMemAPIxtnd::WithHouse},
        {false, false, true, "TALVO V2 - Synchronization (pc->console)", IMemAPIxtnd::WithoutLibraries},
    };
    for (const auto& c : cases) {
        item("allLibs_item").setChecked(c.libraries);
        item("house_item").setChecked(c.house);
        item(c.upload ? "pc2console_item" : "console2pc_item").setChecked(true);
        EXPECT_EQ(item("house_item").isEnabled(), c.upload);
        runAndAnswer(true);
        EXPECT_EQ(link.upload, c.upload);
        EXPECT_EQ(link.options, c.options);
        EXPECT_EQ(link.title, c.title);
        EXPECT_EQ(link.progress, "Scenes 30/70");
        reopen();
        EXPECT_EQ(item("allLibs_item").isChecked(), c.libraries);
        EXPECT_FALSE(item("house_item").isChecked());
        EXPECT_EQ(item("pc2console_item").isChecked(), c.upload);
    }
    EXPECT_EQ(link.runs, 3);
    EXPECT_TRUE(told.said.isEmpty());
}

TEST_F(SyncDialog, RunsAPartOfTheMemoryWithoutAQuestion) {
    link.preferences.PQ_set(preference::SyncLibraries, 0);
    reopen();
    const auto part = std::make_shared<SyncSelection>();
    dialog->setProperty("recall_selective", QVariant::fromValue(SharedSyncSelection(part)));
    dialog->setProperty("recall_upload", true);
    face().runModal();
    EXPECT_EQ(link.selection, part.get());
    EXPECT_TRUE(link.upload);
    EXPECT_EQ(link.options, 0u) << "the selection alone says which libraries";
    EXPECT_EQ(link.title, "TALVO V2 - Partial Synchronization (pc->console)");
}

// The progress comes by itself, while the user may be typing.
TEST_F(SyncDialog, OnlyStopStopsATransfer) {
    dialog->setProperty("recall_selective", QVariant::fromValue(std::make_shared<const SyncSelection>()));
    link.meanwhile = [](QProgressDialog& progress) {
        progress.show();
        progress.activateWindow();
        ASSERT_TRUE(eventually([&] { return progress.isActiveWindow(); }));
        for (const Qt::Key key : {Qt::Key_Escape, Qt::Key_Return, Qt::Key_Space}) {
            QTest::keyClick(&progress, key);
            EXPECT_TRUE(progress.isVisible() && !progress.wasCanceled()) << key;
        }
        QCloseEvent byTheFrame;
        QSpontaneKeyEvent::setSpontaneous(&byTheFrame);
        QApplication::instance()->notify(&progress, &byTheFrame);
        EXPECT_TRUE(progress.isVisible() && !progress.wasCanceled());
        progress.findChild<QPushButton*>()->click();
        EXPECT_TRUE(progress.wasCanceled() && !progress.isVisible());
    };
    face().runModal();
    EXPECT_EQ(link.runs, 1);
}

// ONLINE and the status line's button propose the least that it takes, whatever was chosen before. The
// console's mix then comes by itself, and nobody needs to wait for it.
TEST_F(SyncDialog, ProposesTheConsolesMixToWhoeverGoesOnline) {
    link.preferences.PQ_set(preference::SyncToConsole, 1);
    const auto before = link.preferences.values;
    for (const unsigned bits :
         {Online::Answers | Online::Apart, unsigned(Online::Answers), Online::Connected | Online::MixAgrees})
        for (const bool accepts : {false, true}) {
            SCOPED_TRACE(bits);
            link.MAPI_setOnline(bits);
            reopen();
            QMetaObject::invokeMethod(dialog.get(), "proposeMix");
            runAndAnswer(accepts);
            EXPECT_EQ(link.runs, 0);
            EXPECT_EQ(link.MAPI_online(), bits | (accepts ? Online::Wanted : 0u));
            EXPECT_EQ(link.preferences.values, before);
        }
}

TEST_F(SyncDialog, TellsWhatDoesNotComeByItself) {
    link.MAPI_qself()->setProperty("difference", "CH 4 Fader");
    for (const unsigned agrees : {0u, unsigned(Online::MixAgrees)}) { // then it is about the libraries
        link.MAPI_setOnline(Online::Connected | agrees);
        reopen();
        QMetaObject::invokeMethod(dialog.get(), "proposeMix");
        runAndAnswer(true);
        EXPECT_EQ(dialog->findChild<QLabel*>("replaced_item")->text().contains("Not in step: CH 4 Fader\n"),
                  !agrees);
        EXPECT_EQ(link.runs, 0) << "a transfer wouldn't bring it either";
    }
}

TEST_F(SyncDialog, TellsTheFirstFailureUnlessTheUserStopped) {
    constexpr Result stopped = 1223, timedOut = 1460;
    const struct {
        std::vector<Result> failures;
        Result ended;
        const char* advice; // null: no message
    } cases[] = {
        {{-666}, S_OK, "Console is busy. Please try again later."},
        {{-665, timedOut}, timedOut, "Console is busy. Please try again later."},
        {{-664, stopped}, stopped, "Admin Password is wrong. Please confirm it."},
        {{timedOut}, S_OK, "Please ensure that your cables are connected."},
        {{-667}, -667, "Some data transfer was not complete."},
        {{}, E_FAIL, "Some data transfer was not complete."},
        {{stopped}, E_FAIL, nullptr},
        {{}, stopped, nullptr},
    };
    for (const auto& c : cases) {
        link.failures = c.failures;
        link.ended = c.ended;
        told.said.clear();
        runAndAnswer(true);
        const Result cause = c.failures.empty() ? c.ended : c.failures.front();
        QString reason;
        link.MAPI_translateErrorCode(cause, &reason);
        EXPECT_EQ(
            told.said,
            c.advice
                ? QStringList(
                      QString("Re-Synchronize|Synchronization failed.\n\n%1\n[ %2 ]").arg(c.advice, reason))
                : QStringList())
            << cause;
        reopen();
    }
}

TEST(TransferLoss, IsWhatNothingOrAnotherOneTakesThePlaceOf) {
    using Scenes = std::vector<int>;
    const struct {
        const char* story;
        Scenes here, others, unsure, there;
        Scenes lostHere, lostThere, uncompared; // by a transfer to here, and to there
    } cases[] = {
        {"the same on both sides", {1, 2}, {}, {}, {1, 2}, {}, {}, {}},
        {"each has one alone", {1, 2}, {}, {}, {2, 3}, {1}, {3}, {}},
        {"another one under the same number", {1, 2}, {2}, {}, {1, 2}, {2}, {2}, {}},
        {"not compared", {1, 2, 3}, {}, {1, 2}, {2, 3}, {1}, {}, {2}},
        {"compared since it was asked for", {1, 2}, {2}, {1, 2}, {1, 2}, {2}, {2}, {1}},
        {"a new console", {1, 2}, {}, {1, 2}, {}, {1, 2}, {}, {}},
        {"a new session", {}, {}, {}, {1, 2}, {}, {1, 2}, {}},
    };
    const auto entries = [](const Scenes& scenes) { return LibraryEntries{{kSceneLibrary, scenes}}; };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.story);
        const SessionEntries here{entries(c.here), entries(c.others), entries(c.unsure)};
        for (const bool toConsole : {false, true}) {
            TransferLoss lost = lossOf(toConsole, here, entries(c.there));
            EXPECT_EQ(lost.entries[kSceneLibrary], toConsole ? c.lostThere : c.lostHere) << toConsole;
            EXPECT_EQ(lost.uncompared[kSceneLibrary], c.uncompared) << toConsole;
        }
    }
}

TEST_F(SyncDialog, NamesWhatItReplacesAndTakesNoGoodMixByReturn) {
    using Entries = std::map<int, std::vector<int>>;
    const Entries scenes{{kSceneLibrary, {1, 2, 5, 7, 9}}},
        presets{{kInputChannelLibrary, {3, 4}}, {kGEQLibrary, {8}}};
    const struct {
        std::optional<Entries> there;
        bool libraries, upload;
        const char* told;
        bool isMixEmpty = false;
    } cases[] = {
        {Entries(), true, false,
         "What is heard stays as it is.\nReplaced here: mix, libraries (0 scenes, 0 presets), the console's "
         "set-up."},
        {{}, true, false, "Replaced here: mix, libraries (0 scenes, 0 presets), the console's set-up."},
        {scenes, false, false, "Replaced here: mix, the console's set-up.\nScenes and presets stay."},
        {scenes, false, false, "The console's mix is empty.\nWhat is heard stays as it is.", true},
        {scenes, true, true,
         " at once.\nThe console loses scenes #001, #002, #005 and 2 more.\n"
         "Replaced there: mix, libraries (5 scenes, 0 presets), patches, 48V, "},
        {presets, true, true, "The console loses 2 input channel presets, 1 GEQ preset.\n"},
        {{}, true, true, "\nWhich scenes the console loses isn't known yet.\nReplaced there: "},
        {presets, false, true,
         "Replaced there: mix, patches, 48V, recall safe, mute safe, output delays and polarity, monitor, "
         "all MIDI settings, user-defined keys, preferences.\nHouse settings stay, and replace those here: "
         "clock, digital slots, cascade, output levels, talkback, pan law, ports of stage boxes, gains and "
         "48V of new ones, the guest's rights.\n"
         "Scenes and presets stay.\nNothing takes that back."},
        {presets, false, true, "Tick House Settings only if the console has lost these as well.\n", true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.told);
        link.there = c.there;
        link.hasMix = !c.isMixEmpty;
        link.runs = 0;
        item("allLibs_item").setChecked(c.libraries);
        item(c.upload ? "pc2console_item" : "console2pc_item").setChecked(true);
        // The console is asked in the background.
        QTimer hand;
        hand.callOnTimeout([&] {
            if (!dialog->findChild<QLabel*>("replaced_item")->text().contains(c.told)) return;
            hand.stop();
            QKeyEvent press(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
            QCoreApplication::sendEvent(dialog.get(), &press);
        });
        hand.start(1);
        face().runModal();
        EXPECT_EQ(link.runs, !c.upload && !c.isMixEmpty);
        reopen();
    }
}

// The console loses its power and comes back empty, and its user begins anew. Any answer may get lost.
TEST_F(SyncDialog, TellsWhatTheConsoleHasWhileTheQuestionStands) {
    const struct {
        bool answers;
        std::optional<bool> hasMix;
        const char* told;
        bool lacksOurs = false;
    } steps[] = {
        {true, {}, "What is heard stays"},
        {true, true, "There is a mix at the console.\n"},
        {false, {}, "No answer from the console.\nWhat is heard stays"},
        {true, false, "The console's mix is empty.\n"},
        {true, true, "The console still lacks most of the mix here.\n", true},
        {true, true, "There is a mix at the console.\n"},
        {true, false, "The console's mix is empty.\n"},
    };
    QTimer::singleShot(0, dialog.get(), [&] {
        for (const auto& step : steps) {
            SCOPED_TRACE(&step - steps);
            link.become(step.hasMix, step.hasMix ? std::optional(LibraryEntries()) : std::nullopt);
            link.lacksOurs = step.lacksOurs;
            link.MAPI_setOnline(step.answers ? Online::Answers : 0u);
            EXPECT_TRUE(eventually([&] {
                QMetaObject::invokeMethod(dialog.get(), "handle_onlineChanged", Q_ARG(bool, false));
                return dialog->findChild<QLabel*>("replaced_item")->text().startsWith(step.told);
            }));
            const auto buttons = dialog->findChildren<QPushButton*>();
            const auto byReturn = std::ranges::find_if(buttons, &QPushButton::isDefault);
            ASSERT_NE(byReturn, buttons.end());
            EXPECT_EQ((*byReturn)->text().contains("OK"), step.hasMix.value_or(false) && !step.lacksOurs);
        }
        static_cast<QDialog&>(*dialog).reject();
    });
    link.MAPI_setOnline(Online::Answers);
    face().runModal();
}

TEST_F(SyncDialog, NamesWhatTheConsolesUserStoresWhileTheQuestionStands) {
    link.MAPI_setOnline(Online::Answers);
    item("pc2console_item").setChecked(true);
    QTimer::singleShot(0, dialog.get(), [&] {
        const auto says = [&](const char* text) {
            QMetaObject::invokeMethod(dialog.get(), "handle_onlineChanged", Q_ARG(bool, false));
            return dialog->findChild<QLabel*>("replaced_item")->text().contains(text);
        };
        for (const int scene : {7, 12}) {
            link.become(true, LibraryEntries{{kSceneLibrary, {scene}}});
            const QString loss = QString::asprintf("The console loses scene #%03d.", scene);
            EXPECT_TRUE(eventually([&] { return says(qPrintable(loss)); }));
        }
        link.become({}, {}); // the answers get lost
        EXPECT_FALSE(eventually([&] { return says("isn't known"); }, 100));
        static_cast<QDialog&>(*dialog).reject();
    });
    face().runModal();
}

// Pressing OK means what was read. Whatever goes beyond that is named first.
TEST_F(SyncDialog, LooksAtTheConsoleOnceMoreBeforeAnythingGoes) {
    const LibraryEntries before{{kSceneLibrary, {7}}}, more{{kSceneLibrary, {7, 8}}};
    link.entriesHere.all = link.entriesHere.unsure = {{kSceneLibrary, {1, 8}}};
    const struct {
        const char* story;
        bool upload;
        std::optional<bool> mix;
        std::optional<LibraryEntries> entries;
        const char* told; // null: it goes on
        bool lacksOurs = false;
    } cases[] = {
        {"nothing has happened", true, true, before, nullptr},
        {"a scene has gone", true, true, LibraryEntries(), nullptr},
        {"the console's user has stored 8, which is here, too", true, true, more,
         "New since OK was pressed: scene #008.\nThere is a mix at the console.\nWhat is heard changes to "
         "this "
         "session at once.\nThe console loses scenes #007, #008.\n"},
        {"it takes the place of one that goes anyway", false, true, more, nullptr},
        {"the console has lost its mix", false, false, before,
         "There is news since OK was pressed.\nThe console's mix is empty.\n"},
        {"so it has, and somebody has moved a fader there", false, true, before,
         "There is news since OK was pressed.\nThe console still lacks most of the mix here.\n", true},
        {"that is of no interest", true, false, before, nullptr},
        {"the wire to the console comes out",
         true,
         {},
         {},
         "Nothing was done, as the console didn't answer."},
        {"the same", false, {}, {}, "Nothing was done, as the console didn't answer."},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.story);
        link.MAPI_setOnline(Online::Answers);
        reopen();
        link.become(true, before);
        link.lacksOurs = false;
        link.runs = 0;
        item(c.upload ? "pc2console_item" : "console2pc_item").setChecked(true);
        QTimer::singleShot(0, dialog.get(), [&] {
            auto& question = static_cast<QDialog&>(*dialog);
            const auto says = [&](const char* text) {
                return dialog->findChild<QLabel*>("replaced_item")->text().contains(text);
            };
            QPushButton* const ok = question.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
            EXPECT_TRUE(eventually([&] { return says(" loses scene"); }));
            link.become({}, {}); // the answers get lost
            ok->click();
            link.become(c.mix, c.entries);
            link.lacksOurs = c.lacksOurs;
            EXPECT_TRUE(eventually([&] { // with each sign of life
                QMetaObject::invokeMethod(dialog.get(), "handle_onlineChanged", Q_ARG(bool, false));
                return c.told ? says(c.told) : !question.isVisible();
            }));
            if (!c.told) return;
            if (!c.entries) link.become(true, before);
            ok->click(); // the second half of a double click
            EXPECT_FALSE(eventually([&] { return !question.isVisible(); }, 50));
            EXPECT_TRUE(eventually([&] { return ok->isEnabled(); }));
            ok->click();
        });
        face().runModal();
        EXPECT_EQ(link.runs, 1);
    }
}

// Over a MIDI cable it takes a quarter of a minute until a mix is known to be empty, or a lost one to be
// back. If it isn't, that is what OK was pressed without. While the two are apart it is looked at again and
// again, and one more look would only fill the cable.
TEST_F(SyncDialog, GoesOnFromTheLookThatIsUnderWay) {
    const struct {
        const char* story;
        bool isLost;
        int seenBefore;
    } cases[] = {{"the first look", false, 0}, {"after a lost mix", true, 0}, {"a later look", false, 1}};
    for (const auto& [story, isLost, seenBefore] : cases) {
        SCOPED_TRACE(story);
        link.MAPI_setOnline(Online::Answers);
        link.whyApart.reset();
        if (isLost) link.whyApart = PartingReason{.kind = PartingReason::CameBackEmpty, .mixIsLost = true};
        link.lacksOurs = isLost;
        link.takesLong = !seenBefore;
        link.looks = link.runs = 0;
        reopen();
        QTimer::singleShot(0, dialog.get(), [&] {
            const auto says = [&](const char* text) {
                return dialog->findChild<QLabel*>("replaced_item")->text().contains(text);
            };
            QPushButton* const ok = dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
            if (seenBefore) {
                EXPECT_TRUE(eventually([&] { return says("There is a mix"); }));
                link.takesLong = true;
                QMetaObject::invokeMethod(dialog.get(), "handle_onlineChanged", Q_ARG(bool, false));
            }
            EXPECT_TRUE(eventually([&] { return link.looks == 1 + seenBefore; }));
            EXPECT_EQ(says("Looking whether it has its mix back.\n"), isLost);
            ok->click();
            link.takesLong = false;
            if (!isLost) return;
            EXPECT_TRUE(eventually([&] { return says("The console still lacks") && ok->isEnabled(); }));
            EXPECT_EQ(link.runs, 0);
            ok->click();
        });
        face().runModal();
        EXPECT_EQ(link.looks, 1 + seenBefore);
        EXPECT_EQ(link.runs, 1);
    }
}

// Until the console has answered, the question can't name any of its scenes.
TEST_F(SyncDialog, NamesAfterOkWhatWasNotKnownBefore) {
    link.MAPI_setOnline(Online::Answers);
    link.there = link.entriesHere.all = link.entriesHere.unsure = {{kSceneLibrary, {1}}};
    link.takesLong = true;
    item("pc2console_item").setChecked(true);
    QTimer::singleShot(0, dialog.get(), [&] {
        QPushButton* const ok = dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
        ok->click();
        link.takesLong = false;
        const auto* const text = dialog->findChild<QLabel*>("replaced_item");
        EXPECT_TRUE(eventually([&] { return text->text().contains("may differ: scene #001"); }));
        EXPECT_EQ(link.runs, 0);
        EXPECT_TRUE(eventually([&] { return ok->isEnabled(); }));
        ok->click();
    });
    face().runModal();
    EXPECT_EQ(link.runs, 1);
}

// Nobody's OK is carried out later on.
TEST_F(SyncDialog, DoesNothingOnceTheConsoleHasGoneAfterOk) {
    link.MAPI_setOnline(Online::Answers);
    link.takesLong = true;
    QTimer::singleShot(0, dialog.get(), [&] {
        auto& question = static_cast<QDialog&>(*dialog);
        question.accept();
        for (const unsigned online : {0u, 0u, unsigned(Online::Answers)}) {
            link.MAPI_setOnline(online);
            QMetaObject::invokeMethod(dialog.get(), "handle_onlineChanged", Q_ARG(bool, false));
            EXPECT_TRUE(dialog->findChild<QLabel*>("replaced_item")->text().contains("Nothing was done"));
        }
        link.takesLong = false;
        EXPECT_FALSE(eventually([&] { return !question.isVisible(); }, 50));
        question.reject();
    });
    face().runModal();
    EXPECT_EQ(link.runs, 0);
}

// Both have scenes 1 to 4. The second and the last are others there, and the third wasn't compared.
TEST_F(SyncDialog, NamesWhatIsAnotherUnderTheSameNumber) {
    link.there = {{kSceneLibrary, {1, 2, 3, 4}}};
    link.entriesHere = {*link.there, {{kSceneLibrary, {2, 4}}}, {{kSceneLibrary, {3}}}};
    for (const char* way : {"console2pc_item", "pc2console_item"}) {
        item(way).setChecked(true);
        const auto says = [&](const char* text) {
            return dialog->findChild<QLabel*>("replaced_item")->text().contains(text);
        };
        QTimer hand;
        hand.callOnTimeout([&] {
            if (says(" loses scenes #002, #004.\nNot compared yet, so they may differ: scene #003."))
                static_cast<QDialog&>(*dialog).reject();
        });
        hand.start(1);
        face().runModal();
        reopen();
    }
}

// It is known before OK is pressed, but the question hasn't been drawn again since. What may have been
// another by the question is no news.
TEST_F(SyncDialog, NamesWhatHasTurnedOutToBeAnotherUnseen) {
    for (const bool mayDiffer : {false, true}) {
        link.there = {{kSceneLibrary, {1}}};
        link.entriesHere = {*link.there, {}, mayDiffer ? *link.there : LibraryEntries()};
        reopen();
        QTimer::singleShot(0, dialog.get(), [&] {
            auto& question = static_cast<QDialog&>(*dialog);
            const auto says = [&](const char* text) {
                return dialog->findChild<QLabel*>("replaced_item")->text().contains(text);
            };
            EXPECT_EQ(eventually([&] { return says("may differ: scene #001"); }, 20), mayDiffer);
            link.entriesHere.others = *link.there;
            question.accept();
            EXPECT_TRUE(eventually([&] {
                return mayDiffer ? !question.isVisible() : says("New since OK was pressed: scene #001.");
            }));
            if (question.isVisible()) question.reject();
        });
        face().runModal();
        EXPECT_EQ(link.runs, mayDiffer);
    }
}

// A break had kept it from being known before.
TEST_F(SyncDialog, FetchesNothingOverASceneThatTurnsOutToBeAnotherWhileSavingIsOffered) {
    for (const bool isAnother : {false, true}) {
        struct : ScriptedDialogs {
            Answer ask(QWidget*, const QString&, const QString&) override { return answer(); }
            void hint(const QString& text) override { said << text; }
            std::function<Answer()> answer;
        } user;
        user.answer = [&] {
            if (isAnother) link.entriesHere.others = *link.there;
            return UserDialogs::No;
        };
        link.holdSession();
        link.there = {{kSceneLibrary, {1}}};
        link.entriesHere = {*link.there, {}, {}};
        link.runs = 0;
        reopen();
        runAndAnswer(true);
        EXPECT_EQ(link.runs, !isAnother);
        EXPECT_EQ(user.said.join(' '),
                  isAnother ? "Nothing was fetched: this session would also lose scene #001" : "");
    }
}

TEST_F(SyncDialog, SaysWhyTheTwoAreApart) {
    link.MAPI_setOnline(Online::Answers);
    for (const bool apart : {false, true}) {
        if (apart) link.whyApart = PartingReason{PartingReason::AnotherConsole};
        runAndAnswer(false);
        EXPECT_EQ(
            dialog->findChild<QLabel*>("replaced_item")->text().startsWith("Another console has answered.\n"),
            apart);
    }
}

TEST_F(SyncDialog, NamesTheEntriesThatAreNotSent) {
    link.entriesHere.all = {{kSceneLibrary, {1, 8}}};
    item("pc2console_item").setChecked(true);
    QTimer::singleShot(0, dialog.get(), [&] {
        const auto* const text = dialog->findChild<QLabel*>("replaced_item");
        for (const bool withLibraries : {true, false}) {
            item("allLibs_item").setChecked(withLibraries);
            EXPECT_NE(text->text().contains("Those here (2 scenes, 0 presets) aren't sent"), withLibraries);
        }
        static_cast<QDialog&>(*dialog).reject();
    });
    face().runModal();
}

// Else it is under the mouse one moment, and Cancel or nothing the next.
TEST_F(SyncDialog, LeavesOkWhereItIsWhateverThereIsToTell) {
    link.MAPI_setOnline(Online::Answers);
    link.whyApart = PartingReason{PartingReason::CameBackAsAtFirst, {}, true};
    link.become(false, LibraryEntries{{kSceneLibrary, {1, 2, 3, 5, 6, 7, 8, 9}},
                                      {kInputChannelLibrary, {1, 2, 3, 4}},
                                      {kGEQLibrary, {8, 9}}});
    link.entriesHere.all = link.entriesHere.unsure = {
        {kSceneLibrary, {1, 2, 3, 5}}, {kInputChannelLibrary, {1, 2}}, {kGEQLibrary, {8}}};
    QTimer::singleShot(0, dialog.get(), [&] {
        const auto* const buttons = dialog->findChild<QDialogButtonBox*>();
        const int first = buttons->y();
        for (const char* choice : {"pc2console_item", "house_item"}) {
            item(choice).setChecked(true);
            EXPECT_TRUE(eventually([&] {
                return dialog->findChild<QLabel*>("replaced_item")->text().contains("may differ: scenes");
            }));
            QTest::qWait(50);
            EXPECT_EQ(buttons->y(), first) << choice;
        }
        static_cast<QDialog&>(*dialog).reject();
    });
    face().runModal();
}

TEST_F(SyncDialog, ProposesTheConsolesStateUnlessItHoldsTheSession) {
    link.preferences.PQ_set(preference::SyncToConsole, 1);
    for (const unsigned held : {0u, unsigned(Online::Apart), unsigned(Online::Shared)}) {
        link.MAPI_setOnline(Online::Connected | held);
        reopen();
        EXPECT_EQ(item("pc2console_item").isChecked(), held == Online::Shared);
    }
}

// Who knows the keys by heart would tick it on the way to the direction, or to OK.
TEST_F(SyncDialog, HasHouseSettingsBehindItsButtons) {
    item("pc2console_item").setChecked(true);
    dialog->show();
    dialog->activateWindow();
    ASSERT_TRUE(eventually([&] { return dialog->isActiveWindow(); }));
    item("allLibs_item").setFocus();
    QStringList stops;
    for (int i = 0; i < 4; ++i) {
        QTest::keyClick(dialog->focusWidget(), Qt::Key_Tab);
        const auto* const button = static_cast<QAbstractButton*>(dialog->focusWidget());
        stops << button->text().remove('&');
    }
    EXPECT_EQ(stops, QStringList({"PC -> Console", "OK", "Cancel", "House Settings"}));
}

// Or Tab and an arrow key would send where the user meant to fetch.
TEST_F(SyncDialog, LetsTabStopAtTheChosenDirection) {
    link.preferences.PQ_set(preference::SyncToConsole, 1);
    for (const unsigned held : {0u, unsigned(Online::Shared)})
        for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Backtab}) {
            link.MAPI_setOnline(Online::Connected | held);
            reopen();
            dialog->show();
            dialog->activateWindow();
            ASSERT_TRUE(eventually([&] { return dialog->isActiveWindow(); }));
            std::set<std::string> stops;
            for (int i = 0; i < 8; ++i) {
                QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier);
                QCoreApplication::sendEvent(dialog->focusWidget(), &press);
                if (qobject_cast<QRadioButton*>(dialog->focusWidget()))
                    stops.insert(dialog->focusWidget()->objectName().toStdString());
            }
            EXPECT_EQ(stops, std::set<std::string>{held ? "pc2console_item" : "console2pc_item"});
        }
}

// Until both are alike, nothing but the synchronisation itself goes from one to the other.
TEST_F(SyncDialog, LeavesOfflineEditForGoodOnlyWhenItSucceeds) {
    for (const Result ended : {E_FAIL, S_OK}) {
        link.MAPI_setOnline(Online::Answers);
        link.ended = ended;
        reopen();
        runAndAnswer(true);
        EXPECT_EQ(link.MAPI_online(), ended == S_OK ? Online::Connected : unsigned(Online::Answers));
    }
}

TEST_F(SyncDialog, SendsAgainWithThePasswordThatWasMissing) {
    item("pc2console_item").setChecked(true);
    link.failures = {-664};
    told.typed = "sesame";
    runAndAnswer(true);
    EXPECT_EQ(link.password, "sesame");
    EXPECT_EQ(link.runs, 2);
}

TEST_F(SyncDialog, OpensOnlyWhileTheConsoleAnswers) {
    for (const unsigned online : {0u, unsigned(Online::Wanted)}) {
        link.MAPI_setOnline(online);
        Result result = S_OK;
        EXPECT_EQ(addOn->createEditor(3, &result), nullptr);
        EXPECT_EQ(result, E_FAIL);
    }
}

} // namespace
