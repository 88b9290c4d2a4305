#pragma once

#include "console/link/corvanimemapi.h"
#include "console/link/libraries/libraryaccessors.h"

#include <QObject>

#include <variant>

// One entry of a library as the windows see it, by its properties. It keeps the last operations on the entry,
// so that the user can take them back.
//
// The memory owns these objects and deletes them when it is built anew. Any thread may read them; lock the
// memory to read several properties that belong together.
class CCorvanLibInfoBase : public QObject {
    Q_OBJECT
    Q_PROPERTY(QString lib_title READ lib_title WRITE set_lib_title)
    Q_PROPERTY(bool lib_protect READ lib_protect WRITE set_lib_protect)
    Q_PROPERTY(bool lib_read_only READ lib_read_only)
    Q_PROPERTY(int lib_index_buffer READ lib_index_buffer WRITE set_lib_index_buffer)
    // The whole record; writing an empty one clears the entry.
    Q_PROPERTY(QByteArray lib_buffer READ lib_buffer WRITE set_lib_buffer)
    Q_PROPERTY(bool lib_valid READ lib_valid)
    Q_PROPERTY(bool lib_unsure READ lib_unsure)   // the console may hold another entry under this number
    Q_PROPERTY(bool lib_missing READ lib_missing) // or is known to hold none
    Q_PROPERTY(bool lib_only_there READ lib_only_there) // or to hold one where none is here, or not yet
    // Whether the console may hold another entry than the one last seen there, as something from there was
    // lost.
    Q_PROPERTY(bool lib_new_there READ lib_new_there)
    // The title of another entry that the console is known to hold, else null. Empty until that has been
    // seen.
    Q_PROPERTY(QString lib_title_there READ lib_title_there)
    // Of what sounds, if this is the current entry: the console may have recalled another one.
    Q_PROPERTY(QString lib_live_title READ lib_live_title)
    Q_PROPERTY(QDateTime lib_data_time READ lib_data_time WRITE set_lib_data_time)
    Q_PROPERTY(int lib_type READ lib_type)
    Q_PROPERTY(int lib_ha_phantom READ lib_ha_phantom)
    Q_PROPERTY(bool lib_recallorsafe READ never)
    Q_PROPERTY(bool lib_recallsafeonoff READ never WRITE set_lib_recallsafeonoff)
    Q_PROPERTY(QString lib_recallstoreerr READ lib_recallstoreerr) // why the last operation failed

    // Written to have something done. The value of the first two is a libraryTarget().
    Q_PROPERTY(int lib_recall_lib READ zero WRITE set_lib_recall_lib)
    Q_PROPERTY(int lib_store READ zero WRITE set_lib_store)
    Q_PROPERTY(bool lib_clear READ never WRITE set_lib_clear)
    // From this entry on, each place takes the entry that has such a number now. Not in files.
    Q_PROPERTY(QList<int> lib_order READ none WRITE set_lib_order)
    Q_PROPERTY(bool lib_undo READ lib_has_undo WRITE set_lib_undo) // the second time: redo
    Q_PROPERTY(bool lib_clear_undo READ never WRITE set_lib_clear_undo)
    Q_PROPERTY(bool lib_has_undo READ lib_has_undo)
    Q_PROPERTY(QString lib_undo_text READ lib_undo_text)   // what it does, with %1 for the entry; else empty
    Q_PROPERTY(int lib_undo_entries READ lib_undo_entries) // how many it replaces, from this one on

protected:
    // Runs an operation of the accessor on this entry.
    template <class Getter, class... Values> auto read(Getter getter, const Values&... values) const {
        const ApiLocker lock(api.mutex());
        return (accessor.get()->*getter)(entry, values...);
    }
    // Runs an operation that changes this entry, and keeps it for undo first.
    template <class Setter, class... Values> bool change(Setter setter, const Values&... values) {
        const ApiLocker lock(api.mutex());
        return changeFrom(content(), setter, values...);
    }
    template <class Kept, class Setter, class... Values>
    bool changeFrom(Kept before, Setter setter, const Values&... values) {
        const auto shown = rowItems(before);
        if (!accessor->MayChange() || !(accessor.get()->*setter)(entry, values...)) return false;
        before.live = accessor->EntryChanged(entry, shown);
        api.endHistory(accessor->kind);
        steps.emplace_back(std::move(before));
        return true;
    }
    // Texts end at the first 0, if they have one.
    static QString textOf(const QByteArray& text) {
        return QString::fromLatin1(text.constData(), qstrnlen(text, text.size()));
    }

public:
    CCorvanLibInfoBase(CorvanIMemAPI& api, std::unique_ptr<ILibAccessor> accessor, int entry)
        : api(api)
        , accessor(std::move(accessor))
        , entry(entry & 0xFFFF) {}

