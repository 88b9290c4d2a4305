#pragma once

#include "console/link/liverecords.h"
#include "console/SourceFiles/libraries/sceneitems.h"

#include <QByteArray>
#include <QDateTime>
#include <QList>
#include <QString>

class CorvanIMemAPI;

// Carries out what the windows want of one library entry. There are two kinds of entries: those of the
// console, and those of a library file that the user has open; each accessor of the latter holds its record.
//
// An entry is stored from, and recalled into, what the variant says: see libraryTarget().
//
// Setters return false when nothing was done; errorText() then says why. Every call is made under the API
// lock.
class ILibAccessor {
public:
    ILibAccessor(CorvanIMemAPI& api, int kind)
        : kind(kind)
        , api(api) {}
    virtual ~ILibAccessor() = default;

    const int kind; // of library

    virtual bool IsFileAccessor() const = 0;
    const QString& errorText() const { return error; } // null after a success

    // -- the entry as a whole --
    virtual bool CheckEntryReadable(int entry) const = 0; // it holds data
    virtual bool IsEntryInRange(int entry) const = 0;     // of those that can't be changed
    virtual bool StoreEntry(int entry, int variant) = 0;
    virtual bool RecallEntry(int entry, int variant) = 0;
    virtual bool ClearEntry(int entry) = 0;
    // Takes the last store of the entry back, if that brings back just this; once more does it again.
    virtual bool StoreUndo(int, const QByteArray&) { return false; }
    // Takes the last recall of the entry back; once more does it again.
    virtual bool RecallUndo() = 0;
    virtual bool CanUndoRecall() const = 0;
    // From the first on, each place takes the entry that has a number in `from` now: all of them, or none.
    // What was recalled or stored last is still the same entry, wherever it stands then.
    virtual bool Reorder(int first, const QList<int>& from) = 0;
    // Whether the present user may change entries.
    virtual bool MayChange() = 0;
    // The settings in the entry's row that are also live values: the console's next store would take them
    // from there. After each change the accessor is told what it was before, and returns the live values that
    // it has replaced. They are handed to it when that change is taken back.
    // An entry that another one replaces leaves it to the mix whether scenes fade.
    using RowValues = std::vector<ParamValue>;
    virtual RowValues RowItems(int, bool = false) const { return {}; }
    virtual RowValues EntryChanged(int, const RowValues&, const RowValues* = nullptr) { return {}; }
    // The entry holds something else now, otherwise than by a store.
    virtual void ContentsReplaced(int) {}
    // The whole record; empty when there is none.
    virtual QByteArray ExportData(int entry) = 0;
    virtual bool ImportData(int entry, const QByteArray& record) = 0;

    virtual QByteArray GetTitle(int entry) = 0; // 16 characters
    virtual bool SetTitle(int entry, const QByteArray& title) = 0;
    virtual bool GetProtect(int entry) = 0;
    virtual bool SetProtect(int entry, bool on) = 0;
    // The type of what the entry is for: of channel, dynamics, equalizer or effect.
    std::optional<int> GetEntryType(int entry);
    std::optional<int> GetHAPhantom(int entry); // of input channels

    // -- of scenes only --
    using Link = SceneItems::Link;
    using Midi = SceneItems::Midi;
    using Transport = SceneItems::Transport;
    std::optional<Link> GetInPatchLink(int entry) { return get<Link>(entry, &SceneItems::GetInPatchLink); }
    std::optional<Link> GetOutPatchLink(int entry) { return get<Link>(entry, &SceneItems::GetOutPatchLink); }
    std::optional<Link> GetHALink(int entry) { return get<Link>(entry, &SceneItems::GetHALink); }
    std::optional<Midi> GetMidiMessage(int entry) { return get<Midi>(entry, &SceneItems::GetMidiMessage); }
    std::optional<Transport> GetRemoteTransport(int entry) {
        return get<Transport>(entry, &SceneItems::GetRemoteTransport);
    }
    std::optional<int> GetGPIOut(int entry, int output) {
        return get<int>(entry, &SceneItems::GetGPIOut, output);
    }
    QByteArray GetComment(int entry); // up to 32 characters
    QDateTime GetDateTime(int entry);

