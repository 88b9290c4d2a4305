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

    // What is no number changes nothing, and stays to be mended.
    entry.doEdit("900Hz", "%0.0f");
    for (const char* typed : {"fast", "3dB", "1,000.5"}) {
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
    EXPECT_THAT(texts(menu), testing::ElementsAre("Show All", "Hide All", "", "Head-Amp on", "EQ", "", "Set as Default"));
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

TEST(NumberFormat, ReadsWhatPeopleType) {
    const struct {
        const char* typed;
        const char* shown;
        double number;
    } cases[] = {{"4,5", "0.0dB", 4.5},       {"-10,5", "0.0dB", -10.5},  {"+3.5 DB", "0.0dB", 3.5},
                 {"2k", "900Hz", 2000},       {"2 kHz", "1.00kHz", 2000}, {".5k", "20.0Hz", 500},
                 {"1.5s", "20ms", 1500},      {"20 ms", "1.50 s", 20},    {"50 %", "10%", 50},
                 {"2.5", "4:1", 2.5},         {"2.5:1", "4:1", 2.5},      {"L10", "Center", -10},
                 {"r 10", "Center", 10},      {"center", "L10", 0},       {"3 m", "1.2 m", 3},
                 {"-inf", "-10dB", -INFINITY}};
    for (const auto& c : cases) EXPECT_EQ(readNumber(c.typed, c.shown), c.number) << c.typed;
    EXPECT_EQ(readNumber("1.5", "2.0 s", NumberIn::ShownUnit), 1.5);
    EXPECT_EQ(readNumber("500ms", "2.0 s", NumberIn::ShownUnit), 0.5);
    for (const char* typed : {"", "-", "k", "4.5.1", "1,000.5", "2q", "3 ms", "--3"})
        EXPECT_FALSE(readNumber(typed, "0.0dB")) << typed;
}
