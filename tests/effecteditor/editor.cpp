/*
 * Drives the effect editor add-on through its real window and checks what it shows, what it writes
 * to the desk's memory and what it sends to a console. The fixture opens the window on a desk; the
 * tests then change parameters or work the widgets, and usually settle before they read the other
 * side. Tests about messages go online first and collect the traffic from a port that another
 * thread may be filling. The last test needs no window and checks the tempo arithmetic alone.
 */
#include "tests/port.h"
#include "tests/windows/desk.h"
#include "tests/windows/typedfields.h"

#include "addons/common/followedvalues.h"
#include "addons/effect/taptempo.h"
#include "tests/bytes.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/pulldownmenu.h"
#include "widgets/controls/textslider.h"
#include "widgets/graphs/effects/reverbgraph.h"

#include <QDeadlineTimer>
#include <QLineEdit>
#include <QMouseEvent>

#include <mutex>
#include <thread>

namespace {

// The first is an entry for open(), the others are for load(). Presets count from 1 but types from
// 0, so echo, preset 12, is type 11.
constexpr int following = 9, hall = 46, room = 47, echo = 12; // presets

// Collects what goes to the console, but for questions.
class Port : public TestPort {
public:
    bool send(int length, const unsigned char* data) override {
        // A message may arrive while sent() is searching the list in the test's thread, so both
        // sides take the mutex.
        const std::lock_guard lock(mutex);
        // Only the upper half of the third byte decides: 10 to 1F are kept, whatever the lower
        // half says.
        constexpr int changeOrCommand = 0x10;
        if ((data[2] & 0xF0) == changeOrCommand)
            messages << QByteArray(reinterpret_cast<const char*>(data), length);
        return true;
    }

    // All until now: a mark follows them.
    QByteArrayList sent(IMemAPI& api) {
        // What is still pending has to go out before the mark, or it would be counted with the
        // next call.
        settle();
        // No console answers here. On a busy machine it has been given up by now.
        api.MAPI_setOnline(Online::Connected);
        // The third byte is 10 so that send() keeps the mark; filtered out, it could never be
        // found.
        const QByteArray last = bytes("F0 id 10") + "last\xF7";
        EXPECT_EQ(api.MAPI_sendMIDI(last.data(), int(last.size())), S_OK);
        // The lock is given up before each yield, which lets the sending thread add to the list.
        // No events run during this wait of at most five seconds.
        for (const QDeadlineTimer patience(5000); !patience.hasExpired(); std::this_thread::yield()) {
            const std::lock_guard lock(mutex);
            if (const qsizetype count = messages.indexOf(last); count >= 0) {
                const QByteArrayList before = messages.first(count);
                // The mark goes too: with two messages before it, three are removed, and the next
                // call starts behind it.
                messages.remove(0, count + 1); // others may have followed already
                return before;
            }
        }
        // The failure is recorded here because the empty list alone would satisfy a test that
        // expects no messages.
        ADD_FAILURE() << "the port is blocked";
        return {};
    }

private:
    std::mutex mutex;
    QByteArrayList messages;
};

class EffectWindow : public ::testing::Test {
protected:
    EffectWindow()
        : addOn(desk.add(TALVO_PLUGINS "/libtalvo2_effect_addon.so")) {
        desk.add(TALVO_PLUGINS "/libtalvo2_reverb_addon.so");
    }

    // A window opened earlier is replaced, unless the test has moved it elsewhere.
    void open(int entry = following) {
        window = desk.open(addOn, entry);
        window->show();
        settle();
    }
    // Searches the window held at the moment, so open() must have come first.
    template <class Widget = QWidget> Widget& in(const QString& object) {
        return partOf<Widget>(*window, object);
    }
    int get(ParameterNamed parameter, int channel = 0) { return desk.get(parameter, channel); }
    // As the console does.
    void set(ParameterNamed parameter, int channel, int value) {
        const auto at = parameter.on(-1);
        IMemAPI& api = desk.memory();
        // The mask holds all kinds of change but the console's. Nothing settles here: the caller
        // decides when the window may catch up, and some tests let changes pile up on purpose.
        api.MAPI_xtnd(nullptr)->MAPI_setValueAndNotify(at.element, at.parameter, short(channel), value,
                                                       api.MAPI_allChangeKinds(nullptr) &
                                                           ~api.MAPI_consoleChangeKind(nullptr));
    }
    void load(int preset, int unit = 0) {
        desk.memory().MAPI_xtnd(nullptr)->MAPI_recallEffectLibrary(preset, unit);
        settle();
    }

