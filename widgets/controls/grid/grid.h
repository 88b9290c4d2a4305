#pragma once

#include "widgets/controls/grid/gridaxis.h"
#include "widgets/controls/grid/gridfields.h"
#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"

#include <QPixmap>
#include <QWidget>

#include <optional>

// The matrix in which the user connects channels with fields. One axis carries the channels, the other the
// fields; a ball marks each field that is set for a channel.
//
// What a cell means in the memory:
//  - as a bit mask, a channel's parameter holds a bit for each field;
//  - otherwise it holds the number of its one field plus 1, or 0 for none;
//  - in multi mode each field is a parameter of its own, behind the channel's address;
//  - after the first appendAddress(), each field has an address, and the value there tells its channel.
//
// In the properties, horCount is the number of rows and verCount that of columns. Set the counts before the
// sizes, and bind the grid before appendAddress().
class CGrid : public QWidget, public MemoryControl {
    Q_OBJECT
    Q_PROPERTY(QPixmap ballImg MEMBER m_ball WRITE setBallImg)
    Q_PROPERTY(int horCount READ horCount WRITE setHorCount)
    Q_PROPERTY(int verCount READ verCount WRITE setVerCount)
    Q_PROPERTY(int groupIndexStart READ groupIndexStart WRITE setGroupIndexStart)
    Q_PROPERTY(QString cellWidths READ cellWidths WRITE setCellWidths)
    Q_PROPERTY(QString cellHeights READ cellHeights WRITE setCellHeights)
    Q_PROPERTY(QString gridWidths READ gridWidths WRITE setGridWidths)
    Q_PROPERTY(QString gridHeights READ gridHeights WRITE setGridHeights)
    Q_PROPERTY(QString bitOrder READ bitOrder WRITE setBitOrder)
    Q_PROPERTY(QString disabledRects READ disabledRects WRITE setDisabledRects)
    Q_PROPERTY(int cursorThickness READ cursorThickness WRITE setCursorThickness)
    Q_PROPERTY(GridOrientation orientation READ orientation WRITE setOrientation)
    Q_PROPERTY(bool valueAsBitMask READ valueAsBitMask WRITE setValueAsBitMask)
    Q_PROPERTY(QString namedAddress READ namedAddress WRITE setNamedAddress)
    Q_PROPERTY(bool undoEnable READ isUndoEnable WRITE setUndoEnable)
    Q_PROPERTY(int numDefaultKind READ numDefaultKind WRITE setNumDefaultKind)
    Q_PROPERTY(QColor cursorLineColor READ cursorLineColor WRITE setCursorLineColor)
    Q_PROPERTY(QColor gridLineColor READ gridLineColor WRITE setGridLineColor)
    Q_PROPERTY(bool multiMode READ multiMode WRITE setMultiMode)

public:
    enum GridOrientation { ChannelsDown = 0, ChannelsAcross = 1 };
    Q_ENUM(GridOrientation)

