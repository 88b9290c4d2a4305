#pragma once

#include "memapi/marks.h"

#include <QPixmap>
#include <QString>

#include <optional>
#include <vector>

class CListWidge;
class IMemAPI;
class QPainter;
struct ListLook;

// A row of a library list: one entry of a library, in the console or in a file.
//
// What the list shows of an entry, or does with it, goes through this interface, with real columns (see
// ListColumns). What a row shows is read once and kept until the row is repainted with
// CListWidge::repaintItem() or triggerUpdate(). Operations read anew.
class CListWidgeItem {
public:
    static constexpr int TextLeftMargin = 5;
    static constexpr int TitleColumn = 1;
    // Numbers of the filler rows of a list that keeps its selection in the middle.
    static constexpr int LeadingFiller = -1, TrailingFiller = 10000;

    // Where a drag would go.
    enum enum_DragInsertReplace { NoMark = 0, Replace = 1, InsertAbove = 3, InsertBelow = 4 };

    CListWidgeItem(int number, CListWidge* list);
    CListWidgeItem(const CListWidgeItem&) = delete;
    CListWidgeItem& operator=(const CListWidgeItem&) = delete;
    virtual ~CListWidgeItem();

    // Orders the rows of a list: below 0 when this one stands above the other.
    virtual int compare(const CListWidgeItem& other) const = 0;

    // The entry
    virtual int getLibIndex() const = 0; // now; -1 when it is gone
    virtual void setLibIndex(int number) = 0;
    virtual Held contents() const { return {}; } // that nobody else can replace, unless this tells
    virtual QString kindName() const = 0;        // of its library, for questions
    virtual IMemAPI* getMemAPI() const = 0;
    virtual bool isValid() const = 0; // holds data
    virtual bool isReadOnly() const = 0;
    virtual bool isProtected() const = 0;
    virtual QString undoText() const = 0; // what its undo does, with %1 for the entry; empty without one
    bool hasUndo() const { return !undoText().isEmpty(); }
    virtual int undoneEntries() const { return 0; }    // that its undo replaces, from this one on
    virtual bool isUnsure() const { return false; }    // the console may hold another one under its number
    virtual bool isMissing() const { return false; }   // or is known to hold none
    virtual QString titleThere() const { return {}; }  // or another one of this title, else null
    virtual bool isNewThere() const { return false; }  // or may have got one since that was seen
    virtual bool isOnlyThere() const { return false; } // or is known to hold one, while there is none here
    virtual bool isRecallable() const { return isValid(); }
    virtual bool holdsFaders() const { return false; } // once something is stored there

    // The row's cells
    virtual bool columnHasText(int realColumn, int selected) const = 0;
    virtual QString columnText(int realColumn, bool forEditing) const = 0;
    virtual QPixmap columnPixmap(int realColumn, int selected) const = 0; // of a cell without text
    virtual bool takesText(int /*realColumn*/) const { return false; }    // a double click there edits it
    virtual void setColumnText(int realColumn, const QString& text) = 0;
    virtual void setColumnValue(int realColumn, int value, int extra) = 0;

    // The entry's whole record; false when it can't be read.
    virtual bool getBuffer(QByteArray& record) const = 0;

    // Commands. They return the text of an error, empty when all went well.
    virtual QString setBuffer(const QByteArray& record) = 0;
    virtual QString store() = 0;
    virtual QString recall() = 0;
    virtual QString clear() = 0;
    virtual QString toggleProtect() = 0;
    virtual void undo() = 0;
    virtual void clearUndo() = 0;

    // In a list that shows the row: the column is that list's own, the point a place on the screen. True has
    // the row repainted.
    virtual bool clicked(CListWidge&, int /*column*/, const QPoint&) { return false; }
    virtual bool doubleClicked(CListWidge&, int /*column*/, const QPoint&) { return false; }

    int getNumber() const { return m_number; }
    quint32 serial() const { return m_serial; }     // no other row's, as long as the program runs
    CListWidge* listView() const { return m_list; } // that acts for it
    bool getDummyItem() const { return m_dummy; }
    void setDragEnabled(bool on) { m_dragEnabled = on; }
    bool dragEnabled() const { return m_dragEnabled; }

    // In the column's cell, without the list's ground.
    virtual void paintCell(const CListWidge& list, QPainter& painter, int column, const QRect& cell,
                           bool selected);

    // -- an interface for others: nothing in this program calls these --
    // Filler rows show nothing and can't be selected.
    void setDummyItem(bool on) { m_dummy = on; }

private:
    friend class CListWidge;
    friend class ListModel;

    struct Content {
        bool hasText = false;
        QString text;
        QPixmap picture;
    };
    const Content& content(int realColumn, bool selected);
    bool showsData();
    void forgetContents();
    void paintDragMark(const ListLook& look, QPainter& painter, int column, const QRect& cell) const;

    CListWidge* const m_list;
    const int m_number;
    const quint32 m_serial;
    bool m_dummy = false;
    bool m_dragEnabled = true;
    enum_DragInsertReplace m_dragLocation = NoMark;
    std::optional<bool> m_showsData;
    std::vector<std::optional<Content>> m_contents; // two for each column: unselected and selected
};
