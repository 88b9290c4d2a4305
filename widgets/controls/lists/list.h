#pragma once

#include "platform/preferences.h"
#include "utilities/entryquestion.h"
#include "widgets/controls/lists/listcolumns.h"
#include "widgets/controls/lists/listitem.h"

#include <QColor>
#include <QPointer>
#include <QTreeView>

#include <functional>
#include <map>
#include <memory>
#include <vector>

class CNameEditor;
class COnOffButton;
class CPixmapSwitcher;
class CPopup;
class ListModel;
class QMimeData;
class QTimer;
class RowSelection;
struct BlockMove;
struct ListDrag;

// What the rows of a list are painted with.
struct ListLook {
    QColor titleGround, titleLines, titleText;
    QColor text, dataText; // of entries without and with data
    QColor selectedGround, selectedText;
    QColor verticalLines, horizontalLines;
    QColor dragMark;
    int lineThickness = 1;
    int rowHeight = 24;
};

// The list of a library's entries.
//
// It keeps the window's Store, Recall, Clear, Undo and Protect buttons enabled as its selection allows, and
// carries the commands out on the selected rows. Selected rows are dragged within a list and between lists of
// the same content type; with the keys they are copied and pasted, and moved by Alt with an arrow.
//
// One list at a time holds the selection: the one that last had the focus (isActiveList()). It keeps the
// selection while the focus is on a button, so that the buttons can be reached by keyboard.
//
// Another list may show the same rows beside it, in further columns (see CPairedListWidge). That one takes
// only the mouse; whatever is done there is done by this list.
class CListWidge : public QTreeView {
    Q_OBJECT
    Q_PROPERTY(QColor colTitle READ getColTitle WRITE setColTitle)
    Q_PROPERTY(QColor colTitleBorder READ getcolTitleBorder WRITE setcolTitleBorder)
    Q_PROPERTY(QColor colNormText READ getColNormText WRITE setColNormText)
    Q_PROPERTY(QColor colSelectBack READ getColSelectBack WRITE setColSelectBack)
    Q_PROPERTY(QColor colSelectText READ getColSelectText WRITE setColSelectText)
    Q_PROPERTY(QColor colVertLines READ getColVertLines WRITE setVertLines)
    Q_PROPERTY(QColor colHoriLines READ getColHoriLines WRITE setHoriLines)
    Q_PROPERTY(QString strColTitles READ getColTitles WRITE setColTitles)
    Q_PROPERTY(QColor colourTitleTxt READ getColourTitleTxt WRITE setColourTitleTxt)
    Q_PROPERTY(QString strColSizes READ getColSizes WRITE setColSizes)
    Q_PROPERTY(int iLineThick READ getLineThick WRITE setLineThick)
    Q_PROPERTY(int iRowHeight READ getRowHeight WRITE setRowHeight)
    Q_PROPERTY(bool bDoCentreSel READ getDoCentreSel WRITE setDoCentreSel)

public:
    // Asked with the selected or dragged rows, in the order of the list.
    using Rows = std::vector<CListWidgeItem*>;
    using ButtonEnablePred = std::function<bool(const Rows&)>;
    using DropEnablePred = std::function<bool(const Rows&)>;
    // From the first row on, each place takes the entry of a row in `from`. Returns the text of an error.
    using Reorder = std::function<QString(CListWidgeItem& first, const Rows& from)>;

    explicit CListWidge(QWidget* parent = nullptr, const char* name = nullptr);
    ~CListWidge() override;

    // Rows
    // One row for each number. Entries may get others at any time: their rows go with them, and take along
    // what the user has begun there.
    using MakeRow = std::function<std::unique_ptr<CListWidgeItem>(int number)>;
    void setEntries(int first, int last, MakeRow make);
    Rows items() const;
    Rows selectedItems() const;
    CListWidgeItem* itemAt(int position) const; // null outside the list
    int position(const CListWidgeItem* row) const;
    void selectItem(CListWidgeItem* row);  // alone, and scrolls to it
    void repaintItem(CListWidgeItem* row); // reads it anew
    void triggerUpdate();                  // all of them, where their entries are now

