/*
 * Links a parameter to a list through three numbers: the position in the menu, the item that
 * m_order holds for it, and the value, which is that item plus m_offset. A choice from the menu
 * runs through changedTheMenu and setCurrentImage to writeValue and valueChanged. A value from the
 * parameter comes in by showValue, is turned back into a position and takes the same path. With a
 * picture strip m_current picks the row to draw, without one m_selected picks the text.
 */
#include "widgets/controls/pulldownmenu.h"

#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/plain.h"
#include "widgets/forms/registry.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <numeric>

CPullDownMenu::CPullDownMenu(QWidget* parent, const char* name)
    : QLabel(parent)
    , MemoryControl(this, Clicks::Plain) {
    setObjectName(name);
    connect(&m_menu, &QMenu::triggered, this,
            [this](QAction* action) { changedTheMenu(action->data().toInt()); });
}

void CPullDownMenu::setEnableFocusRect(bool on) {
    m_focusRect = on;
    setFocusPolicy(Qt::StrongFocus);
    connect(&m_menu, &QMenu::aboutToHide, this, qOverload<>(&QWidget::setFocus), Qt::UniqueConnection);
}

void CPullDownMenu::setWantCheck(bool on) {
    m_checks = on;
    updateCheck(m_current);
}

void CPullDownMenu::setMenuItemList(const QString& items) {
    if (items == menuItemList()) return;
    m_items = items.split(';', Qt::SkipEmptyParts);
    m_order.resize(m_items.size());
    std::iota(m_order.begin(), m_order.end(), 0);
    // For "10;2;30" the order becomes 1, 0, 2: position 0 shows "2" but still stands for item 1.
    // Equal numbers keep their order, and so do words, which all count as 0.
    if (m_sorted) {
        std::stable_sort(m_order.begin(), m_order.end(),
                         [this](int a, int b) { return m_items[a].toInt() < m_items[b].toInt(); });
    }
    m_menu.clear();
    for (int position = 0; position < int(m_order.size()); ++position) {
        // A single & would mark a shortcut letter. The doubling is done on a copy, as paintEvent
        // draws the item itself.
        QAction* entry = m_menu.addAction(QString(m_items[m_order[position]]).replace('&', "&&"));
        entry->setData(position);
        entry->setCheckable(true);
    }
    if (m_items.isEmpty()) return;
    // The list as such changes no parameter.
    const TMemSilentHelper silent(busy, MemOperation::Refresh);
    if (connected && isBound()) {
        showValue(memoryValue(), false);
    } else {
        changedTheMenu(0);
    }
}

void CPullDownMenu::showValue(int value, bool) {
    m_offset = memoryMinimum();
    // A value without an entry leaves the display as it was.
    const auto found = std::find(m_order.begin(), m_order.end(), value - m_offset);
    if (found != m_order.end()) changedTheMenu(int(found - m_order.begin()));
}

void CPullDownMenu::changedTheMenu(int position) {
    // A click toggles a checkable entry by itself, so the marks are set again even if the position
    // stays the same and setCurrentImage returns early.
    updateCheck(position);
    setCurrentImage(position);
    m_selected = position;
    update();
}

void CPullDownMenu::indexChanged(int position) {
    if (listed(position)) stepTo(position);
}

void CPullDownMenu::stepTo(int position) {
    // Steps stop at the ends. The inner max keeps the upper bound from falling to -1 for an empty
    // list, which std::clamp doesn't allow.
    position = std::clamp(position, 0, std::max(positions() - 1, 0));
    setCurrentImage(position);
    updateCheck(position);
}

void CPullDownMenu::setCurrentImage(int position) {
    if (position < 0) return;
    // m_current starts at 0 with nothing selected, so the first choice of position 0 in a text
    // menu must still get through.
    const bool shown = position == m_current && (m_selected >= 0 || !m_strip.isNull());
    if (shown || (!m_strip.isNull() && position >= m_strip.rows())) return;
    m_current = position;
    if (m_strip.isNull()) m_selected = position;
    writeValue((listed(position) ? m_order[position] : position) + m_offset);
    update();
    Q_EMIT valueChanged(position);
}

void CPullDownMenu::updateCheck(int position) {
    for (QAction* entry : m_menu.actions()) entry->setChecked(m_checks && entry->data().toInt() == position);
}

// The menu

void CPullDownMenu::popUp() { m_menu.popup(mapToGlobal(QPoint(0, height()))); }

void CPullDownMenu::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) popUp();
}

void CPullDownMenu::keyPressEvent(QKeyEvent* event) {
    const bool isOpener = event->key() == Qt::Key_Space || event->key() == Qt::Key_Return;
    (isOpener && m_focusRect) ? popUp() : event->ignore();
}

// Look

void CPullDownMenu::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (!m_strip.isNull()) {
        m_strip.draw(painter, {}, m_current, 0, !isEnabled());
    } else {
        art::drawWell(painter, rect());
        const QColor colour = isEnabled() ? palette().color(foregroundRole()) : theme::disabledValue;
        const QString text = listed(m_selected) ? m_items[m_order[m_selected]] : QString();
        theme::drawText(painter, rect(), text, colour, plain::textSize(*this));
    }
    if (hasFocus() && m_focusRect) plain::focusFrame(painter, rect());
}

FORM_CLASS(CPullDownMenu)

#include "moc_pulldownmenu.cpp"
