#include "widgets/controls/grid/grid.h"

#include "memapi/parameternamed.h"
#include "memapi/paraminfo.h"
#include "platform/appserver.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/registry.h"

#include <QBitmap>
#include <QKeyEvent>
#include <QPainter>
#include <QPointer>
#include <QRegularExpression>

#include <algorithm>
#include <memory>

namespace {

IMemAPI::TSingleBaseAddress behind(const IMemAPI::TSingleBaseAddress& first, int places) {
    return {first.element, first.channel, short(first.parameter + places)};
}

} // namespace

CGrid::CGrid(QWidget* parent, const char* name)
    : QWidget(parent)
    , MemoryControl(this, Clicks::OnlyShows) { // each change is a step of undo by itself
    setObjectName(name);
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_StaticContents);
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    m_columns.setCount(16);
    m_rows.setCount(16);
    styled();
}

// Geometry

void CGrid::layOut() {
    resize(m_columns.length(), m_rows.length());
    update();
}

void CGrid::styled() {
    if (!m_customSizes) {
        m_columns.setStyle(13, {1, 2});
        m_rows.setStyle(13, {2});
    }
    layOut();
}

void CGrid::setHorCount(int rows) {
    m_rows.setCount(rows);
    styled();
}

void CGrid::setVerCount(int columns) {
    m_columns.setCount(columns);
    styled();
}

void CGrid::takeSizes(GridAxis& axis, void (GridAxis::*take)(const QString&), QString& kept,
                      const QString& sizes) {
    kept = sizes;
    (axis.*take)(sizes);
    m_customSizes = true;
    layOut();
}

void CGrid::index2PixelRect(const QPoint& cell, QRect& rect) const {
    rect.setCoords(m_columns.start(cell.x()), m_rows.start(cell.y()), m_columns.end(cell.x()),
                   m_rows.end(cell.y()));
}

void CGrid::setDisabledRects(const QString& text) {
    static const QRegularExpression form(R"(^\((\d+),(\d+),(\d+),(\d+)\))");
    m_disabledRects = text;
    if (text.isEmpty()) m_disabled.clear();
    for (QString item : text.split(';')) {
        const QRegularExpressionMatch block = form.match(item.remove(' '));
        if (!block.hasMatch()) continue;
        const auto number = [&](int i) { return block.captured(i).toInt(); };
        m_disabled.emplace_back(number(1), number(2), number(3), number(4));
    }
    update();
}

bool CGrid::isDisabled(QPoint place) const {
    return std::ranges::any_of(m_disabled, [&](const QRect& block) { return block.contains(place); });
}

bool CGrid::hasCell(QPoint place) const { return QRect(0, 0, verCount(), horCount()).contains(place); }

// Cells

QPoint CGrid::place(int channel, int field) const {
    return m_orientation == ChannelsDown ? QPoint(field, channel) : QPoint(channel, field);
}

CGrid::Cell CGrid::cell(QPoint place) const {
    if (m_orientation == ChannelsAcross) place = place.transposed();
    return {place.y(), m_fields.value(place.x())};
}

void CGrid::setBitOrder(const QString& text) {
    static const QRegularExpression space("\\s");
    m_bitOrder = QString(text).remove(space);
    m_fields.addBitOrder(m_bitOrder);
    update();
}

// Addresses

void CGrid::appendAddress(short element, short parameter, short channel, int offset, int altOffset) {
    if (!memAPI) return;
    m_records.push_back({element, channel, parameter});
    m_rowValues.setOffset(element, offset, altOffset);
    memAPI->MAPI_registerObserver(this, observerKey(element, parameter, channel));
    update();
}

std::optional<CGrid::Address> CGrid::channelAddress(int channel) const {
    if (resolution.empty()) return std::nullopt;
    if (resolution.size() == 1) {
        const TAddressVariant& only = resolution.front();
        return Address{only.element, short(channel), only.parameter};
    }
    for (const TAddressVariant& variant : resolution) {
        const int step = channel - variant.firstChannel;
        if (step < 0 || step >= variant.channelCount) continue;
        // Fewer channels than the variant has stand for every second, third ... of them.
        const int shown = channels() - variant.firstChannel;
        const int pitch = shown > 0 ? std::max(variant.channelCount / shown, 1) : 1;
        return Address{variant.element, short(step * pitch), variant.parameter};
    }
    return std::nullopt;
}