    // Columns
    const ListColumns& columns() const { return m_columns; }

    // The window's buttons and what else they depend on. Without a predicate a button is always enabled.
    void setStore(COnOffButton* button) { addButton(m_store, button); }
    void setRecall(COnOffButton* button) { addButton(m_recall, button); }
    void setClear(COnOffButton* button) { addButton(m_clear, button); }
    void setUndo(COnOffButton* button) { addButton(m_undo, button); }
    void setProtect(COnOffButton* button) { addButton(m_protect, button); }
    void setStoreButtonEnablePred(ButtonEnablePred accepts) { m_mayStore = std::move(accepts); }
    void setRecallButtonEnablePred(ButtonEnablePred accepts) { m_mayRecall = std::move(accepts); }
    void setDropEnablePred(DropEnablePred accepts) { m_mayDrop = std::move(accepts); }
    void setConflictIndicator(CPixmapSwitcher* indicator);
    void setConflictIndicatorVisibilityPred(ButtonEnablePred accepts) { m_conflicts = std::move(accepts); }
    // For entries that others know by their numbers. Without it, their records are written anew one by one.
    void setReorder(Reorder reorder) { m_reorder = std::move(reorder); }
    void setDoRecall(bool on) { m_recallAllowed = on; }
    void disableAllButtons();
    void showUndo(); // whether there is any, and what it takes back

    // The counterpart in the window: its undo steps come and go with this list's.
    void setOtherList(CListWidge* list) { m_other = list; }
    // What the rows store from and recall into, and how questions call it. If it was something else when they
    // were chosen, they ask first, and forget it once the user agrees.
    void setSubId(int id, const QString& name = {}, const QString& meant = {}) {
        m_subId = id;
        m_target = name;
        m_meant = meant;
    }
    bool meansAnother() const { return !m_meant.isEmpty(); }
    int subId() const { return m_subId; }
    int contentType() const { return m_contentType; }
    bool isActiveList() const;
    bool isEditing() const { return m_lead->m_editing; }
    // The mouse was pressed on a row that wasn't selected yet. It does nothing else there, and selects more
    // rows on its way.
    bool onlySelects() const { return m_onlySelects; }
    bool isUndoAvailable(bool withOther) const;
    void goClearAllUndo(bool withOther);
    bool isDropEnabled(const Rows& dragged) const { return !m_mayDrop || m_mayDrop(dragged); }

    // Commands of the window's buttons. They may take long and ask questions; the list may be gone
    // afterwards.
    void Store();
    void Recall();
    void Clear();
    void Undo(bool withOther);
    void Protect();

    // Called by rows that are clicked: edits a cell in place, at a rectangle of the list widget.
    void doEditBox(CListWidgeItem* row, int realColumn, const QString& text, const QRect& rect,
                   int maxLength);

    const ListLook& look() const { return m_look; }
    double textSize() const;
    QColor getColTitle() const { return m_look.titleGround; }
    QColor getcolTitleBorder() const { return m_look.titleLines; }
    QColor getColNormText() const { return m_look.text; }
    QColor getColSelectBack() const { return m_look.selectedGround; }
    QColor getColSelectText() const { return m_look.selectedText; }
    QColor getColVertLines() const { return m_look.verticalLines; }
    QColor getColHoriLines() const { return m_look.horizontalLines; }
    QColor getColourTitleTxt() const { return m_look.titleText; }
    QString getColTitles() const { return m_columns.titles(); }
    QString getColSizes() const { return m_columns.sizes(); }
    int getLineThick() const { return m_look.lineThickness; }
    int getRowHeight() const { return m_look.rowHeight; }
    bool getDoCentreSel() const { return m_centres; }

