#include "utilities/gridlayout.h"
#include "utilities/layers.h"
#include "utilities/numberformat.h"
#include "utilities/numedit.h"

#include <gmock/gmock.h>

#include <QContextMenuEvent>
#include <QCoreApplication>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QSettings>
#include <QTest>
#include <QTimer>

using namespace NS_Utilities;

namespace {

class Cells : public CGridLayout {
public:
    Cells(QWidget* parent, bool sideways)
        : CGridLayout(parent, {7, 9}, 0, 5, 3, 2, 4, sideways, {0, 0}) {}
    std::vector<QPoint> made;

protected:
    QWidget* createCellWidget(QWidget* parent, QPoint& position, int, int) override {
        made.push_back(position);
        auto* cell = new QWidget(parent);
        cell->setGeometry(QRect(position, QSize(10, 20)));
        return cell;
    }
};

class Strips : public QWidget, public layerBase {
public:
    Strips() { name = "LayerTest"; }
    const char* layerName(int i) override { return i < count ? names[i] : nullptr; }
    bool isLayerHidden(int i) override { return !(mask >> i & 1); }
    bool isLayerCollapsible(int) override { return true; }
    void setLayerHidden(int i, bool hidden) override { mask = hidden ? mask & ~(1u << i) : mask | 1u << i; }
    int stripCount() override { return 1; }
    void setLayerMask(unsigned m) override { mask = m; }
    unsigned layerMask() override { return mask; }
    CLayerHandler* layerHandler() override { return &handler; }

    static constexpr const char* names[] = {"Head_Amp", "EQ"};
    int count = 2;
    unsigned mask = 1;
    CLayerHandler handler{this};
};

QStringList texts(const QMenu& menu) {
    QStringList all;
    for (const QAction* a : menu.actions())
        all << a->text() + (a->isChecked() ? " on" : "") + (a->isEnabled() ? "" : " disabled");
    return all;
}

} // namespace

TEST(GridLayout, FillsLinesAndCoversItsCells) {
    QWidget window;
    Cells down(&window, false);
    EXPECT_EQ(down.createGroup()->geometry(), QRect(7, 9, 22, 68));
    EXPECT_THAT(down.made, testing::ElementsAre(QPoint(0, 0), QPoint(0, 24), QPoint(0, 48), QPoint(12, 0),
                                                QPoint(12, 24)));
    Cells sideways(&window, true);
    EXPECT_EQ(sideways.createGroup()->geometry(), QRect(7, 9, 34, 44));
    EXPECT_THAT(sideways.made, testing::ElementsAre(QPoint(0, 0), QPoint(12, 0), QPoint(24, 0), QPoint(0, 24),
                                                    QPoint(12, 24)));
}

TEST(NumEdit, ReturnProposesTheNumberAndLeavingDoesNot) {
    QWidget window;
    QWidget control(&window);
    control.resize(60, 20);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    CNumEdit entry(&control);
    std::vector<double> proposed;
    QObject::connect(&entry, &CNumEdit::numberProposed, [&](double v) { proposed.push_back(v); });

    entry.doEdit("-12.5 dB", "%0.1f");
    QLineEdit* edit = entry.editBox();
    EXPECT_EQ(edit->text(), "-12.5");
    QTest::keyClicks(edit, "3.25");
    QTest::keyClick(edit, Qt::Key_Return);
    EXPECT_THAT(proposed, testing::ElementsAre(3.25));
    EXPECT_FALSE(edit->isVisible());

    entry.doEdit("100", "%0.0f");
    EXPECT_EQ(entry.editBox(), edit);
    QFocusEvent menu(QEvent::FocusOut, Qt::PopupFocusReason);
    QContextMenuEvent rightClick(QContextMenuEvent::Mouse, {1, 1}, {1, 1});
    QCoreApplication::sendEvent(edit, &rightClick);
    QCoreApplication::sendEvent(edit, &menu);
    EXPECT_TRUE(edit->isVisible());
    QFocusEvent leave(QEvent::FocusOut, Qt::MouseFocusReason);
    QCoreApplication::sendEvent(edit, &leave);
    EXPECT_FALSE(edit->isVisible());

    // The next control keeps the focus that the user gave it.
    QLineEdit next(&window);
    next.show();
    entry.doEdit("100", "%0.0f");
    next.setFocus();
    EXPECT_FALSE(edit->isVisible());
    EXPECT_EQ(window.focusWidget(), &next);
    entry.doEdit("100", "%0.0f");
    QTest::keyClick(edit, Qt::Key_Escape);
    EXPECT_FALSE(edit->isVisible());
    EXPECT_EQ(window.focusWidget(), &control);
    EXPECT_EQ(proposed.size(), 1u);

    // Nor does the window, which takes no focus from it.
    entry.doEdit("100", "%0.0f");
    QTest::mouseClick(&window, Qt::LeftButton);
    EXPECT_FALSE(edit->isVisible());

    // The console's user changes the level: what was typed some time ago isn't sent any more.
    entry.doEdit("100", "%0.0f");
    QTest::keyClicks(edit, "5");
    entry.giveWay();
    EXPECT_TRUE(edit->isVisible()) << "somebody is typing";
    entry.findChild<QTimer*>()->start(0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !edit->isVisible(); }));
    EXPECT_EQ(proposed.size(), 1u);

    // What is no number changes nothing, and stays to be mended.
    entry.doEdit("900Hz", "%0.0f");
    for (const char* typed : {"fast", "3dB", "1.000.5"}) {
        edit->setText(typed);
        QTest::keyClick(edit, Qt::Key_Return);
        EXPECT_TRUE(edit->isVisible()) << typed;
    }
    EXPECT_EQ(proposed.size(), 1u);
    entry.abortInput();

    // Return on what was offered keeps the value, whatever was rounded away.
    entry.doEdit(QString("-") + QChar(0x20AC) + "dB", "%0.1f");
    QTest::keyClick(edit, Qt::Key_Return);
    EXPECT_EQ(proposed.size(), 1u);
}

