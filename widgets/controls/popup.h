#pragma once

#include "widgets/controls/choicegrid.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/paintwith.h"
#include "widgets/controls/popupitem.h"

#include <optional>

namespace NS_Utilities {
class IConfirmUserAction;
}

// A button that shows the choice of a parameter and opens a grid of all choices.
//
// The choices are given as labels, or they are a value table of the memory, fetched when first needed.
// Removed choices keep the others' values: a choice's index and its raw value may then differ. The parameter
// holds the raw value plus the parameter's minimum.
class CPopup : public COnOffButton {
    Q_OBJECT
    Q_PROPERTY(QString labels READ labels WRITE setLabels)
    Q_PROPERTY(int columnsCount READ columnsCount WRITE setColumnsCount)
    Q_PROPERTY(QSize labelSize READ labelSize WRITE setLabelSize)
    Q_PROPERTY(int cellMargin READ cellMargin WRITE setCellMargin)
    Q_PROPERTY(int cellSpacing READ cellSpacing WRITE setCellSpacing)
    Q_PROPERTY(int tableId READ tableId WRITE setTableId)
    Q_PROPERTY(QColor buttonTextColor READ buttonTextColor WRITE setButtonTextColor)
    Q_PROPERTY(bool grouping READ grouping WRITE setGrouping)
    Q_PROPERTY(bool labelSizeToContents READ labelSizeToContents WRITE setLabelSizeToContents)
    Q_PROPERTY(QString groupOverride READ groupOverride WRITE setGroupOverride)
    Q_PROPERTY(int groupMatchCnt READ groupMatchCnt WRITE setgroupMatchCnt)
    Q_PROPERTY(int alignment READ alignment WRITE setAlignment)
    Q_PROPERTY(QColor focusColor READ focusColor WRITE setFocusColor)
    Q_PROPERTY(bool enableFocusRect READ focusRectEnabled WRITE setEnableFocusRect)
    Q_PROPERTY(bool greyOnDisable READ isGreyOnDisable WRITE setGreyOnDisable)

public:
    explicit CPopup(QWidget* parent = nullptr, const char* name = nullptr);

    QString labels() const { return m_labels.join(';'); }
    int columnsCount() const { return m_columns; }
    QSize labelSize() const { return m_cellSize; }
    int cellMargin() const { return m_margin; }
    int cellSpacing() const { return m_spacing; }
    int tableId() const { return m_tableId; }
    QColor buttonTextColor() const { return m_textColour; }
    bool grouping() const { return m_grouping.on; }
    bool labelSizeToContents() const { return m_cellsFitTexts; }
    QString groupOverride() const { return {}; } // it can only be set
    int groupMatchCnt() const { return m_grouping.matchCount; }
    int alignment() const { return m_alignment; }
    QColor focusColor() const override { return m_focusColour; }
    bool focusRectEnabled() const { return m_focusRect; }
    bool isGreyOnDisable() const { return m_greyOnDisable; }

    int currentSelection() const { return m_selection; }
    int currentRawSelection() const { return m_rawSelection; }
    int calculateValueFromIndex(int index) const;

    // Takes choices away by their raw values.
    void removeMenuRange(int low, int high);
    void mappingsDelete() { m_mapping.reset(); }
    // Asked before the user's choice is taken; not owned.
    void setUserConfirmAction(NS_Utilities::IConfirmUserAction* action) { m_confirm = action; }
    // Presses inside this rectangle ask for the name editor instead of the grid.
    void setLabelContains(const QRect& rect) { m_labelRect = rect; }
    void setRightPopup(bool on) { m_rightButton = on; }
    // Free for the owner.
    void setRefCon(unsigned value) { m_refCon = value; }
    unsigned refCon() const { return m_refCon; }
    // Closes the grid; false when none was open.
    bool cancel();
    // The choices of an open grid mean something else now. It takes none any more.
    void withdraw();

    // -- an interface for others: nothing in this program calls these --
    void setAlwaysEmitSelectionChanged(bool on) { m_alwaysEmits = on; }
    bool isAlwaysEmitSelectionChanged() const { return m_alwaysEmits; }
    CPopupItem* PopupItem() const { return m_grid; }

public Q_SLOTS:
    void setLabels(const QString& labels);
    void setColumnsCount(int columns) { m_columns = columns; }
    void setLabelSize(const QSize& size) { m_cellSize = size; }
    void setCellMargin(int margin) { m_margin = margin; }
    void setCellSpacing(int spacing) { m_spacing = spacing; }
    void setTableId(int table) { m_tableId = table; }
    void setButtonTextColor(const QColor& colour) { paintWith(*this, m_textColour, colour); }
    void setGrouping(bool on) { m_grouping.on = on; }
    void setLabelSizeToContents(bool on);
    void setGroupOverride(const QString& sizes);
    void setgroupMatchCnt(int count) { m_grouping.matchCount = count; }
    void setAlignment(int alignment) { paintWith(*this, m_alignment, alignment); }
    // Either of them lets the keyboard reach the popup.
    void setFocusColor(const QColor& colour) override;
    void setEnableFocusRect(bool on);
    void setGreyOnDisable(bool on) { paintWith(*this, m_greyOnDisable, on); }

    void setSelection(int index);
    void setRawSelection(int raw);
    // As a click in the grid does.
    void setSelectionConfirm(int index);
    // Shows a choice without writing or reporting it.
    void setSelectText(int value) { setSelectText(value, true); }
    void setSelectText(int value, bool mapped);
    void dynamicPopup();
    void forceDynamicListRecreation(int = 0);

Q_SIGNALS:
    void selectionChanged(int index);
    void selectionChanged(int index, CPopup* popup);
    void rawSelectionChanged(int raw);
    void updateTableId(int table);
    void dynamicListCreated(CPopup* popup);
    void closePopup();
    void labelEdit();
    void hideLabel();

protected:
    void handleStateChanged(int) override {}
    void showValue(int value, bool force) override;
    void letGo() override;

    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    friend class CPopupItem;

    void fetchLabels();
    void fitCells();
    void removeChoice(int raw);
    int indexOf(int raw) const;
    QString textNotOffered(int raw) const;
    void report();
    void gridClosed();

    QStringList m_labels;
    std::optional<std::vector<int>> m_mapping; // raw values by index
    int m_tableId = 0;                         // its complement once the labels are fetched
    int m_selection = -1;
    int m_rawSelection = -1;
    int m_offset = 0;

    ChoiceGrid::Grouping m_grouping;
    int m_columns = 12;
    QSize m_cellSize{37, 16};
    int m_margin = 3;
    int m_spacing = 1;
    bool m_cellsFitTexts = false;

    QColor m_textColour{165, 207, 211};
    QColor m_focusColour;
    int m_alignment = Qt::AlignCenter;
    bool m_focusRect = false;
    bool m_greyOnDisable = false;
    bool m_alwaysEmits = false;
    bool m_rightButton = false;
    QRect m_labelRect;
    unsigned m_refCon = 0;
    NS_Utilities::IConfirmUserAction* m_confirm = nullptr;
    QPointer<CPopupItem> m_grid;
};