    // -- an interface for others: nothing in this program calls these --
    void insertItem(std::unique_ptr<CListWidgeItem> row); // at its place by CListWidgeItem::compare()
    QString getSubWidths(unsigned column) const { return m_columns.subWidths(int(column)); }
    int getTitleWidth(unsigned column) const { return m_columns.width(int(column), m_expanded); }
    bool ColumnDivide(int column) const { return m_columns.divided(column); }
    bool TitleCentred(int column, int subColumn) const { return m_columns.centred(column, subColumn); }
    void ClearAll();
    void doPopup(CListWidgeItem* row, int realColumn, int value, const QRect& rect, int tableId, IMemAPI* api,
                 int extra, QSize labelSize);

public Q_SLOTS:
    void setColTitle(const QColor& colour) { paintWith(m_look.titleGround, colour); }
    void setcolTitleBorder(const QColor& colour) { paintWith(m_look.titleLines, colour); }
    void setColNormText(const QColor& colour) { paintWith(m_look.text, colour); }
    void setColSelectBack(const QColor& colour) { paintWith(m_look.selectedGround, colour); }
    void setColSelectText(const QColor& colour) { paintWith(m_look.selectedText, colour); }
    void setVertLines(const QColor& colour) { paintWith(m_look.verticalLines, colour); }
    void setHoriLines(const QColor& colour) { paintWith(m_look.horizontalLines, colour); }
    void setColourTitleTxt(const QColor& colour) { paintWith(m_look.titleText, colour); }
    void setColSizes(const QString& sizes);
    void setColTitles(const QString& titles);
    void setLineThick(int pixels) { paintWith(m_look.lineThickness, pixels); }
    void setRowHeight(int pixels);
    // Keeps the selected row in the middle, between filler rows.
    void setDoCentreSel(bool on);
    void setContentType(int type) { m_contentType = type; }

    QString getColumnText(int column, int subColumn, bool lower) const {
        return m_columns.title(column, subColumn, lower, m_expanded);
    }
    bool getExpanded() const { return m_expanded; }
    int getRealColumn(int column, int subColumn) const { return m_columns.realColumn(column, subColumn); }

    // Enables the buttons for the selected rows.
    void slotSelectionChanged();
    // A click on a row, at a place on the screen.
    void clickedSlot(CListWidgeItem* row, const QPoint& point, int column);
    void doubleClickedSlot(CListWidgeItem* row, const QPoint& point, int column);
    void editDoneUpd();
    void editDoneCan();
    void popupDoneUpd();

Q_SIGNALS:
    // Also when only what the buttons depend on may have changed.
    void selectionChanged();

protected:
    // In place of rows of its own.
    void showRowsOf(CListWidge& lead);

    // The selected rows on their way; null when one of them must not be dragged.
    std::unique_ptr<QMimeData> dragData(Qt::DropAction& action) const;