// Where the value lies that tells whether a cell is set.
std::optional<CGrid::Address> CGrid::address(Cell cell) const {
    if (m_records.empty()) return channelAddress(cell.channel);
    if (cell.field < 0 || cell.field >= int(m_records.size())) return std::nullopt;
    return m_records[cell.field];
}

int CGrid::read(const Address& address) const {
    if (!m_multiMode) return valueAt(*memAPI, address);
    quint32 bits = 0;
    for (int i = std::min(fields(), 32) - 1; i >= 0; --i)
        bits = bits << 1 | (valueAt(*memAPI, behind(address, i)) != 0);
    return int(bits);
}

Result CGrid::write(const Address& address, int value) {
    if (hasLost()) return E_FAIL;
    if (!m_multiMode) return setValueAt(*memAPI, address, value);
    Result result = E_FAIL;
    for (int i = 0; i < std::min(fields(), 32); ++i) {
        result = setValueAt(*memAPI, behind(address, i), quint32(value) >> i & 1);
        if (result != S_OK) break;
    }
    return result;
}

// Reading

bool CGrid::isSet(Cell cell, const Address& address, int value) const {
    if (!m_records.empty()) {
        const int row = int(m_rowValues.row(cell.channel));
        return value == row + m_rowValues.offset(address.element, row, false);
    }
    return m_bitMask ? (quint32(value) & m_fields.mask(cell.channel, cell.field)) != 0
                     : value == cell.field + 1;
}

bool CGrid::isSet(QPoint place) const {
    const Cell cell = this->cell(place);
    const auto at = memAPI ? address(cell) : std::nullopt;
    return at && isSet(cell, *at, read(*at));
}

int CGrid::getValue(int index, bool ignoreThreshold) const {
    if (!memAPI) return -1;
    int offset = 0;
    std::optional<Address> at;
    if (m_records.empty()) {
        at = channelAddress(index);
    } else if (index >= 0 && index < int(m_records.size())) {
        at = m_records[index];
        offset = m_rowValues.offset(at->element, index, ignoreThreshold);
    }
    return at ? int(m_rowValues.value(unsigned(read(*at)))) - offset : -1;
}

// Changes

bool CGrid::canChange() const { return memAPI && onGuiThread(); }

// What the user's click on a cell makes of its value.
std::optional<CGrid::Change> CGrid::toggled(Cell cell) const {
    const auto at = address(cell);
    if (!at) return std::nullopt;
    const int old = read(*at);
    const bool set = isSet(cell, *at, old);
    if (!m_records.empty()) {
        const int row = int(m_rowValues.row(cell.channel));
        return Change{*at, old, old != 0 && set ? 0 : row + m_rowValues.offset(at->element, row, false),
                      old == 0};
    }
    if (!m_bitMask) return Change{*at, old, set ? 0 : cell.field + 1, old == 0};

    const quint32 mask = m_fields.mask(cell.channel, cell.field);
    if (mask == 0) return std::nullopt;
    quint32 bits = quint32(old);
    if (cell.field == m_allField) {
        bits &= mask;
    } else if (m_allField != -1) {
        bits &= ~m_fields.mask(cell.channel, m_allField);
    }
    return Change{*at, old, int(bits ^ mask), (bits & mask) == 0};
}

// A receiver may ask the user, so that nothing is locked yet.
std::optional<CGrid::Change> CGrid::agreed(QPoint place) {
    if (!canChange() || !hasCell(place) || isDisabled(place)) return std::nullopt;
    const Cell cell = this->cell(place);
    const auto change = toggled(cell);
    if (!change) return std::nullopt;

    const QPointer<CGrid> alive(this);
    Q_EMIT aboutToChangeValue(this, cell.channel, cell.field, change->value);
    if (!alive || std::exchange(m_cancelled, false) || !canChange()) return std::nullopt;
    return change;
}

