#pragma once

#include "tests/controls/controlmemory.h"
#include "tests/preferences.h"
#include "widgets/controls/lists/list.h"

#include <QProgressDialog>

struct ListMemory : ControlMemory {
    IPrefsQuery* MAPI_prefs() const override { return &preferences; }
    mutable FakePreferences preferences;
};

// An entry of a library; an empty record is an empty entry.
struct LibraryRow : CListWidgeItem {
    LibraryRow(int number, CListWidge* list, ListMemory& memory, QByteArray record)
        : CListWidgeItem(number, list)
        , memory(memory)
        , record(std::move(record)) {}

    // Orders rows by number, so the list can sort them however they are inserted.
    int compare(const CListWidgeItem& other) const override { return getLibIndex() - other.getLibIndex(); }
    int getLibIndex() const override { return getNumber(); }
    void setLibIndex(int) override {}
    QString kindName() const override { return "Scene"; }
    IMemAPI* getMemAPI() const override { return &memory; }
    bool isValid() const override { return !record.isEmpty(); }
    bool isReadOnly() const override { return readOnly; }
    bool isProtected() const override { return guarded; }
    QString undoText() const override { return undoable ? "Takes back: RECALL of %1" : ""; }
    bool columnHasText(int, int) const override { return true; }
    QString columnText(int column, bool) const override {
        ++reads;
        return column == 0 ? QString::number(getNumber()) : title;
    }
    QPixmap columnPixmap(int, int) const override { return {}; }
    bool takesText(int column) const override { return column == TitleColumn; }
    void setColumnText(int, const QString& text) override { title = text; }
    void setColumnValue(int, int, int) override {}
    // The comma operator fills out even when readable is false, so the result alone tells of a
    // failure.
    bool getBuffer(QByteArray& out) const override { return out = record, readable; }
    // Neither guarded nor readOnly is checked here: a write that the list lets through by mistake
    // shows in record and writes.
    QString setBuffer(const QByteArray& data) override { return ++writes, record = data, QString(); }
    QString store() override {
        // Looked up while the row is being stored; progress stays empty if the list shows no
        // dialog then.
        const auto* dialog = listView()->findChild<QProgressDialog*>();
        progress = dialog ? dialog->labelText() : QString();
        return ++stores, error;
    }
    QString recall() override { return ++recalls, error; }
    QString clear() override { return ++writes, record.clear(), QString(); }
    QString toggleProtect() override { return guarded = !guarded, QString(); }
    void undo() override {}
    void clearUndo() override { undoable = false; }
    bool doubleClicked(CListWidge& in, int column, const QPoint&) override {
        in.doEditBox(this, column, title, {0, 30, 100, 20}, 8);
        return true;
    }

    ListMemory& memory;
    QByteArray record;
    QString title = "Title", error;
    QString progress; // what was shown while it was stored
    bool readOnly = false, guarded = false, undoable = false, readable = true;
    int stores = 0, recalls = 0, writes = 0;
    // Mutable because columnText() is const and still has to count.
    mutable int reads = 0;
};