TEST(NumberFormat, TakesOneNumberAndLeavesTheRest) {
    const struct {
        const char* format;
        const char* text;
    } cases[] = {{"%0.1f", "2.5"}, {"%+.2f dB", "+2.50 dB"},  {"%.0f%", "3%"},      {"%.1f%%", "2.5%"},
                 {"%s%n", "%s%n"}, {"%.1f %.1f", "2.5 %.1f"}, {"%5.1fs", "  2.5s"}, {"", ""}};
    for (const auto& c : cases) EXPECT_EQ(formatNumber(c.format, 2.5), c.text);
}

TEST(Layers, TheMenuShowsAndTogglesThem) {
    Strips strips;
    QMenu menu;
    EXPECT_TRUE(strips.handler.populateLayerMenu(&menu, &strips));
    EXPECT_THAT(texts(menu),
                testing::ElementsAre("Show All", "Hide All", "", "Head-Amp on", "EQ", "", "Set as Default"));
    menu.actions()[4]->trigger();
    EXPECT_EQ(strips.mask, 3u);
    menu.actions()[1]->trigger();
    EXPECT_EQ(strips.mask, 0u);
    menu.actions()[0]->trigger();
    EXPECT_EQ(strips.mask, 0xFFFFFFFF);

    strips.count = 0;
    EXPECT_FALSE(strips.handler.populateLayerMenu(&menu, &strips));
    EXPECT_THAT(texts(menu), testing::ElementsAre("Show All disabled", "Hide All disabled", "", "",
                                                  "Set as Default disabled"));
    QWidget child(&strips);
    QContextMenuEvent rightClick(QContextMenuEvent::Mouse, {1, 1}, {1, 1});
    EXPECT_FALSE(strips.handler.eventFilter(&child, &rightClick));
}

TEST(Layers, AWindowMayCloseUnderItsMenu) {
    auto* strips = new Strips;
    const QPointer<QWidget> window = strips;
    strips->show();
    QTimer::singleShot(0, strips, [strips] { delete strips; });
    EXPECT_TRUE(strips->handler.executeLayerMenu(strips, {5, 5}));
    EXPECT_FALSE(window);
}

TEST(Layers, ADefaultIsKeptAlsoWhenAllAreFolded) {
    Strips strips;
    QSettings(QSettings::UserScope, "talvo-editor", "Corvan Editor Component").clear();
    strips.handler.applyDefaultLayering(&strips);
    EXPECT_EQ(strips.mask, 1u);
    strips.mask = 0;
    strips.handler.setDefault();
    strips.mask = 3;
    strips.handler.applyDefaultLayering(&strips);
    EXPECT_EQ(strips.mask, 0u);
}

TEST(Layers, AStripCollectsItsWidgets) {
    QWidget named;
    named.setObjectName("send");
    CLayerData data;
    data.appendUILayer(&named, false, "HA");
    data.appendUILayer(nullptr, true);
    data.appendUILayer(&named, false, "EQ");
    data.appendUILayer(&named, true);
    EXPECT_THAT(data.getLayerNames(), testing::ElementsAre("HA", "EQ", "send"));
    EXPECT_EQ(data.getCollapsibleMask(), 4u);
}

constexpr char kNotUnderstood[] = "is not understood", kBeyond[] = "is not between";

