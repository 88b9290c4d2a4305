#include "console/link/libraries/libraryinfo.h"

#include "console/link/corvanimemapi.h"
#include "memapi/vocabulary.h"

#include <QtEndian>

#include <algorithm>

namespace {

constexpr int kTransportTexts = 259, kRemoteTexts = 258;

// Texts end at the first 0, if they have one.
QString textOf(const QByteArray& text) {
    return QString::fromLatin1(text.constData(), qstrnlen(text, text.size()));
}

} // namespace

CCorvanLibInfoBase::CCorvanLibInfoBase(CorvanIMemAPI& api, std::unique_ptr<ILibAccessor> accessor, int entry)
    : api(api)
    , accessor(std::move(accessor))
    , entry(entry & 0xFFFF) {}

CCorvanLibInfoBase::~CCorvanLibInfoBase() = default;

ApiLock* CCorvanLibInfoBase::mutex() const { return &api.mutex(); }

template <class Work> auto CCorvanLibInfoBase::access(Work work) const {
    const ApiLocker lock(api.mutex());
    return work(*accessor);
}

template <class Getter> auto CCorvanLibInfoBase::read(Getter getter) const {
    const ApiLocker lock(api.mutex());
    return (accessor.get()->*getter)(entry);
}

template <class Setter, class... Values>
bool CCorvanLibInfoBase::change(Setter setter, const Values&... values) {
    const ApiLocker lock(api.mutex());
    Content before = content();
    if (!(accessor.get()->*setter)(entry, values...)) return false;
    steps.emplace_back(std::move(before));
    return true;
}

// ---- What the entry holds

QString CCorvanLibInfoBase::lib_title() const { return textOf(read(&ILibAccessor::GetTitle)); }
bool CCorvanLibInfoBase::lib_protect() const { return read(&ILibAccessor::GetProtect); }
bool CCorvanLibInfoBase::lib_read_only() const { return read(&ILibAccessor::IsEntryInRange); }
bool CCorvanLibInfoBase::lib_valid() const { return read(&ILibAccessor::CheckEntryReadable); }
QByteArray CCorvanLibInfoBase::lib_buffer() const {
    return access([this](ILibAccessor&) { return content().record; });
}
QDateTime CCorvanLibInfoBase::lib_data_time() const { return read(&ILibAccessor::GetDateTime); }
int CCorvanLibInfoBase::lib_type() const { return read(&ILibAccessor::GetEntryType).value_or(0); }
int CCorvanLibInfoBase::lib_ha_phantom() const { return read(&ILibAccessor::GetHAPhantom).value_or(0); }
QString CCorvanLibInfoBase::lib_recallstoreerr() const {
    return access([](ILibAccessor& a) { return a.errorText(); });
}

void CCorvanLibInfoBase::set_lib_title(const QString& title) {
    access([&](ILibAccessor& a) {
        Title before{a.GetTitle(entry)};
        if (a.SetTitle(entry, title.toLatin1())) steps.emplace_back(std::move(before));
    });
}
void CCorvanLibInfoBase::set_lib_protect(const bool& on) { change(&ILibAccessor::SetProtect, on); }
void CCorvanLibInfoBase::set_lib_buffer(const QByteArray& record) {
    record.isEmpty() ? change(&ILibAccessor::ClearEntry) : change(&ILibAccessor::ImportData, record);
}
void CCorvanLibInfoBase::set_lib_data_time(const QDateTime& time) {
    change(&ILibAccessor::SetDateTime, time);
}
void CCorvanLibInfoBase::set_lib_recallsafeonoff(const bool) {
    access([](ILibAccessor& a) { return a.SetRecallSafe(); });
}
void CCorvanLibInfoBase::set_lib_clear(const bool) { change(&ILibAccessor::ClearEntry); }

void CCorvanLibInfoBase::set_lib_store(const int variant) {
    if (!change(&ILibAccessor::StoreEntry, variant)) set_lib_clear_undo(true);
}

void CCorvanLibInfoBase::set_lib_recall_lib(const int variant) {
    access([&](ILibAccessor& a) {
        const bool undoable = a.kind == kSceneLibrary && !a.IsFileAccessor() && a.PrepareUndo(variant);
        if (!a.RecallEntry(entry, variant))
            set_lib_clear_undo(true);
        else if (undoable)
            steps.emplace_back(RecalledValues{});
    });
}

// ---- Undo

bool CCorvanLibInfoBase::lib_has_undo() const {
    return access([this](ILibAccessor&) { return !steps.empty(); });
}

void CCorvanLibInfoBase::set_lib_clear_undo(const bool) {
    access([this](ILibAccessor&) {
        steps.clear();
        newestFirst = true;
    });
}

