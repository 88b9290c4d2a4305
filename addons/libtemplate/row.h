#pragma once

#include "addons/libtemplate/kinds.h"
#include "memapi/imemapi.h"
#include "memapi/marks.h"
#include "platform/online.h"
#include "widgets/controls/lists/listitem.h"

#include <QVariant>

class CLibTemplateFile;

namespace library {

// The entry that the console works with.
struct Current {
    int entry = -1;
    bool edited = false; // since it was recalled or stored
};

// What all rows of one side of a window have in common.
struct Side {
    const Kind& kind;
    IMemAPI& memory;
    CLibTemplateFile* file = nullptr; // null: the console's entries
    Current current = {};
};

} // namespace library

// An entry of a library, in the console or in the file beside it. It holds no data: everything is read from
// and written to the memory's object for the entry, whatever number that has by now.
class CLibTemplateListItem : public CListWidgeItem {
public:
    CLibTemplateListItem(int number, CListWidge* list, const library::Side& side);

    // By the names of the entry object's properties. Without such an object there is nothing to read.
    QVariant value(const char* property) const;
    bool is(const char* property) const { return value(property).toBool(); }
    QString write(const char* property, const QVariant& value); // returns the text of an error
    void edit(const char* property, const QVariant& value);     // by the user, who is told when it isn't done
    const library::Side& side() const { return m_side; }

    int compare(const CListWidgeItem& other) const override { return getLibIndex() - other.getLibIndex(); }
    int getLibIndex() const override { return m_side.file ? getNumber() : m_entry.place().value_or(-1); }
    void setLibIndex(int number) override;
    Held contents() const override;
    QString kindName() const override { return m_side.kind.title() + (m_side.file ? " (file)" : ""); }
    IMemAPI* getMemAPI() const override { return &m_side.memory; }
    bool isValid() const override { return is("lib_valid"); }
    bool isReadOnly() const override { return is("lib_read_only"); }
    bool isProtected() const override { return is("lib_protect"); }
    bool isUnsure() const override { return is("lib_unsure"); }
    bool isMissing() const override { return is("lib_missing"); }
    QString titleThere() const override { return value("lib_title_there").toString(); }
    bool isNewThere() const override { return is("lib_new_there"); }
    bool isOnlyThere() const override { return is("lib_only_there"); }
    // The console recalls its scenes by their numbers. The mix shows then, whether the scene has come or not.
    bool isRecallable() const override {
        const bool isLinked = (m_side.memory.MAPI_online() & Online::Connected) == Online::Connected;
        return isValid() || (m_side.kind.number == kSceneLibrary && isLinked && isOnlyThere());
    }
    bool holdsFaders() const override {
        const LibraryNumber kind = m_side.kind.number;
        return kind == kSceneLibrary || kind == kInputChannelLibrary || kind == kOutputChannelLibrary;
    }
    int undoneEntries() const override { return value("lib_undo_entries").toInt(); }
    QString undoText() const override { return value("lib_undo_text").toString(); }

    bool columnHasText(int column, int) const override;
    QString columnText(int column, bool) const override;
    QPixmap columnPixmap(int column, int selected) const override;
    bool takesText(int column) const override;
    void setColumnText(int column, const QString& text) override;
    void setColumnValue(int, int, int) override {}

    bool getBuffer(QByteArray& record) const override;
    QString setBuffer(const QByteArray& record) override { return change("lib_buffer", record); }
    QString store() override { return command("lib_store"); }
    QString recall() override { return command("lib_recall_lib"); }
    QString clear() override { return change("lib_clear", 1); }
    QString toggleProtect() override { return change("lib_protect", !isProtected()); }
    void undo() override;
    void clearUndo() override;
    bool clicked(CListWidge& list, int column, const QPoint& point) override {
        return clicked(list, column, point, false);
    }
    bool doubleClicked(CListWidge& list, int column, const QPoint& point) override {
        return clicked(list, column, point, true);
    }

    void paintCell(const CListWidge& list, QPainter& painter, int column, const QRect& cell,
                   bool selected) override;

private:
    QObject* object() const;
    // Change and command return the text of an error.
    QString change(const char* property, const QVariant& value);
    QString command(const char* property);
    void markChanged(); // the file, if this is its row
    bool clicked(CListWidge& list, int column, const QPoint& point, bool twice);

    const library::Side& m_side;
    Held m_entry; // in the console
};