bool CGrid::make(const Change& change) {
    int value = change.value;
    if (m_records.empty() && m_bitMask) {
        // The question may have taken a while, and other fields of the channel may have changed.
        const quint32 touched = quint32(change.before ^ change.value);
        value = int((quint32(read(change.address)) & ~touched) | (quint32(change.value) & touched));
    }
    return succeeded(write(change.address, value));
}

void CGrid::toggle(const std::vector<QPoint>& places) {
    const QPointer<CGrid> alive(this);
    const auto seenBefore = seen;
    std::vector<std::pair<QPoint, Change>> changes;
    for (const QPoint place : places) {
        const auto change = agreed(place);
        if (!alive) return;
        if (change) changes.emplace_back(place, *change);
    }
    if (changes.empty() || seen != seenBefore) return; // the user was asked about other channels
    {
        const UserAct act(*memAPI);
        std::erase_if(changes, [this](const auto& each) { return !make(each.second); });
    }
    for (const auto& [place, change] : changes) {
        Q_EMIT patchUpdated(place.y(), place.x(), change.wasEmpty);
        if (!alive) return;
    }
    update();
}

void CGrid::setAllChannelsForField(int field, bool on) {
    if (!canChange()) return update();
    std::vector<QPoint> places;
    {
        const UserAct act(*memAPI);
        for (int channel = 0; channel < channels(); ++channel) {
            const QPoint place = this->place(channel, field);
            if (!hasCell(place) || isDisabled(place)) continue;
            const Cell cell = this->cell(place);
            const auto at = channelAddress(cell.channel);
            if (!at) continue;
            const quint32 old = quint32(read(*at)), mask = m_fields.mask(cell.channel, cell.field);
            write(*at, int(on ? old | mask : old & ~mask));
            places.push_back(place);
        }
    }
    tellUpdated(places, on);
}

void CGrid::setAllFields(int firstChannel, int count, bool on) {
    std::vector<QPoint> places;
    if (canChange()) {
        const UserAct act(*memAPI);
        for (int channel = firstChannel; channel < firstChannel + count; ++channel) {
            const auto at = channelAddress(channel);
            if (!at) continue;
            // The memory limits what it is given: its largest value is the one with every bit.
            const int all =
                m_multiMode ? -1 : memAPI->MAPI_maxValue(at->element, at->parameter, at->channel, nullptr);
            write(*at, on ? all : 0);
            for (int field = 0; field < fields(); ++field) places.push_back(place(channel, field));
        }
    }
    tellUpdated(places, on);
}

void CGrid::tellUpdated(const std::vector<QPoint>& places, bool on) {
    const QPointer<CGrid> alive(this);
    for (const QPoint place : places) {
        Q_EMIT patchUpdated(place.y(), place.x(), on);
        if (!alive) return;
    }
    update();
}

void CGrid::setAllFieldsForChannel(int channel, int value) { setAllFields(channel, 1, value > 0); }

// Of all channels that the address covers, also those that the grid leaves out.
void CGrid::clearAll() {
    int count = channels();
    if (resolution.size() == 1) count = std::max(count, int(resolution.front().channelCount));
    setAllFields(0, count, false);
}

void CGrid::clearRow(int row) {
    if (!canChange()) return update();
    std::vector<QPoint> places;
    for (int column = 0; column < verCount(); ++column)
        if (isSet({column, row})) places.emplace_back(column, row);
    toggle(places);
}

// The memory

void CGrid::copyCell(QPoint place, QDataStream* stream) const {
    const Cell cell = this->cell(place);
    const auto at = address(cell);
    if (!at) return;
    const int value = read(*at);
    if (m_multiMode)
        TParamInfoWriter(
            {at->element, at->channel, short(at->parameter + cell.field), isSet(cell, *at, value)}, stream);
    else
        TParamInfoWriter({at->element, at->channel, at->parameter, value}, stream);
}