// All steps together, each of which then keeps the state that it has replaced.
void CCorvanLibInfoBase::set_lib_undo(const bool) {
    access([this](ILibAccessor&) {
        if (newestFirst) std::ranges::reverse(steps);
        std::erase_if(steps, [this](Step& step) {
            return !std::visit([this](auto& kept) { return restore(kept); }, step);
        });
        if (newestFirst) std::ranges::reverse(steps);
        newestFirst = !newestFirst || steps.empty();
    });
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

template <class Setter, class... Values> void CCorvanLibInfo::edit(Setter setter, const Values&... values) {
    const ApiLocker lock(api.mutex());
    if (change(setter, values...)) accessor->SetDateTime(entry, QDateTime::currentDateTime());
}

int CCorvanLibInfo::lib_in_patch_num() const {
    return read(&ILibAccessor::GetInPatchLink).value_or(ILibAccessor::Link{-1}).number - 1;
}
int CCorvanLibInfo::lib_out_patch_num() const {
    return read(&ILibAccessor::GetOutPatchLink).value_or(ILibAccessor::Link{-1}).number - 1;
}
int CCorvanLibInfo::lib_ha_patch_num() const {
    return read(&ILibAccessor::GetHALink).value_or(ILibAccessor::Link{-1}).number - 1;
}
void CCorvanLibInfo::set_lib_in_patch_num(const int number) {
    edit(&ILibAccessor::SetInPatchLink, ILibAccessor::Link{number + 1, true});
}
void CCorvanLibInfo::set_lib_out_patch_num(const int number) {
    edit(&ILibAccessor::SetOutPatchLink, ILibAccessor::Link{number + 1, true});
}
void CCorvanLibInfo::set_lib_ha_patch_num(const int number) {
    edit(&ILibAccessor::SetHALink, ILibAccessor::Link{number + 1, true});
}

QString CCorvanLibInfo::titleIn(int library, int number) const {
    if (number < 0) return {};
    return access([&](ILibAccessor&) {
        const auto title = api.image().library(library)->GetTitle(number);
        return title ? textOf(QByteArray::fromStdString(*title)) : QString();
    });
}
QString CCorvanLibInfo::lib_in_patch_string() const {
    return titleIn(kInputPatchLibrary, lib_in_patch_num());
}
QString CCorvanLibInfo::lib_out_patch_string() const {
    return titleIn(kOutputPatchLibrary, lib_out_patch_num());
}
QString CCorvanLibInfo::lib_ha_patch_string() const { return titleIn(kHeadAmpLibrary, lib_ha_patch_num()); }

QString CCorvanLibInfo::lib_comment() const { return textOf(read(&ILibAccessor::GetComment)); }
void CCorvanLibInfo::set_lib_comment(const QString& text) {
    change(&ILibAccessor::SetComment, text.toLatin1());
}

ILibAccessor::Midi CCorvanLibInfo::midi() const {
    return read(&ILibAccessor::GetMidiMessage).value_or(ILibAccessor::Midi{});
}

// Two bytes for each number, the first the more significant one.
QByteArray CCorvanLibInfo::lib_midi_msg() const {
    if (!lib_valid()) return {};
    const auto numbers = midi().messages;
    QByteArray bytes(sizeof numbers, '\0');
    qToBigEndian<quint16>(numbers.data(), qsizetype(numbers.size()), bytes.data());
    return bytes;
}
bool CCorvanLibInfo::lib_tx_on() const { return midi().on; }

void CCorvanLibInfo::set_lib_midi_msg(const QByteArray& message) {
    ILibAccessor::Midi changed = midi();
    const QByteArray bytes = message.leftJustified(sizeof changed.messages, '\0', true);
    qFromBigEndian<quint16>(bytes.constData(), qsizetype(changed.messages.size()), changed.messages.data());
    edit(&ILibAccessor::SetMidiMessage, changed);
}
void CCorvanLibInfo::set_lib_tx_on(const bool on) {
    ILibAccessor::Midi changed = midi();
    changed.on = on;
    edit(&ILibAccessor::SetMidiMessage, changed);
}

int CCorvanLibInfo::gpi(int output) const {
    return access([&](ILibAccessor& a) { return a.GetGPIOut(entry, output).value_or(0); });
}
void CCorvanLibInfo::setGpi(int output, int value) { edit(&ILibAccessor::SetGPIOut, output, value); }

ILibAccessor::Transport CCorvanLibInfo::transport() const {
    return read(&ILibAccessor::GetRemoteTransport).value_or(ILibAccessor::Transport{});
}
int CCorvanLibInfo::lib_remote() const { return transport().assign; }
int CCorvanLibInfo::lib_transport() const { return transport().transport; }
void CCorvanLibInfo::set_lib_remote(const int value) {
    edit(&ILibAccessor::SetRemoteTransport, ILibAccessor::Transport{value, transport().transport});
}
void CCorvanLibInfo::set_lib_transport(const int value) {
    edit(&ILibAccessor::SetRemoteTransport, ILibAccessor::Transport{transport().assign, value});
}

QString CCorvanLibInfo::remoteText(int table, int value) const {
    QString text;
    if (lib_remote() != 0) api.MAPI_valueText(0, table, &text, nullptr, value, 0, 0, 0);
    return text;
}
QString CCorvanLibInfo::lib_remote_string() const { return remoteText(kRemoteTexts, lib_remote()); }
QString CCorvanLibInfo::lib_transport_string() const { return remoteText(kTransportTexts, lib_transport()); }

int CCorvanLibInfo::lib_focusrecall() const { return read(&ILibAccessor::GetFocusRecall).value_or(0); }
void CCorvanLibInfo::set_lib_focusrecall(const int mode) { change(&ILibAccessor::SetFocusRecall, mode); }
bool CCorvanLibInfo::lib_fadetime_level_on() const {
    return read(&ILibAccessor::GetFadeTimeOn).value_or(0) != 0;
}
void CCorvanLibInfo::set_lib_fadetime_level_on(const bool on) { change(&ILibAccessor::SetFadeTimeOn, on); }

#include "moc_libraryinfo.cpp"
