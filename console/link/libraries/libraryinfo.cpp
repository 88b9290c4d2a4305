#include "console/link/libraries/libraryinfo.h"

#include <QtEndian>

#include <algorithm>

QByteArray CCorvanLibInfoBase::lib_buffer() const {
    const ApiLocker lock(api.mutex());
    return content().record;
}

QString CCorvanLibInfoBase::lib_recallstoreerr() const {
    const ApiLocker lock(api.mutex());
    return accessor->errorText();
}

void CCorvanLibInfoBase::set_lib_title(const QString& title) {
    const ApiLocker lock(api.mutex());
    Title before{accessor->GetTitle(entry)};
    if (accessor->SetTitle(entry, title.toLatin1())) steps.emplace_back(std::move(before));
}

void CCorvanLibInfoBase::set_lib_buffer(const QByteArray& record) {
    record.isEmpty() ? change(&ILibAccessor::ClearEntry) : change(&ILibAccessor::ImportData, record);
}

void CCorvanLibInfoBase::set_lib_recallsafeonoff(const bool) {
    const ApiLocker lock(api.mutex());
    accessor->SetRecallSafe();
}

void CCorvanLibInfoBase::set_lib_store(const int variant) {
    if (!change(&ILibAccessor::StoreEntry, variant)) set_lib_clear_undo(true);
}

void CCorvanLibInfoBase::set_lib_recall_lib(const int variant) {
    const ApiLocker lock(api.mutex());
    const bool undoable =
        accessor->kind == kSceneLibrary && !accessor->IsFileAccessor() && accessor->PrepareUndo(variant);
    if (!accessor->RecallEntry(entry, variant))
        set_lib_clear_undo(true);
    else if (undoable)
        steps.emplace_back(RecalledValues{});
}

// ---- Undo

bool CCorvanLibInfoBase::lib_has_undo() const {
    const ApiLocker lock(api.mutex());
    return !steps.empty();
}

void CCorvanLibInfoBase::set_lib_clear_undo(const bool) {
    const ApiLocker lock(api.mutex());
    steps.clear();
    newestFirst = true;
}

// All steps together, each of which then keeps the state that it has replaced.
void CCorvanLibInfoBase::set_lib_undo(const bool) {
    const ApiLocker lock(api.mutex());
    if (newestFirst) std::ranges::reverse(steps);
    std::erase_if(steps, [this](Step& step) {
        return !std::visit([this](auto& kept) { return restore(kept); }, step);
    });
    if (newestFirst) std::ranges::reverse(steps);
    newestFirst = !newestFirst || steps.empty();
}

CCorvanLibInfoBase::Content CCorvanLibInfoBase::content() const {
    return {accessor->CheckEntryReadable(entry) ? accessor->ExportData(entry) : QByteArray()};
}

bool CCorvanLibInfoBase::restore(Content& kept) {
    const Content before = std::exchange(kept, content());
    return before.record.isEmpty() ? accessor->ClearEntry(entry) : accessor->ImportData(entry, before.record);
}

bool CCorvanLibInfoBase::restore(Title& kept) {
    const Title before = std::exchange(kept, {accessor->GetTitle(entry)});
    return accessor->SetTitle(entry, before.text);
}

// ---- Scenes

QString CCorvanLibInfo::titleIn(int library, int number) const {
    if (number < 0) return {};
    const ApiLocker lock(api.mutex());
    const auto title = api.image().library(library)->GetTitle(number);
    return title ? textOf(QByteArray::fromStdString(*title)) : QString();
}

// Two bytes for each number, the first the more significant one.
QByteArray CCorvanLibInfo::lib_midi_msg() const {
    if (!lib_valid()) return {};
    const auto numbers = midi().messages;
    QByteArray bytes(sizeof numbers, '\0');
    qToBigEndian<quint16>(numbers.data(), qsizetype(numbers.size()), bytes.data());
    return bytes;
}

void CCorvanLibInfo::set_lib_midi_msg(const QByteArray& message) {
    Midi changed = midi();
    const QByteArray bytes = message.leftJustified(sizeof changed.messages, '\0', true);
    qFromBigEndian<quint16>(bytes.constData(), qsizetype(changed.messages.size()), changed.messages.data());
    edit(&ILibAccessor::SetMidiMessage, changed);
}

QString CCorvanLibInfo::remoteText(TextTable table, int value) const {
    QString text;
    if (lib_remote() != 0) api.MAPI_valueText(0, table, &text, nullptr, value, 0, 0, 0);
    return text;
}

#include "moc_libraryinfo.cpp"
