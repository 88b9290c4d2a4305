/*
 * Keeps a choice in three forms: an index into the labels, a raw value, and the parameter's value,
 * which is the raw one plus m_offset. Values to be shown come in through showValue, the user's
 * through setSelectionConfirm, and a choice on offer ends in setSelection, which stores, writes
 * and reports it. Labels from a table are fetched late, so the methods that depend on them call
 * fetchLabels first. A press opens the grid through dynamicPopup, and gridClosed lets the button
 * up again.
 */
#include "widgets/controls/popup.h"

#include "utilities/confirmuseraction.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/plain.h"
#include "widgets/forms/registry.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <numeric>

CPopup::CPopup(QWidget* parent, const char* name)
    : COnOffButton(parent, name) {
    setCheckable(false);
    setFocusPolicy(Qt::NoFocus);
    connect(this, &QAbstractButton::pressed, this, &CPopup::dynamicPopup);
}

// Choices

void CPopup::setLabels(const QString& labels) {
    if (labels == this->labels()) return;
    withdraw(); // its cells stand for the old ones
    // Empty parts take no index: "A;;B" gives A index 0 and B index 1.
    m_labels = labels.split(';', Qt::SkipEmptyParts);
    fitCells();
}

void CPopup::setLabelSizeToContents(bool on) {
    m_cellsFitTexts = on;
    fitCells();
}

void CPopup::fitCells() {
    if (!m_cellsFitTexts) return;
    const QFontMetrics metrics(font());
    QRect box;
    for (const QString& label : m_labels) box |= metrics.boundingRect(label);
    m_cellSize = box.size() + QSize(6, 4);
}

void CPopup::setGroupOverride(const QString& sizes) {
    if (sizes.isEmpty()) return;
    m_grouping.sizes.clear();
    for (const QString& size : sizes.split(';')) m_grouping.sizes.push_back(size.toUShort());
}

void CPopup::fetchLabels() {
    // Sent before the test, so that a slot can still name another table with setTableId.
    Q_EMIT updateTableId(m_tableId);
    if (m_tableId <= 0) return;
    m_mapping.reset();
    if (memAPI) {
        memAPI->MAPI_stringList(m_tableId, &m_labels);
        // Table 5 becomes -6, which ends later calls at the test above. This comes before
        // dynamicListCreated, as a slot that calls removeMenuRange gets back into this method.
        m_tableId = ~m_tableId;
        fitCells();
    }
    Q_EMIT dynamicListCreated(this);
}

void CPopup::forceDynamicListRecreation(int) {
    withdraw();
    if (m_tableId < 0) m_tableId = ~m_tableId;
    fetchLabels();
    // By its raw value: an index could mean another choice in the new list.
    if (m_rawSelection >= 0) {
        // The memory may hold another value by now, which must not be overwritten with the one still shown.
        const TMemSilentHelper silent(busy, MemOperation::Refresh);
        // Makes even the same index count as news in setSelection, so that the text is taken from
        // the new labels.
        m_selection = -1;
        setRawSelection(m_rawSelection);
    }
    update();
}

void CPopup::removeMenuRange(int low, int high) {
    // Fetching comes first, since a later fetch would drop the mapping and bring the removed
    // choices back.
    fetchLabels();
    for (int raw = high; raw >= low; --raw) removeChoice(raw);
    process(nullptr, MemOperation::Refresh, 0);
}

void CPopup::removeChoice(int raw) {
    // Without a mapping, index and raw value are the same; the first removal writes that out, 0,
    // 1, 2, 3 for four labels.
    if (!m_mapping) {
        m_mapping.emplace(m_labels.size());
        std::iota(m_mapping->begin(), m_mapping->end(), 0);
    }
    const int index = indexOf(raw);
    if (index < 0) return;
    withdraw();
    // Both lists lose the same place. With raw value 1 gone from 0, 1, 2, 3, index 1 stands for
    // raw value 2.
    m_mapping->erase(m_mapping->begin() + index);
    m_labels.removeAt(index);
}

int CPopup::indexOf(int raw) const {
    if (!m_mapping) return raw >= 0 && raw < m_labels.size() ? raw : -1;
    const auto found = std::find(m_mapping->begin(), m_mapping->end(), raw);
    return found == m_mapping->end() ? -1 : int(found - m_mapping->begin());
}

int CPopup::calculateValueFromIndex(int index) const {
    // An index outside the labels counts as 0, so a caller that must tell them apart tests it
    // first, as setSelectionConfirm does.
    if (index < 0 || index >= m_labels.size()) index = 0;
    return m_mapping && index < int(m_mapping->size()) ? (*m_mapping)[index] : index;
}

// Selection

void CPopup::setSelection(int index) {
    fetchLabels();
    // A disabled popup takes a selection only while busy is set or when it greys on disable.
    const bool free = busy != 0 || isEnabled() || m_greyOnDisable;
    const bool news = index != m_selection || m_alwaysEmits;
    if (index < 0 || index >= m_labels.size() || !news || !free) return;
    m_selection = index;
    m_rawSelection = calculateValueFromIndex(index);
    setText(m_labels[index]);
    // With a minimum of -2, raw value 3 is written as 1; showValue goes the other way and turns 1
    // into 3.
    writeValue(m_rawSelection + m_offset);
    report();
}

void CPopup::setRawSelection(int raw) {
    fetchLabels();
    if (const int index = indexOf(raw); index >= 0) return setSelection(index);
    // The same missing value again is no news, unless every selection is to be reported.
    if (raw == m_rawSelection && m_selection == -1 && !m_alwaysEmits) return;
    m_selection = -1;
    m_rawSelection = raw;
    setText(textNotOffered(raw));
    report();
}

