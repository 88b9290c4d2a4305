#include "console/link/libraries/libraryinfo.h"

#include "console/link/document.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"

#include <QtEndian>

#include <algorithm>

QByteArray CCorvanLibInfoBase::lib_buffer() const {
    const ApiLocker lock(api.mutex());
    return content().record;
}

bool CCorvanLibInfoBase::lib_unsure() const {
    const ApiLocker lock(api.mutex());
    return !accessor->IsFileAccessor() && api.libraryLink().isUnsure(accessor->kind, entry);
}

bool CCorvanLibInfoBase::lib_new_there() const {
    const ApiLocker lock(api.mutex());
    return !accessor->IsFileAccessor() && api.libraryLink().mayBeNewThere(accessor->kind, entry);
}

bool CCorvanLibInfoBase::lib_missing() const {
    const ApiLocker lock(api.mutex());
    return lib_unsure() && api.agreement().isMissingThere({accessor->kind, entry});
}

bool CCorvanLibInfoBase::lib_only_there() const {
    const ApiLocker lock(api.mutex());
    return !accessor->IsFileAccessor() && api.agreement().isOnlyThere({accessor->kind, entry});
}

QString CCorvanLibInfoBase::lib_title_there() const {
    const ApiLocker lock(api.mutex());
    const auto title = lib_unsure() ? api.agreement().titleThere({accessor->kind, entry}) : std::nullopt;
    return title ? textOf(QByteArray::fromStdString(*title)) : QString();
}

QString CCorvanLibInfoBase::lib_live_title() const {
    const ApiLocker lock(api.mutex());
    const bool isThatOfEntry = !lib_unsure() && lib_valid();
    return textOf(accessor->GetTitle(isThatOfEntry ? entry : int(kNoEntry)));
}

QString CCorvanLibInfoBase::lib_recallstoreerr() const {
    const ApiLocker lock(api.mutex());
    return accessor->errorText();
}

void CCorvanLibInfoBase::set_lib_title(const QString& title) {
    const ApiLocker lock(api.mutex());
    changeFrom(Title{accessor->GetTitle(entry)}, &ILibAccessor::SetTitle, title.toLatin1());
}

void CCorvanLibInfoBase::set_lib_buffer(const QByteArray& record) {
    if (record.isEmpty()) return set_lib_clear(true);
    const ApiLocker lock(api.mutex());
    const Content before{.record = content().record, .isReplaced = true};
    if (changeFrom(before, &ILibAccessor::ImportData, record)) accessor->ContentsReplaced(entry);
}

void CCorvanLibInfoBase::set_lib_recallsafeonoff(const bool) {
    const ApiLocker lock(api.mutex());
    accessor->SetRecallSafe();
}

void CCorvanLibInfoBase::set_lib_store(const int variant) {
    const ApiLocker lock(api.mutex());
    const Content before{content().record, false};
    // What it replaces there never was here, so nothing can bring that back.
    const bool isLost = lib_only_there();
    if (!changeFrom(before, &ILibAccessor::StoreEntry, variant) || isLost || !lib_valid())
        set_lib_clear_undo(true);
}

void CCorvanLibInfoBase::set_lib_recall_lib(const int variant) {
    const ApiLocker lock(api.mutex());
    endUndoOf(kRecalled); // only the newest is taken back
    if (!accessor->RecallEntry(entry, variant))
        set_lib_clear_undo(true);
    else if (!accessor->IsFileAccessor())
        steps.emplace_back(RecalledValues{});
}

void CCorvanLibInfoBase::set_lib_order(const QList<int>& from) {
    const ApiLocker lock(api.mutex());
    if (Order order{from}; restore(order)) {
        api.endHistory(accessor->kind);
        steps.emplace_back(std::move(order));
    }
}

// ---- Undo

// The first step names them all: a title is typed after the store that it belongs to.
QString CCorvanLibInfoBase::lib_undo_text() const {
    const ApiLocker lock(api.mutex());
    const auto step = std::ranges::find_if(steps, [this](const Step& step) {
        return !std::holds_alternative<RecalledValues>(step) || accessor->CanUndoRecall();
    });
    if (step == steps.end()) return {};
    return (newestFirst ? QStringLiteral("Takes back: ") : QStringLiteral("Does again: ")) + nameOf(*step);
}