    QString lib_title() const { return textOf(read(&ILibAccessor::GetTitle)); }
    bool lib_protect() const { return read(&ILibAccessor::GetProtect); }
    bool lib_read_only() const { return read(&ILibAccessor::IsEntryInRange); }
    int lib_index_buffer() const { return entry; }
    QByteArray lib_buffer() const;
    bool lib_valid() const { return read(&ILibAccessor::CheckEntryReadable); }
    bool lib_unsure() const;
    bool lib_missing() const;
    bool lib_only_there() const;
    bool lib_new_there() const;
    QString lib_title_there() const;
    QString lib_live_title() const;
    QDateTime lib_data_time() const { return read(&ILibAccessor::GetDateTime); }
    int lib_type() const { return read(&ILibAccessor::GetEntryType).value_or(0); }
    int lib_ha_phantom() const { return read(&ILibAccessor::GetHAPhantom).value_or(0); }
    QString lib_recallstoreerr() const;
    bool lib_has_undo() const { return !lib_undo_text().isEmpty(); }
    QString lib_undo_text() const;
    int lib_undo_entries() const;
    bool never() const { return false; }
    int zero() const { return 0; }
    QList<int> none() const { return {}; }

    // Under the lock
    void endUndoOf(EntryRange records); // and tells the windows

public slots:
    void set_lib_title(const QString& title);
    void set_lib_protect(const bool& on) { change(&ILibAccessor::SetProtect, on); }
    void set_lib_index_buffer(const int number) { entry = number & 0xFFFF; }
    void set_lib_buffer(const QByteArray& record);
    void set_lib_data_time(const QDateTime& time) { change(&ILibAccessor::SetDateTime, time); }
    void set_lib_recallsafeonoff(const bool);
    void set_lib_recall_lib(const int variant);
    void set_lib_store(const int variant);
    void set_lib_clear(const bool) { change(&ILibAccessor::ClearEntry); }
    void set_lib_order(const QList<int>& from);
    void set_lib_undo(const bool);
    void set_lib_clear_undo(const bool);
    ApiLock* mutex() const { return &api.mutex(); }

protected:
    CorvanIMemAPI& api;
    const std::unique_ptr<ILibAccessor> accessor;
    int entry;

private:
    // Brings back the state before an operation.
    struct Content {
        QByteArray record;  // empty: so was the entry
        bool isEdit = true; // taking back a store leaves the live values alone
        bool isReplaced = false;
        ILibAccessor::RowValues live = {};
    };
    struct Title {
        QByteArray text;
        ILibAccessor::RowValues live = {};
    };
    struct RecalledValues {}; // the accessor keeps them
    struct Order {
        QList<int> from; // see lib_order
    };
    using Step = std::variant<Content, Title, RecalledValues, Order>;

    ILibAccessor::RowValues rowItems(const Title&) const { return accessor->RowItems(entry); }
    ILibAccessor::RowValues rowItems(const Content& kept) const {
        return accessor->RowItems(entry, kept.isReplaced);
    }
    EntryRange replacedBy(const Step& step) const;
    QString nameOf(const Step& step) const;
    Content content() const;
    bool restore(Content& kept);
    bool restore(Title& kept);
    bool restore(Order& kept);
    bool restore(RecalledValues&) { return accessor->RecallUndo(); }

    std::vector<Step> steps; // the oldest first
    bool newestFirst = true; // undo next, not redo
};

// A scene.
class CCorvanLibInfo final : public CCorvanLibInfoBase {
    Q_OBJECT
    // Entries of the patch and head amp libraries that are recalled with the scene: -1 for none, -2 when that
    // can't be told.
    Q_PROPERTY(int lib_in_patch_num READ lib_in_patch_num WRITE set_lib_in_patch_num)
    Q_PROPERTY(int lib_out_patch_num READ lib_out_patch_num WRITE set_lib_out_patch_num)
    Q_PROPERTY(int lib_ha_patch_num READ lib_ha_patch_num WRITE set_lib_ha_patch_num)
    Q_PROPERTY(QString lib_in_patch_string READ lib_in_patch_string)
    Q_PROPERTY(QString lib_out_patch_string READ lib_out_patch_string)
    Q_PROPERTY(QString lib_ha_patch_string READ lib_ha_patch_string)
    Q_PROPERTY(QString lib_comment READ lib_comment WRITE set_lib_comment)
    Q_PROPERTY(QByteArray lib_midi_msg READ lib_midi_msg WRITE set_lib_midi_msg) // 40 bytes
    Q_PROPERTY(bool lib_tx_on READ lib_tx_on WRITE set_lib_tx_on)                // whether it is sent
    Q_PROPERTY(int lib_remote READ lib_remote WRITE set_lib_remote)
    Q_PROPERTY(int lib_transport READ lib_transport WRITE set_lib_transport)
    Q_PROPERTY(QString lib_remote_string READ lib_remote_string)
    Q_PROPERTY(QString lib_transport_string READ lib_transport_string)
    Q_PROPERTY(int lib_focusrecall READ lib_focusrecall WRITE set_lib_focusrecall)
    Q_PROPERTY(bool lib_fadetime_level_on READ lib_fadetime_level_on WRITE set_lib_fadetime_level_on)

private:
    using Link = ILibAccessor::Link;
    using Midi = ILibAccessor::Midi;
    using Transport = ILibAccessor::Transport;