// A value that is not offered still has its text.
QString CPopup::textNotOffered(int raw) const {
    QStringList texts;
    // Asks the table itself, as m_labels may have lost this choice. A raw value outside the table
    // gives an empty text.
    if (memAPI && m_tableId != 0) memAPI->MAPI_stringList(m_tableId < 0 ? ~m_tableId : m_tableId, &texts);
    return texts.value(raw);
}

void CPopup::report() {
    update();
    // Copied first: a slot may delete the popup or select something else, and all three signals
    // must tell of the same choice.
    const int index = m_selection, raw = m_rawSelection;
    const QPointer<CPopup> alive(this);
    Q_EMIT selectionChanged(index);
    if (alive) Q_EMIT selectionChanged(index, this);
    if (alive) Q_EMIT rawSelectionChanged(raw);
}

void CPopup::setSelectionConfirm(int index) {
    if (index == m_selection) return;
    if (m_confirm) {
        // With a mapping, the current value may be one that is no longer offered; then only
        // m_rawSelection still knows it.
        const int oldRaw = m_mapping
                               ? (m_selection >= 0 ? calculateValueFromIndex(m_selection) : m_rawSelection)
                               : m_selection;
        const int newRaw = index >= 0 && index < m_labels.size() ? calculateValueFromIndex(index) : -1;
        if (oldRaw == -1 || newRaw == -1) return;
        const QPointer<CPopup> alive(this);
        // The popup can be gone or its value changed by the time the answer comes, and the answer
        // was given for the old state.
        const auto seenBefore = seen;
        if (m_confirm->confirm(this, oldRaw, newRaw) != 0 || !alive || seen != seenBefore || hasLost())
            return;
    }
    setSelection(index);
}

void CPopup::setSelectText(int value, bool mapped) {
    fetchLabels();
    m_selection = m_mapping && mapped ? indexOf(value) : value;
    const bool offered = m_selection >= 0 && m_selection < m_labels.size();
    // A value not on offer gets its text from the table, and a negative one shows the first label.
    // The raw selection stays as it was.
    setText(offered ? m_labels[m_selection] : value >= 0 ? textNotOffered(value) : m_labels.value(0));
    update();
}

void CPopup::showValue(int value, bool) {
    // Must be set before the selection, which adds it again when writing.
    m_offset = memoryMinimum();
    setRawSelection(value - m_offset);
    if (m_grid) m_grid->updateSelected(m_selection);
}

// The grid

void CPopup::dynamicPopup() {
    cancel();
    fetchLabels();
    // No grid opens, but the button still has to come up and closePopup still goes out.
    if (m_labels.isEmpty()) return gridClosed();
    if (!isBound()) lookAgain(); // nobody refreshes it
    m_grid = new CPopupItem(*this, m_labels, ChoiceGrid(m_labels, m_columns, m_grouping));
    m_grid->popup();
}

// A closed grid is deleted a little later, so the pointer alone does not tell that one is open.
bool CPopup::cancel() { return m_grid && m_grid->isVisible() && m_grid->close(); }

void CPopup::letGo() {
    COnOffButton::letGo();
    withdraw();
}

void CPopup::withdraw() {
    // Under a visible button the grid stays for its note; under a hidden one it closes at once.
    if (m_grid && isVisible())
        m_grid->expire();
    else
        cancel();
}

void CPopup::gridClosed() {
    setDown(false);
    Q_EMIT closePopup();
}

void CPopup::mousePressEvent(QMouseEvent* event) {
    if (m_labelRect.contains(event->position().toPoint())) {
        Q_EMIT hideLabel();
        Q_EMIT labelEdit();
    } else if (!m_rightButton) {
        COnOffButton::mousePressEvent(event);
    } else if (event->button() == Qt::RightButton && !disabledUI()) {
        // The base button reacts to the left button only, so this does its part by hand; pressed
        // then opens the grid.
        setDown(true);
        Q_EMIT pressed();
    }
}

void CPopup::mouseReleaseEvent(QMouseEvent* event) {
    // The button stays down as long as the grid is open.
    if (!m_grid) COnOffButton::mouseReleaseEvent(event);
}

// Look

void CPopup::setFocusColor(const QColor& colour) {
    m_focusColour = colour;
    setFocusPolicy(Qt::StrongFocus);
}

void CPopup::setEnableFocusRect(bool on) {
    m_focusRect = on;
    setFocusPolicy(Qt::StrongFocus);
}

void CPopup::paintEvent(QPaintEvent* event) {
    if (nSubImages() >= 1) return COnOffButton::paintEvent(event);
    QPainter painter(this);
    art::drawWell(painter, rect(), isDown() ? theme::hairline : theme::well);
    // Without greying, a disabled popup shows the bare well and no text.
    if (!isEnabled() && !m_greyOnDisable) return;
    const QColor colour = isEnabled() ? m_textColour : theme::disabledValue;
    constexpr int mark = 7;
    art::drawChoiceMark(painter, QRectF(width() - mark, 0, mark, height()), colour);
    theme::drawText(painter, rect().adjusted(1, 0, -mark, 0), text(), colour, plain::textSize(*this),
                    Qt::Alignment(m_alignment));
    if (hasFocus()) plain::focusFrame(painter, rect());
}

FORM_CLASS(CPopup)

#include "moc_popup.cpp"
