#include "utilities/docusaveload.h"

#include "platform/openfile.h"
#include "platform/persistentstream.h"
#include "platform/savefile.h"
#include "platform/variantstream.h"
#include "utilities/container.h"
#include "utilities/input.h"
#include "utilities/userdialogs.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QFileInfo>
#include <QVariant>
#include <QWidget>

#include <algorithm>

namespace NS_Utilities {

namespace {
UserDialogs& user() { return UserDialogs::current(); }

// Console files and libraries have the same extension, and any name can be typed.
QString contentOf(const QString& name) {
    QFile file(name);
    if (!whyNotOpened(file).isEmpty()) return {};
    const QByteArray bytes = file.readAll();
    PersistentStream stream(bytes);
    CMwtDataDecoder decoder;
    const QString content =
        TDocuSaveLoad::DSL_checkFileFormat(QStringLiteral("TALVO Editor"), variantstream::read(stream))
            ? QStringLiteral("Session")
        : decoder.Start(bytes) ? contentOfKind(decoder.kind())
                               : QString();
    return content.isEmpty() ? content : QStringLiteral("\n\nIt holds: %1").arg(content);
}

QString notSaved(const QString& name, const QString& reason) {
    const QString text = QStringLiteral("Document \"%1\" not saved.").arg(name);
    return reason.isEmpty() ? text : text + "\n\n" + reason;
}

// Empty for a file that can't be read.
QByteArray digestOf(const QString& name) {
    QFile file(name);
    QCryptographicHash digest(QCryptographicHash::Sha1);
    return whyNotOpened(file).isEmpty() && digest.addData(&file) ? digest.result() : QByteArray();
}

// The same by whatever name; empty while the file is away.
QString pathOf(const QString& name) { return QFileInfo(name).canonicalFilePath(); }

QString adviceAbout(const QString& name, Result result) {
    if (succeeded(result) || aborted(result)) return {};
    if (result == kLaterVersion)
        return "\n\nA later version of this program has saved the file. Open it there.";
    const QString content = contentOf(name);
    return (result == kOtherKind && !content.isEmpty()
                ? "\n\nThe file belongs elsewhere. Choose another one."
                : "\n\nThe file is damaged, or it belongs elsewhere. Choose another one, or an older copy.") +
           content;
}
} // namespace

// ---- Names and formats

QString TDocuSaveLoad::DSL_documentName() {
    if (documentName.isEmpty()) documentName = QStringLiteral("Untitled %1").arg(untitled++);
    return documentName;
}

void TDocuSaveLoad::DSL_setDocumentName(const QString& path) {
    documentName = path;
    DSL_setDocumentSaved(true);
    DSL_setDocumentDirty(false);
}

void TDocuSaveLoad::forgetFile(const QString& proposedName) {
    proposal = proposedName;
    documentName.clear();
    lastFile() = {};
    saved = keepsOlder = isOthers = false;
}

// Where the extension begins; the length of the name when it has none. People write all sorts of things
// behind a dot, as in "Tour 25.12" or "Gala St.Anna", so others than these belong to the name.
qsizetype TDocuSaveLoad::extensionAt(const QString& name) const {
    for (const QString& each : extensions + QStringList{".txt", ".bak", "."})
        if (name.endsWith(each, Qt::CaseInsensitive)) return name.size() - each.size();
    return name.size();
}

// "show 2.KTD" beside "show.KTD", or the next that no file has.
QString TDocuSaveLoad::freeNameBeside(const QString& name) const {
    for (int number = 2;; ++number) {
        const QString other = QString(name).insert(extensionAt(name), ' ' + QString::number(number));
        if (!QFileInfo::exists(other)) return other;
    }
}

// "show (before the break).KTD", "show (before the break) 2.KTD" and so on: the last one and the next.
std::pair<QString, QString> TDocuSaveLoad::olderBeside(const QString& name) const {
    const auto older = [&](int number) {
        const QString which = number > 1 ? ' ' + QString::number(number) : QString();
        return QString(name).insert(extensionAt(name), " (before the break)" + which);
    };
    int next = 1;
    while (QFileInfo::exists(older(next))) ++next;
    return {older(next - 1), older(next)};
}

void TDocuSaveLoad::DSL_registerExtension(const QString& extension, const QString& description) {
    extensions << extension;
    descriptions << description;
}

void TDocuSaveLoad::DSL_replaceExtension(int index, const QString& extension) {
    if (index >= 0 && index < extensions.size()) extensions[index] = extension;
}

QString TDocuSaveLoad::DSL_prompt() const {
    QStringList entries;
    for (int i = 0; i < extensions.size(); ++i) entries << descriptions[i] + "( *" + extensions[i] + ")";
    return entries.join(";;");
}

int TDocuSaveLoad::DSL_appendExt(QString& name, const QString& selectedFilter) const {
    if (extensions.isEmpty()) return 0;
    const auto chosen = std::ranges::find_if(extensions, [&](const QString& extension) {
        return selectedFilter.contains(extension, Qt::CaseInsensitive);
    });
    const int format = chosen == extensions.end() ? 0 : int(chosen - extensions.begin());
    // "show.ktd" is the name that the user gave, and "show.KTD.bak" a copy of "show.KTD".
    const auto isFit = [&] { return name.endsWith(extensions[format], Qt::CaseInsensitive); };
    while (!isFit() && extensionAt(name) < name.size()) name.truncate(extensionAt(name));
    if (!isFit()) name += extensions[format];
    return format;
}

int TDocuSaveLoad::formatOf(const QString& name, const QString& selectedFilter) const {
    const QString own = name.mid(extensionAt(name));
    for (int i = 0; i < extensions.size(); ++i)
        if (own.compare(extensions[i], Qt::CaseInsensitive) == 0) return i;
    QString fitted = name;
    return DSL_appendExt(fitted, selectedFilter);
}

bool TDocuSaveLoad::DSL_checkFileFormat(const QString& kind, const QVariant& info) {
    const QStringList fields = info.toString().split(';');
    return fields.size() >= 4 && fields[3] == kind;
}

bool TDocuSaveLoad::DSL_checkFileFormat(const float& version, const QVariant& info) {
    const QStringList fields = info.toString().split(';');
    return fields.size() >= 4 && int(fields[1].toFloat()) == int(version);
}

QString TDocuSaveLoad::captionFor(const QWidget* parent, const QString& otherwise) {
    const QString caption = parent ? parent->window()->windowTitle() : otherwise;
    const QString kind = DSL_documentKind();
    if (caption.isEmpty()) return kind;
    return kind.isEmpty() ? caption : caption + QStringLiteral(" - %1").arg(kind);
}

QWidget* TDocuSaveLoad::parentOr(QWidget* parent) { return parent ? parent : dynamic_cast<QWidget*>(this); }

// ---- Saving

Result TDocuSaveLoad::DSL_discardCurrentDocument(QWidget* parent, int) {
    if (!cancelPopupWidgets()) return E_ABORT;
    finishTyping();
    parent = parentOr(parent);
    if (!DSL_documentDirty()) return S_OK;
    QString question = "Save changes to " + DSL_documentName() + "?";
    if (const QString missing = stillToCome(); !missing.isEmpty()) question += "\n\n" + missing + '.';
    if (isOthers && QFileInfo::exists(documentName)) // also if it couldn't be saved elsewhere
        question +=
            "\n\nThe console's user has recalled a scene since, so this may not be your mix. The old file is "
            "kept beside the new one.";
    switch (user().ask(parent, captionFor(parent, "Save Changes..."), question)) {
    case UserDialogs::Yes:
        if (isOthers) keepsOlder = true;
        return DSL_save(parent, 0);
    case UserDialogs::No:
        saved = false;
        DSL_setDocumentDirty(false);
        return S_OK;
    case UserDialogs::Cancel:
        break;
    }
    return E_ABORT;
}

Result TDocuSaveLoad::DSL_save(QWidget* parent, int arg) {
    finishTyping();
    parent = parentOr(parent);
    const QString name = DSL_documentName();
    QString own = name;
    const int format = DSL_appendExt(own, {});
    // Beside "show.bak" there may be a "show.KTD" that nobody has opened.
    if (!DSL_documentSaved() || own != name) return DSL_saveAs(parent, arg);
    const LastFile& last = lastFile();
    if (name == last.name && QFileInfo::exists(name) && digestOf(name) != last.digest) {
        const QString question =
            "%1 has been changed by somebody else since it was opened or saved here. Do you "
            "want to overwrite it?";
        if (!mayReplace(parent, name, question)) return E_ABORT;
    }
    return keep(parent, name, format);
}

Result TDocuSaveLoad::DSL_saveAs(QWidget* parent, int) {
    finishTyping();
    parent = parentOr(parent);
    QString name = DSL_documentName();
    int format = 0;
    if (const Result chosen = chooseFile(parent, name, format); chosen != S_OK) return chosen;
    const bool before = saved;
    const Result result = keep(parent, name, format);
    // When the user gave up, the document still has the file that it had.
    if (aborted(result)) saved = before;
    if (result == S_OK) savedAs(name);
    return result;
}

// Another thread may change the document while the disk is at work. Such a change isn't in the file.
Result TDocuSaveLoad::keep(QWidget* parent, const QString& name, int format) {
    const bool wasDirty = DSL_documentDirty();
    if (format == 0) saved = true;
    DSL_setDocumentDirty(false);
    const bool wasOthers = format == 0 && isOthers.exchange(false);
    QString problem;
    const QString notKept = format == 0 ? whyNotKeptBeside(name) : QString();
    if (!notKept.isEmpty()) problem = notSaved(name, notKept);
    const Result result = notKept.isEmpty() ? write(name, format, problem) : E_FAIL;
    const bool changed = DSL_documentDirty() || (format != 0 && wasDirty);
    ended(result, name, format);
    if (wasOthers && result != S_OK) isOthers = true;
    if (changed) DSL_setDocumentDirty(true);
    if (!problem.isEmpty()) user().fail(parent, captionFor(parent, DSL_caption()), problem);
    return result;
}

// Whether the document is now what the file of that name holds.
Result TDocuSaveLoad::ended(Result result, const QString& name, int format) {
    if (result != S_OK) {
        saved = false;
        DSL_setDocumentDirty(true);
    } else if (format == 0) {
        DSL_setDocumentName(name);
        lastFile() = {name, pathOf(name), digestOf(name)};
        olderFiles.erase(lastFile().path);
        proposal.clear();
    }
    return result;
}

Result TDocuSaveLoad::chooseFile(QWidget* parent, QString& name, int& format) {
    QString filter;
    const QString chosen = user().fileToSave(parent, "Choose a filename to save under",
                                             proposal.isEmpty() ? name : proposal, DSL_prompt(), &filter);
    if (chosen.isEmpty()) return E_ABORT;
    name = chosen;
    format = DSL_appendExt(name, filter);
    const bool free = !QFileInfo::exists(name);
    return free || mayReplace(parent, name, "A file called %1 already exists. Do you want to overwrite it?")
               ? S_OK
               : E_ABORT;
}

bool TDocuSaveLoad::mayReplace(QWidget* parent, const QString& name, const QString& question) {
    return user().confirm(parent, captionFor(parent, "Overwrite File?"),
                          question.arg(name) + contentOf(name));
}

// Empty when there was nothing to keep, or it is on the disk.
QString TDocuSaveLoad::whyNotKeptBeside(const QString& name) {
    if (takesLastCopy()) keepsOlder = true;
    if (keepsOlder.exchange(false)) olderFiles.insert(lastFile().path);
    if (!QFileInfo::exists(name) || !olderFiles.contains(pathOf(name))) return {};
    QFile file(name);
    const auto [last, next] = olderBeside(name);
    QSaveFile older(digestOf(last) == digestOf(name) ? last : next);
    QString reason = whyNotOpened(file);
    if (reason.isEmpty()) {
        const QByteArray content = file.readAll();
        reason = file.error() == QFile::NoError
                     ? whyNotSaved(older, content, QFileInfo(name).lastModified())
                     : QCoreApplication::translate("QFile", file.errorString().toUtf8());
    }
    if (reason.isEmpty()) {
        olderFileKept(older.fileName());
        return {};
    }
    proposal = freeNameBeside(name);
    return QStringLiteral("The file as it was can't be kept beside it: %1").arg(reason);
}

// The new file takes the old one's place only when all of it is on the disk.
Result TDocuSaveLoad::write(const QString& name, int format, QString& problem) {
    QSaveFile file(name);
    if (!file.open(QIODevice::WriteOnly)) {
        problem = QStringLiteral("Could not open '%1' for writing: %2")
                      .arg(name, QCoreApplication::translate("QFile", file.errorString().toUtf8()));
        return E_FAIL;
    }
    QByteArray content;
    PersistentStream stream(&content, QIODevice::WriteOnly);
    const Result result = DSL_saveToStream(stream, format);
    if (aborted(result)) return result;
    const QString reason = result == S_OK ? whyNotSaved(file, content) : QString();
    if (result == S_OK && reason.isEmpty()) return S_OK;
    problem = notSaved(name, reason);
    return result == S_OK ? E_FAIL : result;
}

// ---- Other contents

Result TDocuSaveLoad::DSL_replaceContents(QWidget* parent, const std::function<Result()>& replace) {
    const bool wasDirty = DSL_documentDirty();
    const bool wasSaved = saved;
    if (const Result kept = TDocuSaveLoad::DSL_discardCurrentDocument(parent, 0); kept != S_OK) return kept;
    const Result result = replace();
    if (DSL_documentDirty()) {
        saved = saved || wasSaved;
        keepsOlder = true;
        if (saved && result != S_OK) forgetFile(freeNameBeside(documentName));
    } else if (wasDirty && !saved) {
        // The user has given the changes up, but they are still there.
        saved = wasSaved;
        DSL_setDocumentDirty(true);
    }
    return result;
}

// ---- Loading

Result TDocuSaveLoad::DSL_okToLoad(QWidget* parent, int, QFile& file) {
    const QString reason = whyNotOpened(file);
    if (reason.isEmpty()) return S_OK;
    user().fail(parent, captionFor(parent, DSL_caption()),
                QStringLiteral("Could not open '%1' for reading: %2").arg(file.fileName(), reason));
    return E_FAIL;
}

Result TDocuSaveLoad::DSL_load(QWidget* parent, int arg) { return load(parent, arg, {}); }
Result TDocuSaveLoad::DSL_loadFile(QWidget* parent, const QString& name) { return load(parent, 0, name); }

Result TDocuSaveLoad::load(QWidget* parent, int arg, QString name) {
    parent = parentOr(parent);
    advice.clear();
    const bool wasDirty = DSL_documentDirty();
    const bool wasSaved = saved;
    if (const Result kept = DSL_discardCurrentDocument(parent, arg); kept != S_OK) return kept;

    // The user may have given the changes up, but as long as nothing was loaded they are still there.
    const auto keepDocument = [&](Result result) {
        if (wasDirty && !saved) {
            saved = wasSaved;
            DSL_setDocumentDirty(true);
        }
        return result;
    };

    QString filter;
    if (name.isEmpty()) name = user().fileToOpen(parent, "Choose a document to load", DSL_prompt(), &filter);
    if (name.isEmpty()) return keepDocument(E_ABORT);
    const int format = formatOf(name, filter);
    QFile file(name);
    if (const Result open = DSL_okToLoad(parent, arg, file); open < 0) return keepDocument(open);
    {
        PersistentStream stream(&file);
        if (const Result test = DSL_loadTest(stream, format); test != S_OK) {
            advice = adviceAbout(name, test);
            return keepDocument(test);
        }
    }
    file.seek(0);

    DSL_clearDocument(format);
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    PersistentStream stream(&file);
    Result result = DSL_loadFromStream(stream, format);
    if (result == S_OK && stream.status() != QDataStream::Ok) result = E_FAIL;
    advice = adviceAbout(name, result);
    return ended(result, name, format);
}

} // namespace NS_Utilities
