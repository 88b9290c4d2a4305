#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"

#include <QLabel>
#include <QMenu>

// A label with one entry of a list, and a menu of all entries. The entries stand for the parameter's values
// from its minimum on; numbers can be shown in ascending order without changing what they stand for.
// Positions count the menu's entries.
class CPullDownMenu : public QLabel, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(QPixmap combinedImage READ combinedImage WRITE setCombinedImage)
    Q_PROPERTY(QString menuItemList READ menuItemList WRITE setMenuItemList)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)
    Q_PROPERTY(bool enableFocusRect READ enableFocusRect WRITE setEnableFocusRect)
    Q_PROPERTY(bool sorted READ sorted WRITE setSorted)
    Q_PROPERTY(bool wantCheck READ wantCheck WRITE setWantCheck)

public:
    explicit CPullDownMenu(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& combinedImage() const { return m_strip.picture(); }
    QString menuItemList() const { return m_items.join(';'); }
    int nSubImages() const { return m_strip.rows(); }
    bool enableFocusRect() const { return m_focusRect; }
    bool sorted() const { return m_sorted; }
    bool wantCheck() const { return m_checks; }

    // -- an interface for others: nothing in this program calls these --
    int selectedItem() const { return m_selected; }

public Q_SLOTS:
    void setCombinedImage(const QPixmap& picture) {
        resizeWith(*this, m_strip, m_strip.withPicture(picture));
    }
    void setnSubImages(int rows) { resizeWith(*this, m_strip, m_strip.withRows(std::max(rows, 1))); }
    void setMenuItemList(const QString& items);
    void setEnableFocusRect(bool on);
    // Takes effect with the next list.
    void setSorted(bool on) { m_sorted = on; }
    void setWantCheck(bool on);
    void setCurrentImage(int position);
    void toggleImage() { setCurrentImage(m_current + 1 < m_strip.rows() ? m_current + 1 : 0); }
    void indexChanged(int position);
    void incMenu() { stepTo(m_current + 1); }
    void decMenu() { stepTo(m_current - 1); }

Q_SIGNALS:
    void valueChanged(int position);

protected:
    void showValue(int value, bool force) override;
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    bool listed(int position) const { return position >= 0 && position < int(m_order.size()); }
    int positions() const { return m_strip.isNull() ? int(m_order.size()) : m_strip.rows(); }
    void changedTheMenu(int position);
    void stepTo(int position);
    void updateCheck(int position);
    void popUp();

    QStringList m_items;
    std::vector<int> m_order; // the item at each position
    QMenu m_menu;
    PictureStrip m_strip;
    int m_current = 0;
    int m_selected = -1;
    int m_offset = 0;
    bool m_focusRect = false;
    bool m_sorted = false;
    bool m_checks = true;
};