// Copying takes the one cell that extra names: its row in the upper half, its column in the lower.
void CGrid::process(const Q_UINT8* data, int operation, Q_UINT32 extra) {
    if (operation == MemOperation::Refresh || !onGuiThread())
        return MemoryControl::process(data, operation, extra);
    if (!isBound()) return;
    if (operation == MemOperation::Copy)
        return copyCell(QPoint(extra & 0xFFFF, extra >> 16), MemOperation::stream(data));
    if (operation != MemOperation::Paste) return;
    const TParamInfoReader info(MemOperation::stream(data));
    if (!info.valid) return;
    setValueAt(*memAPI, {info.element, info.channel, info.parameter}, info.value);
    update();
}

std::vector<CGrid::Address> CGrid::observed() const {
    std::vector<Address> all = m_records;
    if (memAPIReady()) all.push_back(*this);
    for (int channel = 0; m_autoUpdates && channel < channels(); ++channel) {
        const auto at = channelAddress(channel);
        for (short i = 0; at && i < (m_multiMode ? fields() : 1); ++i) all.push_back(behind(*at, i));
    }
    return all;
}

void CGrid::connectMemAPI() {
    MemoryControl::connectMemAPI();
    layOut();
}

void CGrid::disconnectMemAPI() {
    if (memAPI)
        for (const Address& at : m_records)
            memAPI->MAPI_unregisterObserver(this, observerKey(at.element, at.parameter, at.channel));
    MemoryControl::disconnectMemAPI();
}

// Mouse and keys

// The bars through the cursor's row and column.
QRegion CGrid::cursorBars() const {
    const auto middle = [&](const GridAxis& axis, int index) {
        return axis.start(index) + (axis.cell(index) - m_cursorThickness) / 2;
    };
    return QRegion(0, middle(m_rows, m_cursor.y()), width(), m_cursorThickness) |
           QRegion(middle(m_columns, m_cursor.x()), 0, m_cursorThickness, height());
}

void CGrid::showCursor(QPoint place, bool on) {
    if (m_cursorShown) update(cursorBars());
    m_cursor = place;
    m_cursorShown = on;
    if (on) update(cursorBars());
    on ? Q_EMIT cursorMoved(place.x(), place.y()) : Q_EMIT cursorOff();
}

void CGrid::mouseMoveEvent(QMouseEvent* event) {
    const QPoint place = cellAt(event->position().toPoint());
    if (place != m_cursor && hasCell(place)) showCursor(place, true);
}

void CGrid::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    m_pressed = cellAt(event->position().toPoint());
    m_wasSet = hasCell(m_pressed) && isSet(m_pressed);
}

void CGrid::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    const QPoint pixel = event->position().toPoint(), pressed = std::exchange(m_pressed, QPoint(-1, -1));
    if (!rect().contains(pixel) || cellAt(pixel) != pressed || !hasCell(pressed)) return;
    if (isSet(pressed) == m_wasSet) toggle({pressed}); // otherwise somebody else has just done what is wanted
}

void CGrid::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    const bool presses = key == Qt::Key_Space || key == Qt::Key_Return || key == Qt::Key_Enter;
    if (presses && !m_cursorShown) return showCursor(m_cursor, true);
    if (presses && !event->isAutoRepeat())
        return toggle({m_cursor}); // or a key held down would switch to and fro
    const QPoint step((key == Qt::Key_Right) - (key == Qt::Key_Left),
                      (key == Qt::Key_Down) - (key == Qt::Key_Up));
    if (step.isNull()) return event->ignore();
    const QPoint wanted = m_cursor + step;
    const QPoint cursor(std::clamp(wanted.x(), 0, std::max(verCount() - 1, 0)),
                        std::clamp(wanted.y(), 0, std::max(horCount() - 1, 0)));
    const QPointer<CGrid> alive(this);
    showCursor(cursor, true);
    if (alive) Q_EMIT kbCursorMoved(cursor.x(), cursor.y());
}

void CGrid::enterEvent(QEnterEvent*) { showCursor(m_cursor, true); }