    bool SetInPatchLink(int entry, Link link) { return write(entry, &SceneItems::SetInPatchLink, link); }
    bool SetOutPatchLink(int entry, Link link) { return write(entry, &SceneItems::SetOutPatchLink, link); }
    bool SetHALink(int entry, Link link) { return write(entry, &SceneItems::SetHALink, link); }
    bool SetMidiMessage(int entry, const Midi& midi) {
        return write(entry, &SceneItems::SetMidiMessage, midi);
    }
    bool SetRemoteTransport(int entry, Transport transport) {
        return write(entry, &SceneItems::SetRemoteTransport, transport);
    }
    bool SetGPIOut(int entry, int output, int value) {
        return write(entry, &SceneItems::SetGPIOut, output, value);
    }
    bool SetComment(int entry, const QByteArray& text);
    bool SetDateTime(int entry, const QDateTime& time);

    std::optional<int> GetFocusRecall(int entry) { return sceneField(entry, focusRecall); }
    bool SetFocusRecall(int entry, int mode) { return setSceneField(entry, focusRecall, mode); }
    std::optional<int> GetFadeTimeOn(int entry) { return sceneField(entry, fadeTimeOn); }
    bool SetFadeTimeOn(int entry, bool on) { return setSceneField(entry, fadeTimeOn, on); }

    // No console of this family keeps this for an entry; always refused.
    bool SetRecallSafe() { return answer(Mem::NotAvailable); }

protected:
    CMixerMemory& memory() const;
    CLibraryBase& library() const;
    std::optional<LiveRecord> destination(int variant);
    int currentEntry() const; // of the console's, recalled or stored last; -1 when it is gone
    // The live values have its title, whatever it is called by now, and nobody has given them another. A new
    // entry doesn't take that, or it would stand there twice.
    bool titleBelongsToCurrent() const;
    // What the entry's row is to show after a store, be it that the mix says otherwise. `before` is its
    // record so far, or empty.
    RowValues rowToStore(std::span<const std::byte> before) const;
    // Keeps the text of a code; true for Mem::Done.
    bool answer(int code);

    virtual int recordKind(int entry) const = 0;
    virtual std::optional<int> field(int entry, const ParamAddress& address) = 0;
    virtual bool setField(int entry, const ParamAddress& address, int value) = 0;
    virtual SceneItems::Scene scene(int entry) = 0; // of an entry that holds data

    // In the header of its record
    static constexpr ParamAddress attribute{kBackupLibraryAttribute, kAttribute, 0};

    CorvanIMemAPI& api;

private:
    static constexpr ParamAddress focusRecall{kSceneFocusRecallMaster, kFocusRecallMode, 0};
    static constexpr ParamAddress fadeTimeOn{kSceneFadeTimeEnable, kFadeLevelOn, 0};

    std::optional<int> sceneField(int entry, const ParamAddress& address) {
        return kind == kSceneLibrary ? field(entry, address) : std::nullopt;
    }
    bool setSceneField(int entry, const ParamAddress& address, int value) {
        return kind == kSceneLibrary ? setField(entry, address, value) : answer(Mem::NotAvailable);
    }
    template <class T, class Getter, class... Which>
    std::optional<T> get(int entry, Getter getter, Which... which) {
        T value{};
        if (kind != kSceneLibrary || !CheckEntryReadable(entry)) return {};
        SceneItems items(memory());
        if ((items.*getter)(scene(entry), which..., value) != Mem::Done) return {};
        return value;
    }
    template <class Setter, class... Values> bool write(int entry, Setter setter, const Values&... values) {
        if (kind != kSceneLibrary || !CheckEntryReadable(entry)) return answer(Mem::NotAvailable);
        SceneItems items(memory());
        return answer((items.*setter)(scene(entry), values..., Change::All));
    }