    explicit CGrid(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap* ballImg() const { return &m_ball; }
    int horCount() const { return m_rows.count(); }
    int verCount() const { return m_columns.count(); }
    int groupIndexStart() const { return m_fields.firstBit; }
    QString cellWidths() const { return m_cellWidths; }
    QString cellHeights() const { return m_cellHeights; }
    QString gridWidths() const { return m_gridWidths; }
    QString gridHeights() const { return m_gridHeights; }
    QString bitOrder() const { return m_bitOrder; }
    QString disabledRects() const { return m_disabledRects; }
    int cursorThickness() const { return m_cursorThickness; }
    GridOrientation orientation() const { return m_orientation; }
    bool valueAsBitMask() const { return m_bitMask; }
    QColor cursorLineColor() const { return m_cursorColour; }
    QColor gridLineColor() const { return m_lineColour; }
    bool multiMode() const { return m_multiMode; }

    // Follows the values of all channels, not only of the bound one. Set it before the grid is bound.
    void setAutoUpdates(bool on) { m_autoUpdates = on; }
    // Gives the next field an address; its value is the channel's number plus an offset of the element. Does
    // nothing without a memory.
    void appendAddress(short element, short parameter, short channel, int offset, int altOffset);
    // Channels from here on use the alternative offset, where there is one.
    void setAltChannelThreshold(unsigned short channel) { m_rowValues.threshold = channel; }
    // What a channel holds, or the channel that an appended address holds; -1 when there is none.
    int getValue(int index, bool ignoreThreshold) const;

    bool isSet(QPoint place) const; // a cell, given as (column, row)

    void clearRow(int row);
    // For a receiver of aboutToChangeValue(): the change is not made.
    void setChangeOperationCancelled(bool cancelled) { m_cancelled = cancelled; }

    // The pixels of a cell, given as (column, row).
    void index2PixelRect(const QPoint& cell, QRect& rect) const;

    void connectMemAPI() override;
    void disconnectMemAPI() override;

    // -- an interface for others: nothing in this program calls these --
    // Single sizes; the grid keeps its own until the next count or size list.
    void setCellWidth(int column, int pixels) { m_columns.setCell(column, pixels); }
    void setCellHeight(int row, int pixels) { m_rows.setCell(row, pixels); }
    void setGridWidth(int column, int pixels) { m_columns.setLine(column, pixels); }
    void setGridHeight(int row, int pixels) { m_rows.setLine(row, pixels); }
    int lookup_multiAddressModeOffset(short element, int value, bool ignoreThreshold) const {
        return m_rowValues.offset(element, value, ignoreThreshold);
    }
    // Two channels change places, and the values that they are read as.
    void swapChannels(unsigned channel1, unsigned value1, unsigned channel2, unsigned value2) {
        m_rowValues.swap(channel1, value1, channel2, value2);
    }
    // Values that no field stands for.
    void removeFieldRange(int first, int last) { m_fields.remove(first, last); }
    bool changeOperationCancelled() const { return m_cancelled; }
    void clearBG() {}

public Q_SLOTS:
    void process(const Q_UINT8* data, int operation, Q_UINT32 extra) override;
    void setNamedAddress(const QString& address) override { MemoryControl::setNamedAddress(address); }
    void setUndoEnable(bool on) override { MemoryControl::setUndoEnable(on); }
    void setNumDefaultKind(int kind) override { MemoryControl::setNumDefaultKind(kind); }
    void setBallImg(const QPixmap& picture);
    void setHorCount(int rows);
    void setVerCount(int columns);
    void setGroupIndexStart(int bit) { paintWith(*this, m_fields.firstBit, bit); }
    void setCellWidths(const QString& sizes) {
        takeSizes(m_columns, &GridAxis::setCells, m_cellWidths, sizes);
    }
    void setCellHeights(const QString& sizes) {
        takeSizes(m_rows, &GridAxis::setCells, m_cellHeights, sizes);
    }
    void setGridWidths(const QString& sizes) {
        takeSizes(m_columns, &GridAxis::setLines, m_gridWidths, sizes);
    }
    void setGridHeights(const QString& sizes) {
        takeSizes(m_rows, &GridAxis::setLines, m_gridHeights, sizes);
    }
    void setBitOrder(const QString& text);
    // Blocks of cells that can't be changed: "(column, row, width, height);...". Adds to what was set;
    // an empty text enables all cells.
    void setDisabledRects(const QString& text);
    void setCursorThickness(int pixels);
    void setOrientation(GridOrientation orientation) { paintWith(*this, m_orientation, orientation); }
    void setValueAsBitMask(bool on) { paintWith(*this, m_bitMask, on); }
    void setCursorLineColor(const QColor& colour) { paintWith(*this, m_cursorColour, colour); }
    void setGridLineColor(const QColor& colour) { paintWith(*this, m_lineColour, colour); }
    void setMultiMode(bool on) { paintWith(*this, m_multiMode, on); }

    // The field that stands for "all": it and the others exclude each other.
    void setAllFieldIndex(int field) { m_allField = field; }
    void setAllChannelsForField(int field, bool on);
    void setAllFieldsForChannel(int channel, int value);
    void clearAll();

Q_SIGNALS:
    void patchUpdated(int row, int column, bool wasEmpty);
    void cursorMoved(int column, int row);
    void kbCursorMoved(int column, int row);
    // A receiver may ask the user, and cancel the change; the grid may even be deleted meanwhile.
    void aboutToChangeValue(CGrid* grid, int channel, int field, int value);
    void cursorOff();

protected:
    void letGo() override { m_pressed = {-1, -1}; }
    bool isBound() const override { return memAPI && (memAPIReady() || !m_records.empty()); }
    bool concernsAllChannels() const override { return true; }
    void perform(int, const Q_UINT8*, bool) override { update(); }
    std::vector<Address> observed() const override;

    void paintEvent(QPaintEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    struct Cell {
        int channel;
        int field; // as its value
    };
    struct Change {
        Address address;
        int before;
        int value;
        bool wasEmpty;
    };
    class Values;

    int channels() const { return m_orientation == ChannelsDown ? horCount() : verCount(); }
    int fields() const { return m_orientation == ChannelsDown ? verCount() : horCount(); }
    // As (column, row).
    QPoint place(int channel, int field) const;
    Cell cell(QPoint place) const;
    bool hasCell(QPoint place) const;
    bool isDisabled(QPoint place) const;

    std::optional<Address> channelAddress(int channel) const;
    std::optional<Address> address(Cell cell) const;
    int read(const Address& address) const;
    Result write(const Address& address, int value);
    bool isSet(Cell cell, const Address& address, int value) const;
    std::optional<Change> toggled(Cell cell) const;
    void copyCell(QPoint place, QDataStream* stream) const;
    std::optional<Change> agreed(QPoint place);
    bool make(const Change& change);
    // Toggles all these places in one act of the user.
    void toggle(const std::vector<QPoint>& places);
    void setAllFields(int firstChannel, int count, bool on);
    void tellUpdated(const std::vector<QPoint>& places, bool on);
    bool canChange() const;

    void layOut();
    void takeSizes(GridAxis& axis, void (GridAxis::*take)(const QString&), QString& kept,
                   const QString& sizes);
    void styled();
    QPoint cellAt(QPoint pixel) const { return {m_columns.at(pixel.x()), m_rows.at(pixel.y())}; }
    QRegion cursorBars() const;
    void showCursor(QPoint place, bool on);
    void drawLines(QPainter& painter, const QRect& area) const;
    void drawBalls(QPainter& painter, const QRect& area, Values& values) const;

    GridAxis m_columns;
    GridAxis m_rows;
    bool m_customSizes = false;
    QString m_cellWidths, m_cellHeights, m_gridWidths, m_gridHeights;

    GridOrientation m_orientation = ChannelsAcross;
    bool m_bitMask = true;
    bool m_multiMode = false;
    GridFields m_fields;
    QString m_bitOrder;
    int m_allField = -1;
    std::vector<Address> m_records; // by field
    GridRowValues m_rowValues;
    std::vector<QRect> m_disabled; // in cells
    QString m_disabledRects;

    QPixmap m_ball;
    QColor m_cursorColour = Qt::red;
    QColor m_lineColour{58, 58, 71};
    int m_cursorThickness = 3;
    QPoint m_cursor;
    QPoint m_pressed{-1, -1};
    bool m_wasSet = false; // when it was pressed
    bool m_cursorShown = false;
    bool m_autoUpdates = false;
    bool m_cancelled = false;
};