TEST(NumberFormat, ReadsWhatPeopleType) {
    const NumberField fader{"-10.00dB", QString("-") + QChar(0x20AC) + "dB", "10.00dB"},
        hertz{"900Hz", "20.0Hz", "20.0kHz"}, kilohertz{"4.00kHz", "20.0Hz", "20.0kHz"},
        milliseconds{"800ms", "5ms", "42.3 s"}, seconds{"5.09 s", "5ms", "42.3 s"},
        hold{"1.20 s", "0.02ms", "1.96 s"}, fade{"5.0 s", "0.0 s", "60.0 s"}, pan{"L20", "L63", "R63"},
        ratio{"4:1", "1:1", "Inf:1"}, q{"0.70", "10.0", "0.10"}, gain{"+1.2", "-15.0", "+15.0"},
        tempo{"120 BPM", "20 BPM", "300 BPM"}, distance{"1.2 m", "0.1 m", "20.0 m"},
        filter{"THRU", "21.2Hz", "8.00kHz"}, key{"ON", "OFF", "ON"};
    struct Meaning {
        std::optional<double> number;
        const char* refusal = "";

        Meaning(double meant)
            : number(meant) {}
        Meaning(const char* reason)
            : refusal(reason) {}
    };
    const struct {
        const char* typed;
        const NumberField& field;
        Meaning meaning;
    } cases[] = {
        // levels
        {"-5", fader, -5},
        {"5dB", fader, 5},
        {"-6.5dB", fader, -6.5},
        {"-6,5 db", fader, -6.5},
        {"+ 3 DB", fader, 3},
        {"-.5", fader, -0.5},
        {"\u22126", fader, -6}, // as other programs write it
        {"inf", fader, -INFINITY},
        {"-inf", fader, -INFINITY},
        {"-\u221E", fader, -INFINITY},
        {"\u221E dB", fader, -INFINITY},
        {"-\u20AC"
         "dB",
         fader, -INFINITY},
        {"-200", fader, -200},
        {"+inf", fader, kBeyond},
        {"20", fader, kBeyond},
        {"1,200", fader, kBeyond},
        {"200ms", fader, kNotUnderstood},
        {"L20", fader, kNotUnderstood},
        {"c", fader, kNotUnderstood},
        {"loud", fader, kNotUnderstood},
        {"--3", fader, kNotUnderstood},
        {"-", fader, kNotUnderstood},
        {"1.2", gain, 1.2},
        {"1.2dB", gain, 1.2},
        // frequencies
        {"200", kilohertz, 200},
        {"2.5", kilohertz, 2500},
        {"20", kilohertz, 20},
        {"12", kilohertz, 12000},
        {"20", hertz, 20},
        {"1,200", kilohertz, 1200},
        {"1 200", hertz, 1200},
        {"12,000.5 Hz", hertz, 12000.5},
        {"1,25k", hertz, 1250},
        {"2.5k", hertz, 2500},
        {"1.2 kHz", hertz, 1200},
        {"1K6", hertz, 1600},
        {"800 hz", kilohertz, 800},
        {"2.5", hertz, kBeyond},
        {"25k", hertz, kBeyond},
        {"inf", hertz, kBeyond},
        {"5dB", hertz, kNotUnderstood},
        {"1.000.5", hertz, kNotUnderstood},
        {"200", filter, 200},
        {"5dB", filter, kNotUnderstood},
        // times
        {"2", seconds, 2000},
        {"10", seconds, 10000},
        {"200", seconds, 200},
        {"200ms", seconds, 200},
        {"1.5s", milliseconds, 1500},
        {"1.5 sec", milliseconds, 1500},
        {"1,200", milliseconds, 1200},
        {"0,125 s", milliseconds, 125},
        {"1.5", hold, 1500},
        {"12", fade, 12000},
        {"120", fade, kBeyond}, // not a cut
        {"500ms", fade, 500},
        {"1.5", milliseconds, kBeyond},
        {"2k", milliseconds, kNotUnderstood},
        // others
        {"L20", pan, -20},
        {"R 20", pan, 20},
        {"20r", pan, 20},
        {"-20", pan, -20},
        {"C", pan, 0.0},
        {"centre", pan, 0.0},
        {"R70", pan, kBeyond},
        {"2.5", ratio, 2.5},
        {"2.5:1", ratio, 2.5},
        {"inf", ratio, INFINITY},
        {"0,7", q, 0.7},
        {"2k", q, kNotUnderstood},
        {"128", tempo, 128},
        {"128 bpm", tempo, 128},
        {"3 m", distance, 3},
        {"3 ms", distance, kNotUnderstood},
        {"5", key, kNotUnderstood},
    };
    for (const auto& [typed, field, meaning] : cases) {
        const TypedNumber found = readTyped(typed, field);
        EXPECT_EQ(found.number, meaning.number) << typed << " for " << qPrintable(field.shown);
        EXPECT_TRUE(found.refusal.contains(meaning.refusal)) << typed << ": " << qPrintable(found.refusal);
    }
    EXPECT_EQ(readTyped("500ms", {"2.0 s", {}, {}, NumberField::ShownUnit}).number, 0.5);
}