    QString error;
};

// An entry of the console. Changes are passed on to it.
class CLibAccessMapi final : public ILibAccessor {
public:
    using ILibAccessor::ILibAccessor;

    bool IsFileAccessor() const override { return false; }
    bool CheckEntryReadable(int entry) const override { return library().IsEntryUsed(entry); }
    bool IsEntryInRange(int entry) const override { return library().IsPresetEntry(entry); }
    bool StoreEntry(int entry, int variant) override;
    bool RecallEntry(int entry, int variant) override;
    bool ClearEntry(int entry) override;
    bool StoreUndo(int entry, const QByteArray& before) override;
    bool RecallUndo() override;
    bool CanUndoRecall() const override;
    bool Reorder(int first, const QList<int>& from) override;
    bool MayChange() override;
    RowValues RowItems(int entry, bool isReplaced = false) const override;
    RowValues EntryChanged(int entry, const RowValues& before, const RowValues* takenBack) override;
    void ContentsReplaced(int entry) override;
    QByteArray ExportData(int entry) override;
    bool ImportData(int entry, const QByteArray& record) override;
    QByteArray GetTitle(int entry) override;
    bool SetTitle(int entry, const QByteArray& title) override;
    bool GetProtect(int entry) override { return library().IsProtected(entry); }
    bool SetProtect(int entry, bool on) override;

private:
    int recordKind(int entry) const override { return library().GetEntryKind(entry).value_or(-1); }
    std::optional<int> field(int entry, const ParamAddress& address) override;
    bool setField(int entry, const ParamAddress& address, int value) override;
    SceneItems::Scene scene(int entry) override { return entry; }
    void storeLinked(int library, int linkModule);
    bool isLive(int entry) const; // the live values come from it, here and at the console
    // Its row is what the console tells of the current one: there is none here, or a scene that both had
    // before a break, and that may have been replaced there. Other libraries go by the list here.
    bool isTheirs(int entry) const;
    int liveInstance(const ParamAddress& item) const;
    void setLive(const ParamAddress& at, int value);
    void bringToLife(const RowValues& items);
    void chooseRow(int entry);
    // Whether the code means success. If so, shows and sends what was done.
    bool shown(int code);

    unsigned recalled = 0; // the last recall into a channel or rack, as a step of undo
    bool undone = false;   // that recall, by RecallUndo()
};

// An entry of a library file.
class CLibAccessFile final : public ILibAccessor {
public:
    using ILibAccessor::ILibAccessor;

    bool IsFileAccessor() const override { return true; }
    bool CheckEntryReadable(int) const override { return !record.empty(); }
    bool IsEntryInRange(int) const override { return false; }
    bool StoreEntry(int entry, int variant) override;
    bool RecallEntry(int, int variant) override;
    bool ClearEntry(int entry) override;
    bool RecallUndo() override { return answer(Mem::NotAvailable); }
    bool CanUndoRecall() const override { return false; }
    bool Reorder(int, const QList<int>&) override { return answer(Mem::NotAvailable); }
    bool MayChange() override { return true; }
    QByteArray ExportData(int entry) override;
    bool ImportData(int entry, const QByteArray& data) override;
    QByteArray GetTitle(int entry) override;
    bool SetTitle(int entry, const QByteArray& title) override;
    bool GetProtect(int entry) override;
    bool SetProtect(int entry, bool on) override { return setField(entry, attribute, on); }

private:
    using Record = std::vector<std::byte>; // of the size of the library's largest

    int recordKind(int) const override { return record.empty() ? -1 : library().kindOf(record); }
    std::optional<int> field(int entry, const ParamAddress& address) override;
    bool setField(int entry, const ParamAddress& address, int value) override;
    SceneItems::Scene scene(int) override { return std::span<std::byte>(record); }
    Record record; // empty: so is the entry
};
