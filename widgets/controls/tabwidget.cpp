/*
 * Draws a row of tabs over a framed page and keeps track of the current one. A click in the bar
 * goes to changeTab(), which announces the change, lets a receiver cancel it, and then stores and
 * reports it. The bar holds the titles and the tab width, and asks its owner for the colours and
 * the current index. Switching pages is left to receivers of tabChanged(); here the page stack is
 * only resized with the widget.
 */
#include "widgets/controls/tabwidget.h"

#include "widgets/artwork/theme.h"
#include "widgets/forms/registry.h"

#include <QMouseEvent>
#include <QPainter>
#include <QStackedWidget>

#include <algorithm>

namespace {

constexpr int kBarHeight = 20;
constexpr double kTitleSize = 11; // pixels

// Shared by the bar and the page, so that their edges join without a visible seam.
QPen outline() { return {theme::shadow, 2, Qt::SolidLine, Qt::SquareCap, Qt::RoundJoin}; }

} // namespace

// The tabs

CMWTabBar::CMWTabBar(CMWTabWidget& owner)
    : QWidget(&owner)
    , m_owner(owner) {}

void CMWTabBar::mousePressEvent(QMouseEvent* event) {
    // The tabs are equally wide: at width 130, x = 270 is tab 2. The lower limit of 1 prevents a
    // division by zero, and clicks beyond the last title are dropped.
    const int index = event->position().toPoint().x() / std::max(tabWidth, 1);
    if (event->button() == Qt::LeftButton && index < titles.size()) m_owner.changeTab(index);
}

void CMWTabBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(rect(), m_owner.tabBGColour());
    painter.setPen(outline());
    // Drawn before the tabs, so that the current one can cover it and open onto the page, whose
    // top edge lies at the same height.
    painter.drawLine(0, 19, width(), 19);
    for (int i = 0; i < titles.size(); ++i) {
        const bool current = i == m_owner.tabId();
        // Each tab is inset by 2 on both sides: at width 130, tab 1 runs from 132 to 258. The
        // current one starts higher and reaches below the line.
        const int left = i * tabWidth + 2, right = left + tabWidth - 4, top = current ? 1 : 5,
                  foot = current ? 21 : 19;
        painter.setBrush(current ? m_owner.palette().color(QPalette::Window) : m_owner.disablTabColor());
        // Open below, so that the current tab and its page are one.
        const QPolygon tab({{left, foot},
                            {left, top + 3},
                            {left + 3, top},
                            {right - 3, top},
                            {right, top + 3},
                            {right, foot}});
        // The area is filled without a pen, because the outline of a polygon would close the foot;
        // the open line follows with the pen restored.
        painter.save();
        painter.setPen(Qt::NoPen);
        painter.drawPolygon(tab);
        painter.restore();
        painter.drawPolyline(tab);
        theme::drawText(painter, QRectF(left + 2, top, tabWidth - 8, 19 - top), titles[i],
                        current ? m_owner.enblFontColor() : m_owner.disablFontColor(), kTitleSize);
    }
}

// The widget

CMWTabWidget::CMWTabWidget(QWidget* parent, const char* name)
    : QWidget(parent)
    , m_enabledFont(palette().color(QPalette::WindowText))
    , m_disabledFont(theme::legend) {
    setObjectName(name);
    // placeContents() takes 10 off the width, which leaves 5 free on either side.
    m_bar.move(5, 0);
    setTitleString("INPUT;OUTPUT;INSERT;EFFECT;DIRECT OUT");
}

void CMWTabWidget::setTitleString(const QString& titles) {
    m_titles = titles;
    // Empty parts make no tab: "A;;B" gives two, with indices 0 and 1.
    m_bar.titles = titles.split(';', Qt::SkipEmptyParts);
    m_bar.update();
}

void CMWTabWidget::changeTab(int index) {
    if (index == m_current) return;
    // Cleared first, so that only a cancel made during aboutToShow() counts. Receivers must
    // therefore be connected directly; a queued one would answer too late.
    m_cancelled = false;
    Q_EMIT aboutToShow(index);
    if (std::exchange(m_cancelled, false)) return;
    // Set before the signal, so that receivers of tabChanged() already read the new tabId().
    m_current = index;
    update();
    Q_EMIT tabChanged(index);
}

// Look

void CMWTabWidget::setTabWidth(int width) {
    m_bar.tabWidth = width;
    m_bar.update();
}

void CMWTabWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), m_ground);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(outline());
    painter.setBrush(palette().color(QPalette::Window));
    const int w = width(), h = height();
    painter.drawPolygon(QPolygon({{3, 19},
                                  {w - 4, 19},
                                  {w - 2, 21},
                                  {w - 2, h - 4},
                                  {w - 4, h - 2},
                                  {3, h - 2},
                                  {1, h - 4},
                                  {1, 21}}));
}

// Places

void CMWTabWidget::resizeToAncher() {
    if (!parentWidget()) return;
    // The top left corner stays put and the size fills the rest: in a parent of 800 by 600, with
    // margins of 10 and a position of 20, 30, it becomes 770 by 560.
    const QSize room = parentWidget()->size() - QSize(m_marginRight, m_marginBottom);
    resize(room.width() - x(), room.height() - y());
}

void CMWTabWidget::showEvent(QShowEvent* event) {
    // An index of -1 means no tab was chosen yet. The first goes through changeTab() like any
    // other, so it is announced and can be cancelled.
    if (m_current < 0 && !m_bar.titles.isEmpty()) changeTab(0);
    QWidget::showEvent(event);
}

void CMWTabWidget::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    placeContents();
}

void CMWTabWidget::placeContents() {
    m_bar.resize(width() - 10, kBarHeight);
    // Only a direct child counts, so a stack nested deeper in the contents keeps its size. Without
    // a stack just the bar is placed.
    if (auto* pages = findChild<QStackedWidget*>(QString(), Qt::FindDirectChildrenOnly)) {
        const QSize room = size() - QSize(m_stackMarginRight, m_stackMarginBottom);
        pages->resize(room.width() - pages->x(), room.height() - pages->y());
    }
}

FORM_CLASS(CMWTabWidget)
FORM_CLASS(CTabWidget)

#include "moc_tabwidget.cpp"
