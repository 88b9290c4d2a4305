#pragma once

#include "memapi/imemapi.h"

#include <memory>
#include <vector>

class ObserverQueue;
class QMouseEvent;

// An observer that is told of changes. The memory calls process() on the GUI thread only: a refresh
// (operation 0) at most once per turn of the event loop, however many changes there were; the data of a relay
// one by one, in order.
//
// An observer that is also a QObject may be deleted at any time on the GUI thread: its destructor takes it
// out of the registry, and nothing that still waits for it is delivered.
class TMemProxyBasic {
public:
    TMemProxyBasic() = default;
    TMemProxyBasic(const TMemProxyBasic&) = delete;
    TMemProxyBasic& operator=(const TMemProxyBasic&) = delete;
    virtual ~TMemProxyBasic();

    virtual void process(const Q_UINT8* data, int operation, Q_UINT32 extra) = 0;

    IMemAPI* memAPI = nullptr; // null until bound
    bool connected = false;
    bool eventFilterInstalled = false;

    // -- an interface for others: nothing in this program calls these --
    virtual bool autoUndoDisabled() const { return false; }

private:
    friend class ObserverQueue;
    friend class TObserverProxy;
    std::shared_ptr<ObserverQueue> queue;
    std::vector<TObserverProxy*> relays;
    std::size_t refreshAt = 0; // place of the waiting refresh in the queue, from 1
    int dataWaiting = 0;
};

// Has a control refreshed once the event loop turns. From any thread.
Result MAPI_postObserverEvent(IMemAPI* api, TMemProxyBasic* proxy);

// The operations of process().
namespace MemOperation {
inline constexpr int Refresh = 0;
inline constexpr int Defaults = 1;
inline constexpr int Paste = 2;
inline constexpr int Copy = 3;
inline constexpr int AlternativeDefaults = 4;

// The stream that copy and paste hand to process() as its data.
inline QDataStream* stream(const Q_UINT8* data) {
    return reinterpret_cast<QDataStream*>(const_cast<Q_UINT8*>(data));
}
} // namespace MemOperation

// The second base of every control that shows or edits one parameter.
class TMemProxy : public TMemProxyBasic, public IMemAPI::TSingleAddress {
public:
    // A composite control returns the proxy under the mouse.
    virtual TMemProxy* realMemoryProxy(QMouseEvent*) { return this; }
    virtual void connectMemAPI() = 0;
    virtual void disconnectMemAPI();
    virtual void copyParameters(QDataStream& stream, unsigned extra);
    virtual void reset2defaults(unsigned extra);
    virtual void reset2AltDefaults(unsigned extra);
    // Shows and connects a control that was bound; hides one whose address has nothing on this channel.
    virtual void applyConnection(int channel);
    virtual bool disableAutoHide() const { return false; }

    virtual const QString& namedAddress() const { return addressText; }
    virtual void setNamedAddress(const QString& name);
    virtual bool isUndoEnable() const { return undoEnable; }
    virtual void setUndoEnable(bool on) { undoEnable = on; }
    virtual int numDefaultKind() const { return defaultKind; }
    virtual void setNumDefaultKind(int kind) { defaultKind = kind; }
    virtual bool disabledUI() const { return uiDisabled; }
    virtual void setDisabledUI(bool disabled) { uiDisabled = disabled; }

    void setMemAPIaddress(short element, short parameter, short channel);
    bool memAPIReady() const { return element >= 0 && parameter >= 0 && channel >= 0; }
    void setWidgetShowState(QWidget* widget);
    // Whether the control has a memory and a parameter.
    virtual bool isBound() const { return memAPI && memAPIReady(); }

    // The user's acts are meant for the channel that he sees. When another has come to its place, the
    // memory takes nothing from the control until that one is shown.
    bool hasLost() const;
    // Shows the channel that stands there now. Returns whether that is another one, so that the control has
    // to let go.
    bool lookAgain();

    TAddressResolution resolution;
    QString addressText;
    // Above 0 while the control shows what the memory holds; it then must not write back.
    unsigned char busy = 0;
    // While a whole window is bound: each control is refreshed once all are connected, not before.
    bool refreshFollows = false;

    // -- an interface for others: nothing in this program calls these --
    virtual bool getInformation(double& value, double& minimum, double& maximum, bool& flag);
    virtual bool setInformation(const double& value);
    virtual void pasteParameters(const QDataStream& stream, unsigned extra);

protected:
    // Whether its values, or those that others set for it, may be any channel's.
    virtual bool concernsAllChannels() const { return !memAPIReady(); }

    bool undoEnable = true;
    bool uiDisabled = false;
    int defaultKind = 1;
    quint32 seen = 0; // the channels as a whole, when it was shown last; see Marks
};

// Raises the busy counter for a scope when the operation is a refresh.
class TMemSilentHelper {
public:
    TMemSilentHelper(unsigned char& busy, int operation)
        : busy(busy)
        , silent(operation == MemOperation::Refresh) {
        busy += silent;
    }
    ~TMemSilentHelper() { busy -= silent; }
    TMemSilentHelper(const TMemSilentHelper&) = delete;
    TMemSilentHelper& operator=(const TMemSilentHelper&) = delete;

private:
    unsigned char& busy;
    const bool silent;
};
