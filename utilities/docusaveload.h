#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <atomic>
#include <functional>
#include <set>
#include <utility>

class QDataStream;
class QFile;
class QVariant;
class QWidget;

namespace NS_Utilities {

// The base of everything that the user saves and loads as a file. It keeps the name and the dirty state and
// leads the conversation with the user; a document says what its files contain.
//
// A document may have several file formats, numbered as they were registered. Format 0 is its own: only
// saving or loading that gives the document its name and makes it clean, the others are exports and imports.
//
// Results: 0 done, E_ABORT called off by the user, else a failure. The user has been told of it, unless it is
// the content of a file that was refused. A file that can't be written whole is left as it was.
// S_FALSE: only a part could be loaded, as the user wanted it. It has no file then: saving it must not cost
// the rest, which another program may yet read.
class TDocuSaveLoad {
public:
    virtual ~TDocuSaveLoad() = default;

    // Of messages, when there is no parent window.
    virtual QString DSL_caption() { return QLatin1String(DSL_applicationName()); }
    virtual void DSL_newDocument() = 0;
    virtual Result DSL_save(QWidget* parent, int arg);
    virtual Result DSL_okToLoad(QWidget* parent, int arg, QFile& file);
    virtual Result DSL_load(QWidget* parent, int arg);
    // Loads a file that has been chosen already.
    Result DSL_loadFile(QWidget* parent, const QString& name);
    // What is wrong with the file whose content was refused last, and what to do: goes below the message of
    // whoever had it loaded. Empty when there is nothing to tell, or the user has been told.
    QString DSL_loadAdvice() const { return advice; }
    virtual Result DSL_saveAs(QWidget* parent, int arg);
    virtual void DSL_setDocumentDirty(bool on) { dirty = on; }
    virtual bool DSL_documentDirty() const { return dirty; }
    virtual bool DSL_documentSaved() const { return saved; }
    virtual Result DSL_saveToStream(QDataStream& stream, int format) = 0;
    virtual Result DSL_loadFromStream(QDataStream& stream, int format) = 0;
    // Looks at a file before the present document is cleared for it. kLaterVersion is told as such.
    virtual Result DSL_loadTest(QDataStream& /*stream*/, int /*format*/) { return S_OK; }
    virtual void DSL_clearDocument(int format) = 0;
    // Keeps the path as name, and marks the document saved and clean.
    virtual void DSL_setDocumentName(const QString& path);
    virtual const char* DSL_applicationName() { return "TALVO V2 Editor"; }
    virtual QString DSL_documentKind() { return {}; }

    // The path of its file, or "Untitled" with a number.
    QString DSL_documentName();
    void DSL_setDocumentSaved(bool on) { saved = on; }
    // With the leading dot.
    void DSL_registerExtension(const QString& extension, const QString& description);
    // Offers to save what has changed. 0 when the document may go.
    virtual Result DSL_discardCurrentDocument(QWidget* parent, int arg);

    // Lets contents from elsewhere take the place of the present ones, after the offer to save these. The
    // next save keeps the older file beside the new one. If they aren't whole, they are another document
    // without a file, and saving proposes a name beside that of the present one.
    Result DSL_replaceContents(QWidget* parent, const std::function<Result()>& replace);

    // Something else than this user may have replaced what the file holds. So the next save under its name
    // keeps the file as it is beside the new one. Any thread.
    void DSL_keepOlderFile() { keepsOlder = true; }

    // Somebody else has put other contents in the place of those that the file holds, as often happens in a
    // show. Whoever is asked whether to save these is told, and the older file is kept beside the new one.
    // Any thread.
    void DSL_replacedByOthers() { isOthers = true; }

    // Of a file's heading, "Version;4.00;Name;TALVO Editor": whether it names this kind, or this whole
    // version.
    static bool DSL_checkFileFormat(const QString& kind, const QVariant& info);
    static bool DSL_checkFileFormat(const float& version, const QVariant& info);

    // -- an interface for others: nothing in this program calls these --
    void DSL_replaceExtension(int index, const QString& extension);

protected:
    // Names what a file that is saved now would lack, if anything.
    virtual QString stillToCome() const { return {}; }
    // Whether the next save would take the last copy of anything out of the document's file.
    virtual bool takesLastCopy() { return false; }
    virtual void olderFileKept(const QString& /*name*/) {}
    virtual void savedAs(const QString& /*name*/) {} // that the user has just chosen
    // The files that are kept beside one of that name: the last, if there is any, and the next.
    std::pair<QString, QString> olderBeside(const QString& name) const;
    // The file that was read or written here last. The path is the one behind all links.
    struct LastFile {
        QString name, path;
        QByteArray digest;
    };
    // For a document that goes before its file does.
    virtual LastFile& lastFile() { return ownLastFile; }
    // The document has none from now on.
    void forgetFile(const QString& proposedName = {});

    QString documentName;

private:
    QString DSL_prompt() const;
    qsizetype extensionAt(const QString& name) const;
    QString freeNameBeside(const QString& name) const;
    int DSL_appendExt(QString& name, const QString& selectedFilter) const;
    int formatOf(const QString& name, const QString& selectedFilter) const;
    QString captionFor(const QWidget* parent, const QString& otherwise);
    QWidget* parentOr(QWidget* parent);

    Result chooseFile(QWidget* parent, QString& name, int& format);
    bool mayReplace(QWidget* parent, const QString& name, const QString& question);
    Result keep(QWidget* parent, const QString& name, int format);
    QString whyNotKeptBeside(const QString& name);
    Result write(const QString& name, int format, QString& problem);
    Result load(QWidget* parent, int arg, QString name);
    Result ended(Result result, const QString& name, int format);

    bool dirty = false;
    std::atomic<bool> saved = false; // has a file of format 0
    std::atomic<bool> keepsOlder = false;
    std::set<QString> olderFiles;       // to keep, though the document was saved elsewhere since
    std::atomic<bool> isOthers = false; // since it was read or written
    LastFile ownLastFile;
    QString proposal; // of a name for a file that it doesn't have yet
    QString advice;
    QStringList extensions;
    QStringList descriptions;
    int untitled = 1;
};

} // namespace NS_Utilities