    void setSelection(const QRect& rect, QItemSelectionModel::SelectionFlags command) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index,
                                                         const QEvent* event) const override;
    bool event(QEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void startDrag(Qt::DropActions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                 const QModelIndex& index) const override;

private:
    // A row that may be gone once a question is answered.
    using RowRef = std::weak_ptr<CListWidgeItem>;
    using RowRefs = std::vector<RowRef>;
    using RowCommand = std::function<QString(CListWidgeItem&)>; // returns the text of an error

    template <class Value> void paintWith(Value& part, const Value& value) {
        part = value;
        repaintAll();
    }
    void repaintAll();
    void layOutColumns();
    void setRows(ListModel* rows, RowSelection* selection);
    void updateViews() const; // of these rows

    void addButton(QPointer<COnOffButton>& place, COnOffButton* button);
    QStringList undoTexts() const;

    RowRef ref(const CListWidgeItem* row) const;
    RowRefs selectedRefs() const;
    RowRefs refs(int first, int count) const; // as many of them as there are
    bool getPreference(preference::Id id, const CListWidgeItem& row) const;
    // The mix is meant if live values are stored or recalled into.
    bool confirm(EntryAct act, const QString& question, bool wanted, const RowRefs& rows,
                 const IMemAPI* mix = nullptr);
    bool confirmStore(const RowRefs& rows, bool ofMix);
    void followEntries();
    void followEdited();
    // A cell with a text, in the list that shows it.
    struct TextCell {
        CListWidge* list;
        int column;
    };
    std::vector<TextCell> textCells(const CListWidgeItem& row) const;
    void editCell(int row, const TextCell& cell);
    void editTitle(int row);
    void editNext(bool forwards);
    bool takeEdit(bool goesOn);
    void showChanged(CListWidgeItem& row);
    void forEach(const RowRefs& rows, const QString& progress, const RowCommand& command);
    void clicked(CListWidgeItem* row, const QPoint& point, int column, bool twice);
    void clickLater(const QModelIndex& at, bool twice);
    void setEditing(bool on) { m_lead->m_editing = on; }

    // Steps, and a selection that stays in the middle
    void showCurrent();
    int visibleRows() const;
    void step(int rows);
    void selectEnd(bool last);
    void fillAround();
    void centre();
    void selectMiddle();

    // Drag and drop
    struct DropPlace {
        RowRef row;
        CListWidgeItem::enum_DragInsertReplace how = CListWidgeItem::NoMark;
    };
    void dragSelection();
    void copySelection();
    void paste();
    void moveSelection(int way);
    static CListWidge* listOf(const ListDrag& drag);
    Rows rowsOf(const ListDrag& drag) const; // those that are still in this list
    static bool mayLeaveItsList(const ListDrag& drag);
    void dragOver(QDragMoveEvent& event, QPoint inViewport);
    DropPlace dropPlace(QPoint inViewport, bool mayInsert) const;
    void markDrop(const DropPlace& place);
    void scrollWhileDragging(QPoint inViewport);
    void stopDragging();
    using Records = std::vector<std::pair<RowRef, QByteArray>>; // and the rows that they go to
    Records recordsFrom(const ListDrag& drag, int first) const;
    void drop(const ListDrag& drag, const DropPlace& place);
    bool areWritable(const RowRefs& rows);
    bool mayReplace(const Records& records);
    void replace(const Records& records);
    std::optional<BlockMove> moveInto(const DropPlace& place, const ListDrag& drag);
    void insert(const ListDrag& drag, const DropPlace& place);
    QString rewrite(int first, const Rows& from);
    QString write(CListWidgeItem& row, const QByteArray& record);
    void selectWritten(const QItemSelection& rows);

    static std::vector<CListWidge*> s_lists; // that exist
    const quint32 m_serial;
    CListWidge* m_lead = this; // whose rows these are
    ListModel* m_model = nullptr;
    RowSelection* m_selection = nullptr;
    ListColumns m_columns;
    ListLook m_look;
    int m_referenceWidth = 0;
    bool m_expanded = false;

    QPointer<COnOffButton> m_store, m_recall, m_clear, m_undo, m_protect;
    QPointer<CPixmapSwitcher> m_conflict;
    ButtonEnablePred m_mayStore, m_mayRecall, m_conflicts;
    DropEnablePred m_mayDrop;
    Reorder m_reorder;
    int m_first = 0, m_last = -1; // of the entries
    MakeRow m_makeRow;
    bool m_recallAllowed = true;
    QPointer<CListWidge> m_other;
    int m_subId = -1;
    QString m_target, m_meant;
    int m_contentType = -1;

    QPointer<CNameEditor> m_editor;
    QPointer<CPopup> m_popup;
    RowRef m_edited;
    int m_editedColumn = 0;
    QString m_textBefore; // of the edited cell
    Held m_contentsBefore;
    bool m_titlesStore = false; // the edit belongs to the store that has opened it
    int m_extra = 0;
    int m_valueBefore = 0;
    bool m_editing = false;
    QPoint m_pressedAt;
    bool m_dragged = false; // since then
    bool m_clickedTwice = false;
    bool m_onlySelects = false;

    bool m_centres = false;
    bool m_centring = false;

    std::unique_ptr<ListDrag> m_drag; // over this list
    DropPlace m_dropPlace;
    QTimer* m_scrollTimer = nullptr;
    int m_scrollStep = 0;
};
