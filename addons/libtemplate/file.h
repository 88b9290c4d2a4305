#pragma once

#include "addons/libtemplate/kinds.h"
#include "utilities/docusaveload.h"

#include <QPointer>

#include <functional>

class CListWidge;
class CLibTemplateListItem;
class IMemAPI;

// The file that is shown beside a library of the console. Its entries, its name and whether it is saved are
// kept by the memory, so that they outlive the window.
//
// A file is read and converted as a whole before the present entries go.
class CLibTemplateFile : public NS_Utilities::TDocuSaveLoad {
public:
    // `changed` is called when the file's name or its state have changed.
    CLibTemplateFile(const library::Kind& kind, IMemAPI& memory, std::function<void()> changed);

    // The file's entries are the rows of this list.
    void setListView(CListWidge* list);

    // The user's commands
    void openDocument();
    void saveDocument();
    void saveDocumentAs();
    // Unless the user wants it to stay, or it couldn't be saved.
    void closeDocument();

    bool hasData() const;
    QString shownName() const;
    // The memory may hold another file by now, from another session.
    void followMemory();

    QString DSL_caption() override { return "Scene Memory"; }
    void DSL_newDocument() override {}
    void DSL_setDocumentDirty(bool on) override;
    bool DSL_documentDirty() const override;
    Result DSL_saveToStream(QDataStream& stream, int format) override;
    Result DSL_loadTest(QDataStream& stream, int format) override;
    Result DSL_loadFromStream(QDataStream& stream, int format) override;
    void DSL_clearDocument(int format) override;
    void DSL_setDocumentName(const QString& path) override;
    QString DSL_documentKind() override { return m_kind.fileTitle(); }

protected:
    LastFile& lastFile() override;

private:
    struct Entry {
        int number;
        QByteArray record;
    };

    CLibTemplateListItem* row(int position) const;
    bool mayBeSaved() const;
    void remember(const QString& name);
    void forgetName();

    const library::Kind& m_kind;
    IMemAPI& m_memory;
    const std::function<void()> m_changed;
    QPointer<CListWidge> m_list;
    QString m_remembered;         // by the memory, as its file's name
    std::vector<Entry> m_loading; // found sound, not yet shown
    int m_leftOut = 0;            // entries of the file that the list has no rows for
};