QString CCorvanLibInfoBase::nameOf(const Step& step) const {
    if (std::holds_alternative<RecalledValues>(step)) return QStringLiteral("RECALL of %1");
    if (std::holds_alternative<Title>(step)) return QStringLiteral("the title of %1");
    if (std::holds_alternative<Order>(step)) return QStringLiteral("the new order from %1 on");
    const Content& kept = std::get<Content>(step);
    if (!kept.isEdit) return QStringLiteral("STORE to %1");
    const bool hasCleared = newestFirst ? !accessor->CheckEntryReadable(entry) : kept.record.isEmpty();
    return hasCleared ? QStringLiteral("CLEAR of %1") : QStringLiteral("the change of %1");
}

int CCorvanLibInfoBase::lib_undo_entries() const {
    const ApiLocker lock(api.mutex());
    int count = 0;
    for (const Step& step : steps) {
        const auto* const order = std::get_if<Order>(&step);
        count = std::max(count, order ? int(order->from.size()) : int(std::holds_alternative<Content>(step)));
    }
    return count;
}

EntryRange CCorvanLibInfoBase::replacedBy(const Step& step) const {
    if (std::holds_alternative<RecalledValues>(step)) return kRecalled;
    const auto* const order = std::get_if<Order>(&step);
    return {entry, order ? entry + int(order->from.size()) - 1 : entry};
}

void CCorvanLibInfoBase::endUndoOf(EntryRange records) {
    const auto isOvertaken = [&](const Step& step) { return replacedBy(step).overlaps(records); };
    if (!std::erase_if(steps, isOvertaken)) return;
    newestFirst |= steps.empty();
    api.document().emitLibAttrChanged(accessor->kind, entry, 0);
}

void CCorvanLibInfoBase::set_lib_clear_undo(const bool) {
    const ApiLocker lock(api.mutex());
    steps.clear();
    newestFirst = true;
}

// Takes back all steps together. Each then keeps the state that it has replaced, for redo.
void CCorvanLibInfoBase::set_lib_undo(const bool) {
    const ApiLocker lock(api.mutex());
    if (newestFirst) std::ranges::reverse(steps);
    std::erase_if(steps, [this](Step& step) {
        return !std::visit([this](auto& kept) { return restore(kept); }, step);
    });
    if (newestFirst) std::ranges::reverse(steps);
    newestFirst = !newestFirst || steps.empty();
    const auto isRecall = [](const Step& step) { return std::holds_alternative<RecalledValues>(step); };
    if (!std::ranges::all_of(steps, isRecall)) api.endHistory();
}

CCorvanLibInfoBase::Content CCorvanLibInfoBase::content() const {
    return {accessor->CheckEntryReadable(entry) ? accessor->ExportData(entry) : QByteArray()};
}

bool CCorvanLibInfoBase::restore(Content& kept) {
    if (!accessor->MayChange()) return false;
    const auto shown = rowItems(kept);
    const QByteArray record = std::exchange(kept.record, content().record);
    const bool restored = record.isEmpty()
                              ? accessor->ClearEntry(entry)
                              : accessor->StoreUndo(entry, record) || accessor->ImportData(entry, record);
    if (kept.isEdit) kept.live = accessor->EntryChanged(entry, shown, &kept.live);
    accessor->ContentsReplaced(entry);
    return restored;
}

bool CCorvanLibInfoBase::restore(Title& kept) {
    if (!accessor->MayChange()) return false;
    const auto shown = accessor->RowItems(entry);
    const QByteArray title = std::exchange(kept.text, accessor->GetTitle(entry));
    const bool restored = accessor->SetTitle(entry, title);
    kept.live = accessor->EntryChanged(entry, shown, &kept.live);
    return restored;
}

bool CCorvanLibInfoBase::restore(Order& kept) {
    if (!accessor->MayChange() || !accessor->Reorder(entry, kept.from)) return false;
    const QList<int> done = kept.from;
    for (int i = 0; i < done.size(); ++i) kept.from[done[i] - entry] = entry + i;
    return true;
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