void CGrid::leaveEvent(QEvent*) { showCursor(m_cursor, false); }

// Reached by the keyboard, the grid has to show where the keys act.
void CGrid::focusInEvent(QFocusEvent* event) {
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
        showCursor(m_cursor, true);
}

// A question in front gives the keys back.
void CGrid::focusOutEvent(QFocusEvent* event) {
    if (!underMouse() && event->reason() != Qt::ActiveWindowFocusReason) showCursor(m_cursor, false);
}

// Look

void CGrid::setBallImg(const QPixmap& picture) {
    m_ball = picture;
    if (!m_ball.isNull() && !m_ball.hasAlpha()) m_ball.setMask(m_ball.createHeuristicMask(true));
    update();
}

void CGrid::setCursorThickness(int pixels) {
    if (pixels >= 2 && pixels <= 13) paintWith(*this, m_cursorThickness, pixels);
}

// The values behind a grid, each read once while it is painted.
class CGrid::Values {
public:
    explicit Values(const CGrid& grid)
        : grid(grid)
        , byField(!grid.m_records.empty())
        , known(byField ? grid.m_records.size() : std::size_t(grid.channels())) {}

    bool isSet(Cell cell) {
        const int index = byField ? cell.field : cell.channel;
        if (index < 0 || index >= int(known.size())) return false;
        Known& value = known[index];
        if (!value.read) {
            value.read = true;
            value.address = grid.address(cell);
            if (value.address) value.value = grid.read(*value.address);
        }
        return value.address && grid.isSet(cell, *value.address, value.value);
    }

private:
    struct Known {
        std::optional<Address> address;
        int value = 0;
        bool read = false;
    };
    const CGrid& grid;
    const bool byField;
    std::vector<Known> known;
};

void CGrid::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    Values values(*this);
    const QRegion bars = m_cursorShown ? cursorBars() : QRegion();
    for (const QRect& area : event->region()) {
        painter.setClipRect(area);
        painter.fillRect(area, theme::well);
        for (const QRect& block : m_disabled) {
            const QPoint corner(m_columns.start(block.left()), m_rows.start(block.top()));
            const QPoint end(m_columns.start(block.right() + 1), m_rows.start(block.bottom() + 1));
            painter.fillRect(QRect(corner, end - QPoint(1, 1)), theme::disabledWell);
        }
        for (const QRect& bar : bars) painter.fillRect(bar & area, m_cursorColour);
        drawLines(painter, area);
        if (memAPI && !m_ball.isNull()) drawBalls(painter, area, values);
    }
}

void CGrid::drawLines(QPainter& painter, const QRect& area) const {
    for (int i = m_columns.at(area.left() - 14); i < verCount() && m_columns.end(i) <= area.right(); ++i)
        painter.fillRect(m_columns.end(i), area.top(), m_columns.line(i), area.height(), m_lineColour);
    for (int i = m_rows.at(area.top() - 14); i < horCount() && m_rows.end(i) <= area.bottom(); ++i)
        painter.fillRect(area.left(), m_rows.end(i), area.width(), m_rows.line(i), m_lineColour);
}

void CGrid::drawBalls(QPainter& painter, const QRect& area, Values& values) const {
    const QSize size = m_ball.deviceIndependentSize().toSize();
    const int lastColumn = std::min(m_columns.at(area.right()), verCount() - 1);
    const int lastRow = std::min(m_rows.at(area.bottom()), horCount() - 1);
    for (int row = m_rows.at(area.top()); row <= lastRow; ++row) {
        for (int column = m_columns.at(area.left()); column <= lastColumn; ++column) {
            if (!values.isSet(cell({column, row})) || isDisabled({column, row})) continue;
            painter.drawPixmap((m_columns.start(column) + m_columns.end(column)) / 2 - size.width() / 2,
                               (m_rows.start(row) + m_rows.end(row)) / 2 - size.height() / 2, m_ball);
        }
    }
}

FORM_CLASS(CGrid)

#include "moc_grid.cpp"