    // With work in the session: one without any would take the console's mix first.
    void goOnline() {
        desk.set("kInputFader/kFader", 0, 500);
        desk.memory().MAPI_associate(&port, nullptr, 0, &desk);
        desk.memory().MAPI_setOnline(Online::Connected);
        // Drops what going online has caused, so that the next call returns only what the test
        // itself brought about.
        port.sent(desk.memory());
    }
    // Empty when the editor's page is hidden, but also when it holds no child or more than one. A
    // page left over from an earlier type therefore fails the comparison too.
    QString page() {
        const auto pages = in("addonPage").findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
        return in("WSPage2").isHidden() || pages.size() != 1 ? QString() : pages[0]->objectName();
    }

    // The order matters: members are destroyed from the last to the first, so the window goes
    // before the desk it came from, and the port outlives the desk that sends to it.
    Port port;
    Desk desk;
    IGenericEditorPluginInterface& addOn;
    std::unique_ptr<QWidget> window;
};

TEST_F(EffectWindow, NamesWhatEachTypeOffers) {
    open();
    constexpr int presets = 54;
    for (int preset = 1; preset <= presets; ++preset) {
        load(preset);
        SCOPED_TRACE(in<CPopup>("effect_type").text().toStdString());
        EXPECT_FALSE(in<CPopup>("effect_type").text().trimmed().isEmpty());
        int dials = 0;
        for (int number = 1; number <= 32; ++number) {
            const QString n = QString::number(number);
            if (in("dial_group_" + n).isHidden()) continue;
            ++dials;
            EXPECT_FALSE(in<QLabel>("parm_name_" + n).text().isEmpty()) << number;
            // Some values are drawn as a picture, so either a text or a pixmap will do.
            const auto& value = in<QLabel>("parm_disp_" + n);
            EXPECT_TRUE(!value.text().isEmpty() || !value.pixmap().isNull()) << number;
        }
        EXPECT_GT(dials, 3);
        writePicture(*window, QString("effect-%1").arg(preset, 2, 10, QChar('0')));
    }
}

TEST_F(EffectWindow, TakesWhatEachTypeShows) {
    open();
    std::set<QString> known;
    constexpr int presets = 54;
    for (int preset = 1; preset <= presets; ++preset) {
        load(preset);
        EXPECT_EQ(faultsOfTyping(*window, known, 25), "") << preset;
    }
}

TEST_F(EffectWindow, ShowsWithoutChanging) {
    open();
    goOnline();
    // Steps of 7 modulo 61 reach a new type in each of the 60 rounds: 0, 7, and after 56 comes 2.
    // The unit changes after five rounds, and every third round runs no events, so that changes
    // meet in the queue.
    for (int round = 0; round < 60; ++round) {
        set("kEffect/kEffectType", 0, round * 7 % 61);
        set("kBackupKeySelect/kKeySelectEff", 0, round / 5 % 4);
        if (round % 3) QCoreApplication::processEvents();
    }
    // The changes were made as the console's own, so a message here would be the window answering
    // what it was merely meant to show.
    EXPECT_EQ(port.sent(desk.memory()), QByteArrayList());
}

TEST_F(EffectWindow, LoadsTheTypeThatIsChosen) {
    open();
    load(1);
    set("kEffect/kEffectParam2", 0, 33);
    settle();
    const int kept = get("kEffect/kEffectParam2");
    auto& types = in<CPopup>("effect_type");
    // Semicolons separate the labels, so 47 of them make 48 entries.
    EXPECT_EQ(types.labels().count(';') + 1, 48);
    // Preset 1 is entry 0, the type already there. Loading it again would show as a lost value of
    // the second parameter.
    types.setSelectionConfirm(0);
    settle();
    EXPECT_EQ(get("kEffect/kEffectParam2"), kept) << "it was loaded already";
    types.setSelectionConfirm(echo - 1);
    settle();
    EXPECT_EQ(get("kEffect/kEffectType"), echo - 1);
    EXPECT_EQ(types.text().trimmed(), "ECHO");
    EXPECT_FALSE(in("dial_group_tempo").isHidden());
    set("kBackupKeySelect/kKeySelectEff", 0, 1);
    settle();
    EXPECT_EQ(types.labels().count(';') + 1, 46) << "the second unit has less power";
}

TEST_F(EffectWindow, OpensTheEditorOfTheType) {
    open();
    // Repeated so that pages left behind by an earlier round would be noticed.
    for (int round = 0; round < 3; ++round) {
        load(hall);
        EXPECT_EQ(page(), "KESTA HALL");
        load(room);
        EXPECT_EQ(page(), "KESTA ROOM");
        load(echo);
        EXPECT_EQ(page(), "");
        EXPECT_FALSE(in("page_button").isEnabled());
        EXPECT_FALSE(in("WSPage1").isHidden());
    }
    load(hall);
    in<QAbstractButton>("page_button").click();
    settle();
    EXPECT_EQ(page(), "");
    load(room);
    EXPECT_EQ(page(), "KESTA ROOM");
    load(hall);
    EXPECT_EQ(page(), "") << "the choice was for this type";
    in<QAbstractButton>("page_button").click();
    settle();
    EXPECT_EQ(page(), "KESTA HALL");
    // An effect without the power to work has no editor.
    set("kEffect/kEffectUtility", 0, 0);
    settle();
    EXPECT_EQ(page(), "");
}

// The same value of a time is longer then, and there is room for more.
TEST_F(EffectWindow, FollowsTheSamplingRate) {
    open();
    constexpr int freeze = 42;
    load(freeze);
    set("kEffect/kEffectParam7", 0, 131000);
    settle();
    // Finds the dial by its label, wherever the type places it, and returns its text and upper
    // limit. The loop has no other end than a match, so the freeze must be loaded before.
    const auto shown = [this] {
        for (int number = 1;; ++number)
            if (in<QLabel>(QString("parm_name_%1").arg(number)).text() == "END")
                return std::pair(in<QLabel>(QString("parm_disp_%1").arg(number)).text(),
                                 in<CDial>(QString("dial_group_%1").arg(number)).maxValue());
    };
    set("kBackupCurrentFs/kCurrentFs", 0, 1);
    settle();
    const auto single = shown();
    set("kBackupCurrentFs/kCurrentFs", 0, 3);
    settle();
    // The parameter was not touched between the two readings; only the rate can have changed the
    // text. The limit doubles with it, from 131000 to 262000.
    EXPECT_NE(shown().first, single.first);
    EXPECT_EQ(single.second, 131000);
    EXPECT_EQ(shown().second, 262000);
}

TEST_F(EffectWindow, MayCloseAtAnyMoment) {
    constexpr int openings = 50, types[] = {58, 59, 11};
    for (int i = 0; i < openings; ++i) {
        set("kEffect/kEffectType", 0, types[i % 3]);
        // The new window is made before the assignment destroys the old one, so for a moment both
        // exist.
        window = desk.open(addOn, i % 2 ? following : 5);
        window->show();
        // Zero to four turns of the event loop let the closing hit the window at different stages
        // of its start.
        for (int turn = 0; turn < i % 5; ++turn) QCoreApplication::processEvents();
        set("kEffect/kEffectType", 0, types[(i + 1) % 3]);
        // Without this turn, the change is still waiting when the next round replaces the window.
        if (i % 3) QCoreApplication::processEvents();
    }
    window.reset();
    // Runs what was left waiting for windows that are gone by now.
    settle();
}

TEST_F(EffectWindow, ZoomsTheReverb) {
    open();
    load(room);
    auto& zoom = in<CPullDownMenu>("warmRoomZoomPDMenu");
    auto& graph = in<CReverbGraph>("warmRoomReverbGraph");
    EXPECT_EQ(graph.getZoom(), 1);
    // More clicks than there are steps: from 1 the zoom reaches 0 and has to stay there.
    for (int i = 0; i < 3; ++i) in<QAbstractButton>("warmRoomDecZomTgl").click();
    EXPECT_EQ(graph.getZoom(), 0);
    in<QAbstractButton>("warmRoomAutoZoomButton").click();
    set("kEffect/kEffectParam1", 0, 60);
    settle();
    EXPECT_GT(graph.getZoom(), 5);
    // One step down from above 5 stays above 4. A menu still standing at the old 0 would pull the
    // graph far below.
    zoom.decMenu();
    EXPECT_GT(graph.getZoom(), 4) << "the menu went along";

    auto& time = in<CTextSlider>("warmRoomParamReverbTime");
    const QString before = time.valueText();
    set("kEffect/kEffectParam6", 0, 5);
    settle();
    EXPECT_NE(time.valueText(), before) << "a smaller room sounds shorter";
}

TEST_F(EffectWindow, TakesReverbTimesInSeconds) {
    open();
    // The double click makes the display create its input field. Emitting the field's signal
    // directly then ends the entry without key events.
    const auto type = [](QWidget& display, const QString& text) {
        QMouseEvent click(QEvent::MouseButtonDblClick, {}, QPointF(), Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&display, &click);
        auto* const field = display.findChild<QLineEdit*>();
        field->setText(text);
        field->returnPressed();
        settle();
    };
    for (const int preset : {1, room}) {
        const char* const name = preset == room ? "warmRoomParamReverbTime" : "parm_disp_1";
        load(preset);
        const auto after = [&](const char* typed) {
            type(in(name), typed);
            // The room's page shows the time in a slider, the general page in a plain label.
            const auto* const slider = qobject_cast<CTextSlider*>(&in(name));
            return (slider ? slider->valueText() : in<QLabel>(name).text()).toStdString();
        };
        const std::string usual = after("2.5s"), before = after("4s");
        // If both texts were equal, the comparisons below could not tell an accepted entry from a
        // refused one.
        ASSERT_NE(usual, before);
        for (const auto& [typed, shown] : {std::pair("2,5", usual),
                                           {"2501ms", usual},
                                           {"2501", before},
                                           {"200", before}, // beyond the range, in either unit
                                           {"50ms", before},
                                           {"0.01", before}}) {
            // Starts from four seconds again, so a refused entry is recognised by that text
            // staying.
            after("4s");
            EXPECT_EQ(after(typed), shown) << name << ' ' << typed;
        }
    }
}

// The first dial of both types stands for the same parameter.
TEST_F(EffectWindow, EndsWhatWasBegunForAnotherType) {
    open();
    load(hall);
    const auto mouse = [](QWidget& on, QEvent::Type type, QPointF at) {
        QMouseEvent event(type, at, on.mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&on, &event);
    };
    QWidget& dial = in("dial_group_1");
    QWidget& display = in("parm_disp_1");
    // No release follows: the drag and the open input field are both still unfinished when the
    // other type is loaded.
    mouse(dial, QEvent::MouseButtonPress, {9, 9});
    mouse(display, QEvent::MouseButtonDblClick, {9, 9});
    auto* const field = display.findChild<QLineEdit*>();
    field->setText("1");
    load(echo);
    const int loaded = get("kEffect/kEffectParam1");
    // Would go on with the drag, 31 pixels further down, if the press still counted.
    mouse(dial, QEvent::MouseMove, {9, 40});
    EXPECT_EQ(get("kEffect/kEffectParam1"), loaded);
    field->returnPressed();
    EXPECT_EQ(get("kEffect/kEffectParam1"), loaded);
}

TEST_F(EffectWindow, KnowsItsUnit) {
    open();
    set("kBackupKeySelect/kKeySelectEff", 0, 2);
    settle();
    EXPECT_EQ(window->property("channel"), 2);
    constexpr int rack = 6;
    EXPECT_EQ(in<CPopup>("leftInputChMenu").currentRawSelection(), get("kPatchOutRackSrc/kRackIn1", rack));
    // Keeps the first window alive beside the one opened next; in() will search only the new one.
    const auto follower = std::move(window);

    open(3);
    EXPECT_EQ(window->windowTitle(), "Effect Editor [Locked]");
    IEditorExtensions& face = *addOn.editorExtensionsOf(window.get(), nullptr);
    QVariant saved;
    face.getPrivateData(&saved);
    EXPECT_FALSE(saved.isValid()) << "it has none yet";
    // Only the first is a valid unit, and the rest must not replace it. 65537 would turn into 1 if
    // it were cut to 16 bits before the check.
    for (const int unit : {3, 4, -1, 65537}) face.setPrivateData(unit);
    set("kBackupKeySelect/kKeySelectEff", 0, 1);
    settle();
    face.getPrivateData(&saved);
    // The locked window keeps its unit while the follower moves to the newly selected one.
    EXPECT_EQ(saved, 3);
    EXPECT_EQ(follower->property("channel"), 1);
}

TEST_F(EffectWindow, TriggersTheFreeze) {
    open();
    goOnline();
    window->setProperty("channel", 2);
    load(42, 2);
    // Discards what loading the effect has sent.
    port.sent(desk.memory());
    const auto triggers = [this] {
        QByteArrayList all = port.sent(desk.memory());
        all.removeIf([](const QByteArray& message) { return !message.contains("ModFxTrg"); });
        return all;
    };
    const QByteArray head = bytes("F0 id 10 3E 1100") + "ModFxTrg";
    in<QAbstractButton>("recButton").click();
    EXPECT_EQ(triggers(), QByteArrayList{head + "FRZREC__\x02\x01\xF7"});
    in<QAbstractButton>("playButton").click();
    // Play sends 1 and then 0, where recording sends only 1. The zero is added as an array because
    // a literal would end at it, and the outer parentheses keep the macro from splitting the list
    // at its comma.
    EXPECT_EQ(triggers(), (QByteArrayList{head + "FRZPLAY_\x02\x01\xF7",
                                          head + "FRZPLAY_\x02" + QByteArray(1, '\0') + '\xF7'}));
}

// Taps are given as pauses in milliseconds: 60000 / 500 is 120 beats a minute. A pause of 3000
// starts afresh, so 400 counts alone and gives 150. At the end 250, 500 and 750 average 500, which
// is 120 again; with the 400 still included it would be about 126.
TEST(TapTempo, AveragesTheLastPauses) {
    TapTempo tempo;
    EXPECT_FALSE(tempo.tap(0));
    EXPECT_EQ(tempo.tap(500), 120);
    EXPECT_FALSE(tempo.tap(3000));
    EXPECT_EQ(tempo.tap(400), 150);
    tempo.tap(250);
    tempo.tap(500);
    EXPECT_EQ(tempo.tap(750), 120);
}

} // namespace
