#pragma once

#include "memapi/partingreason.h"
#include "memapi/stdimemapi.h"

#include <functional>
#include <map>
#include <optional>
#include <vector>

class QProgressDialog;

// Marks a channel in a call that passes on what the console has said: its user's rights aren't questioned
// here.
constexpr short fromConsole(int channel) { return short(~channel); }
constexpr bool isFromConsole(short channel) { return channel < 0; }
constexpr short plainChannel(short channel) { return isFromConsole(channel) ? short(~channel) : channel; }

using LibraryEntries = std::map<int, std::vector<int>>; // their numbers, by library

// What the console holds, as far as it has answered.
struct ConsoleContents {
    std::optional<bool> hasMix;            // in which anybody has made a setting
    std::optional<LibraryEntries> entries; // that its users have stored
    bool lacksOurs = false;                // most of the mix here, as it came back without its own
};

// What users have stored here.
struct SessionEntries {
    LibraryEntries all;
    LibraryEntries others; // under whose numbers the console is known to hold other ones
    LibraryEntries unsure; // or may hold other ones
};

// What the memory of this console offers beyond IMemAPI; reached through MAPI_xtnd.
class IMemAPIxtnd : public StdIMemAPI {
public:
    using StdIMemAPI::StdIMemAPI;

    // A change that arrives from the console, or from a stored record: never sent back. See fromConsole().
    virtual Result MAPI_setValueAndNotify(short element, short parameter, short channel, int value,
                                          unsigned changeKinds) = 0;
    // Brings editor and console to hold the same memory: the console's, or with upload the editor's. Without
    // a selection all of it. Returns when it has ended; the event loop runs meanwhile on the GUI thread.
    //
    // The handler hears of the progress on the GUI thread, and of a failure by setStatus() on the calling
    // one; never after the return. Whoever stores a code other than 0 in `result` meanwhile stops it. A
    // dialog is shown modally and closed at the end; closing it earlier stops it with kCancelledByUser.
    //
    // Returns the last error that a block had without ending the whole, or 0. While one is under way, another
    // request of the GUI thread is refused with E_FAIL.
    // An upload leaves what belongs to the console's house as it is there, unless it goes WithHouse.
    enum SyncOption : unsigned { WithoutLibraries = 1, WithHouse = 2 };
    virtual Result MAPI_synchronize(const SyncSelection* selection, bool upload, unsigned options,
                                    IMPClientProgressHandler* handler, Result* result,
                                    QProgressDialog* dialog) = 0;
    // Has the console looked at, whatever the two share, and returns at once. One look follows the other, and
    // ends with its asker. `seen` is called on the GUI thread, without what wasn't answered.
    //
    // An initial mix takes long on a slow cable, and so does any once the console has lost its own. Online a
    // console misses nothing if there is no mix here either, and counts as having one.
    enum ConsolePart : unsigned { ItsMix = 1, ItsEntries = 2 };
    virtual void MAPI_lookAtConsole(QObject* asker, unsigned parts,
                                    std::function<void(const ConsoleContents&)> seen) = 0;

    virtual SessionEntries MAPI_entriesHere() const = 0;
    // Nothing unless the two are apart.
    virtual std::optional<PartingReason> MAPI_whyApart() const = 0;

    // The value of this very parameter that reads as the number shown, or comes nearest: what effects show
    // depends on their type. For others as MAPI_valueFromDisplay.
    virtual int MAPI_parameterFromDisplay(short element, short parameter, short channel, int kind,
                                          float shown) = 0;
    // How an effect's parameter would show another value. Nothing for other parameters.
    virtual std::optional<QString> MAPI_effectValueText(short element, short parameter, short channel,
                                                        int value) = 0;

    // Effects
    virtual int MAPI_effectTypeIndex(const char* name, unsigned* type, Result* err) = 0;
    virtual Result MAPI_effectTypeName(QString* out, int type) = 0;
    virtual Result MAPI_rackEffectName(int rack, QString* out) = 0;
    virtual Result MAPI_effectIOText(QString* out, int type) = 0;
    virtual Result MAPI_effectParameterInfo(int* part, int* number, QString* name, short* element,
                                            short* parameter, int rack, bool* flagged) = 0;
    virtual int MAPI_selectedEffectRack(Result* err) = 0;
    virtual Result MAPI_setSelectedEffectRack(int rack) = 0;
    // The keys of an effect that records and plays.
    enum class Freeze { Record, Play, Stop };
    virtual Result MAPI_freeze(int rack, Freeze action) = 0;

    // Libraries
    virtual Result MAPI_recallEffectLibrary(int entry, int rack) = 0;
    virtual Result MAPI_recallLibrary(int kind, int entry, short channel, short variant) = 0;
    virtual Result MAPI_recallDynamicsLibrary(int index, short channel, short variant) = 0;
    virtual Result MAPI_setLibraryModified(int kind, bool modified) = 0;
    virtual bool MAPI_libraryModified(int kind, Result* err) = 0;
    virtual Result MAPI_setLibraryFileName(int kind, const QString& name) = 0;
    virtual QString MAPI_libraryFileName(int kind, Result* err) = 0;
    virtual Result MAPI_refreshLibraryInfo(int kind) = 0;
    virtual Result MAPI_libraryRecordSize(int kind, unsigned* size) = 0;
    virtual Result MAPI_convertLibraryRecord(int kind, const void* source, unsigned sourceSize, void* target,
                                             unsigned targetSize) = 0;
    virtual Result MAPI_saveUserKeyFile(QWidget* parent) = 0;

    // The console's model, passwords and texts
    virtual Result MAPI_setConsoleModel(bool model48) = 0;
    virtual bool MAPI_isModel48(Result* err) = 0;
    enum PasswordSource { FromMemory = 0, FromPreferences = 1, FromUserKeyFile = 2 };
    virtual Result MAPI_setPassword(short element, const QString& text, int source) = 0;
    virtual Result MAPI_password(QString* text, short element, int source, Result* err) = 0;
    virtual bool MAPI_passwordsMatch(Result* err) = 0;
    virtual Result MAPI_setParameterText(short element, short first, short last, short channel, QString text,
                                         unsigned changeKinds, int transmit) = 0;
    virtual Result MAPI_parameterText(QString* text, short element, short first, short last, short channel,
                                      Result* err) = 0;
    virtual Result MAPI_enableMeters(bool on) = 0;
    // The preferences couple the selections of editor and console otherwise than before.
    virtual Result MAPI_coupleSelections() = 0;
};
