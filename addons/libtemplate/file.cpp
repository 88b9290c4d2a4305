#include "addons/libtemplate/file.h"

#include "addons/libtemplate/row.h"
#include "memapi/imemapixtnd.h"
#include "utilities/container.h"
#include "utilities/userdialogs.h"
#include "widgets/controls/lists/list.h"

#include <QDataStream>
#include <QFileInfo>
#include <QIODevice>

#include <map>

namespace {

constexpr char writtenBy[] = "TALVO V2 [WIN, 2.5.1.18]";

} // namespace

CLibTemplateFile::CLibTemplateFile(const library::Kind& kind, IMemAPI& memory, std::function<void()> changed)
    : m_kind(kind)
    , m_memory(memory)
    , m_changed(std::move(changed)) {
    DSL_registerExtension(".TVC", "Console File.");
    followMemory();
}

void CLibTemplateFile::setListView(CListWidge* list) {
    m_list = list;
    list->setDoRecall(false);
}

CLibTemplateListItem* CLibTemplateFile::row(int position) const {
    return m_list ? static_cast<CLibTemplateListItem*>(m_list->itemAt(position)) : nullptr;
}

bool CLibTemplateFile::hasData() const {
    for (int i = 0; const auto* each = row(i); ++i)
        if (each->isValid()) return true;
    return false;
}

// ---- Name and state

void CLibTemplateFile::followMemory() {
    const QString name = m_memory.MAPI_xtnd(nullptr)->MAPI_libraryFileName(m_kind.number, nullptr);
    if (name == m_remembered) return;
    documentName = m_remembered = name;
    DSL_setDocumentSaved(!documentName.isEmpty());
}

QString CLibTemplateFile::shownName() const {
    // Without a file it may still have been called something in a question.
    const bool hasFile = documentName.contains('/');
    return (hasFile ? QFileInfo(documentName).fileName() : "NO FILE") + (DSL_documentDirty() ? " *" : "");
}

void CLibTemplateFile::DSL_setDocumentDirty(bool on) {
    m_memory.MAPI_xtnd(nullptr)->MAPI_setLibraryModified(m_kind.number, on);
    m_changed();
}

bool CLibTemplateFile::DSL_documentDirty() const {
    return m_memory.MAPI_xtnd(nullptr)->MAPI_libraryModified(m_kind.number, nullptr);
}

void CLibTemplateFile::remember(const QString& name) {
    m_remembered = name;
    m_memory.MAPI_xtnd(nullptr)->MAPI_setLibraryFileName(m_kind.number, name);
}

void CLibTemplateFile::DSL_setDocumentName(const QString& path) {
    remember(path);
    TDocuSaveLoad::DSL_setDocumentName(path);
}

CLibTemplateFile::LastFile& CLibTemplateFile::lastFile() {
    static std::map<int, LastFile> ofLibraries; // which outlive their windows
    return ofLibraries[m_kind.number];
}

// ---- Commands

void CLibTemplateFile::openDocument() {
    m_leftOut = 0;
    const Result result = DSL_load(m_list, 0);
    m_loading.clear();
    // Undo would bring the entries of the file before under the name of this one, and save them there.
    if (result == S_OK && m_list) m_list->goClearAllUndo(true);
    if (result == S_OK && m_leftOut) {
        forgetName(); // or the next save would take them out of the file
        UserDialogs::current().warn(
            m_list, "TALVO V2",
            QString("Entries with numbers that this library doesn't have: %1. They stay "
                    "in the file; what is shown here will be saved as another one.")
                .arg(m_leftOut));
    }
    if (const QString advice = DSL_loadAdvice(); !advice.isEmpty())
        UserDialogs::current().fail(
            m_list, "Error",
            (result == kLaterVersion ? "Version error." : "Different Kinds of Data!") + advice);
}

bool CLibTemplateFile::mayBeSaved() const {
    if (hasData()) return true;
    UserDialogs::current().fail(m_list, "Message", "There is currently no data to save");
    return false;
}

void CLibTemplateFile::saveDocument() {
    if (mayBeSaved()) DSL_save(m_list, 0);
}

void CLibTemplateFile::saveDocumentAs() {
    if (mayBeSaved()) DSL_saveAs(m_list, 0);
}

void CLibTemplateFile::closeDocument() {
    const bool asks = hasData() && m_memory.MAPI_ignoreIntermediateChanges() != S_OK;
    if (asks && DSL_discardCurrentDocument(m_list, 0) != S_OK) return;
    DSL_clearDocument(0);
    forgetName();
}

void CLibTemplateFile::forgetName() {
    remember({});
    documentName.clear();
    DSL_setDocumentSaved(false);
    m_changed();
}

// Entries that were there can be brought back by the list's UNDO.
void CLibTemplateFile::DSL_clearDocument(int) {
    if (m_list) m_list->goClearAllUndo(true);
    for (int i = 0; auto* each = row(i); ++i)
        if (each->isValid()) each->write("lib_clear", 1);
    remember({});
    DSL_setDocumentDirty(false);
}

// ---- Contents

// Every row has its record; those of empty entries have no data.
Result CLibTemplateFile::DSL_saveToStream(QDataStream& stream, int) {
    CMwtDataEncoder encoder;
    if (!m_list || !m_kind.fileCode || !encoder.Start(QByteArray(writtenBy), m_kind.fileCode)) return E_FAIL;
    for (int i = 0; const auto* each = row(i); ++i) {
        QByteArray record;
        if (each->isValid() && (!each->getBuffer(record) || record.isEmpty())) return E_FAIL;
        if (!encoder.SetData(m_kind.fileCode, short(each->getLibIndex()), record)) return E_FAIL;
    }
    const QByteArray file = encoder.End();
    return stream.writeRawData(file.constData(), int(file.size())) == file.size() ? S_OK : E_FAIL;
}

Result CLibTemplateFile::DSL_loadTest(QDataStream& stream, int) {
    m_loading.clear();
    const qint64 size = stream.device()->size();
    if (size == 0) return S_OK;
    const QByteArray file = stream.device()->readAll();
    CMwtDataDecoder decoder;
    bool tooNew = false;
    if (file.size() != size || !decoder.Start(file, &tooNew)) return tooNew ? kLaterVersion : kOtherKind;

    IMemAPIxtnd& memory = *m_memory.MAPI_xtnd(nullptr);
    unsigned recordSize = 0;
    if (!m_kind.hasEntries() || failed(memory.MAPI_libraryRecordSize(m_kind.number, &recordSize)))
        return E_FAIL;
    std::vector<Entry> found;
    while (const auto record = decoder.GetData()) {
        if (record->kind != m_kind.fileCode) return kOtherKind;
        if (record->data.isEmpty()) continue;
        QByteArray converted(recordSize, '\0');
        if (failed(memory.MAPI_convertLibraryRecord(m_kind.number, record->data.constData(),
                                                    unsigned(record->data.size()), converted.data(),
                                                    recordSize)))
            return E_FAIL;
        found.push_back({record->tag, converted});
    }
    if (decoder.damaged()) return E_FAIL;
    m_loading = std::move(found);
    return S_OK;
}

Result CLibTemplateFile::DSL_loadFromStream(QDataStream&, int) {
    const auto* const first = row(0);
    if (!first) return E_FAIL;
    for (const Entry& entry : std::exchange(m_loading, {})) {
        auto* const at = row(entry.number - first->getLibIndex());
        if (!at) {
            ++m_leftOut;
            continue;
        }
        at->write("lib_buffer", entry.record);
        if (!at->isValid()) return E_FAIL;
    }
    return S_OK;
}