    // Changes the scene's contents, and with them its date.
    template <class Setter, class... Values> void edit(Setter setter, const Values&... values) {
        const ApiLocker lock(api.mutex());
        if (change(setter, values...)) accessor->SetDateTime(entry, QDateTime::currentDateTime());
    }
    template <class Getter> int linked(Getter getter) const {
        return read(getter).value_or(Link{-1}).number - 1;
    }
    Midi midi() const { return read(&ILibAccessor::GetMidiMessage).value_or(Midi{}); }
    Transport transport() const { return read(&ILibAccessor::GetRemoteTransport).value_or(Transport{}); }
    QString titleIn(int library, int number) const;
    enum TextTable { kRemoteTexts = 258, kTransportTexts = 259 };
    QString remoteText(TextTable table, int value) const;

#define TALVO_GPI_OUT(n)                                                                                     \
    Q_PROPERTY(int lib_gpi_##n READ lib_gpi_##n WRITE set_lib_gpi_##n)                                       \
public:                                                                                                      \
    int lib_gpi_##n() const { return read(&ILibAccessor::GetGPIOut, n).value_or(0); }                        \
    Q_SLOT void set_lib_gpi_##n(const int value) { edit(&ILibAccessor::SetGPIOut, n, value); }
    TALVO_GPI_OUT(0)
    TALVO_GPI_OUT(1)
    TALVO_GPI_OUT(2)
    TALVO_GPI_OUT(3)
    TALVO_GPI_OUT(4)
    TALVO_GPI_OUT(5)
    TALVO_GPI_OUT(6)
    TALVO_GPI_OUT(7)
    TALVO_GPI_OUT(8)
    TALVO_GPI_OUT(9)
    TALVO_GPI_OUT(10)
    TALVO_GPI_OUT(11)
#undef TALVO_GPI_OUT

public:
    using CCorvanLibInfoBase::CCorvanLibInfoBase;

    int lib_in_patch_num() const { return linked(&ILibAccessor::GetInPatchLink); }
    int lib_out_patch_num() const { return linked(&ILibAccessor::GetOutPatchLink); }
    int lib_ha_patch_num() const { return linked(&ILibAccessor::GetHALink); }
    QString lib_in_patch_string() const { return titleIn(kInputPatchLibrary, lib_in_patch_num()); }
    QString lib_out_patch_string() const { return titleIn(kOutputPatchLibrary, lib_out_patch_num()); }
    QString lib_ha_patch_string() const { return titleIn(kHeadAmpLibrary, lib_ha_patch_num()); }
    QString lib_comment() const { return textOf(read(&ILibAccessor::GetComment)); }
    QByteArray lib_midi_msg() const;
    bool lib_tx_on() const { return midi().on; }
    int lib_remote() const { return transport().assign; }
    int lib_transport() const { return transport().transport; }
    QString lib_remote_string() const { return remoteText(kRemoteTexts, lib_remote()); }
    QString lib_transport_string() const { return remoteText(kTransportTexts, lib_transport()); }
    int lib_focusrecall() const { return read(&ILibAccessor::GetFocusRecall).value_or(0); }
    bool lib_fadetime_level_on() const { return read(&ILibAccessor::GetFadeTimeOn).value_or(0) != 0; }

public slots:
    void set_lib_in_patch_num(const int number) {
        edit(&ILibAccessor::SetInPatchLink, Link{number + 1, true});
    }
    void set_lib_out_patch_num(const int number) {
        edit(&ILibAccessor::SetOutPatchLink, Link{number + 1, true});
    }
    void set_lib_ha_patch_num(const int number) { edit(&ILibAccessor::SetHALink, Link{number + 1, true}); }
    void set_lib_comment(const QString& text) { change(&ILibAccessor::SetComment, text.toLatin1()); }
    void set_lib_midi_msg(const QByteArray& message);
    void set_lib_tx_on(const bool on) { edit(&ILibAccessor::SetMidiMessage, Midi{midi().messages, on}); }
    void set_lib_remote(const int value) {
        edit(&ILibAccessor::SetRemoteTransport, Transport{value, transport().transport});
    }
    void set_lib_transport(const int value) {
        edit(&ILibAccessor::SetRemoteTransport, Transport{transport().assign, value});
    }
    void set_lib_focusrecall(const int mode) { change(&ILibAccessor::SetFocusRecall, mode); }
    void set_lib_fadetime_level_on(const bool on) { change(&ILibAccessor::SetFadeTimeOn, on); }
};
