#pragma once

#include "memapi/memproxy.h"

#include <QObject>

// Follows one parameter without showing it, for code that needs the value.
class CSimpleNotifier : public QObject, public TMemProxy {
    Q_OBJECT
    Q_PROPERTY(QString namedAddress READ namedAddress WRITE setNamedAddress)
    Q_PROPERTY(bool undoEnable READ isUndoEnable WRITE setUndoEnable)
    Q_PROPERTY(int numDefaultKind READ numDefaultKind WRITE setNumDefaultKind)
    Q_PROPERTY(bool alwaysUpdate READ alwaysUpdate WRITE setAlwaysUpdate)

public:
    explicit CSimpleNotifier(QObject* parent = nullptr, const char* name = nullptr);

    // Makes a notifier that belongs to the receiver, unless one is given, and connects it to the receiver's
    // member: with valueChangedObj when the member takes a CSimpleNotifier, else with valueChanged. With a
    // channel of 0 or more it is bound and refreshed at once, else together with its owner's window.
    static CSimpleNotifier* Create(IMemAPI& api, QObject* receiver, const QString& namedAddress, int channel,
                                   const char* member, CSimpleNotifier* notifier = nullptr,
                                   void* refCon = nullptr);
    static CSimpleNotifier* Create(IMemAPI& api, QObject* receiver, const IMemAPI::TSingleAddress* address,
                                   int channel, const char* member, CSimpleNotifier* notifier = nullptr,
                                   void* refCon = nullptr);

    virtual int getValue() const;
    virtual void triggerValueChanged();
    virtual int clipWithinRange(int value) const { return value; }
    // An inactive notifier keeps its value to itself.
    virtual bool inActiveMode() const { return true; }

    void connectMemAPI() override;

    void setRefCon(void* datum) { reference = datum; }
    void* refCon() const { return reference; }
    bool alwaysUpdate() const { return emitAlways; }
    // Whether the parameter's controls are to be shown or enabled differently than at the last call.
    bool visibilityChanged();

public slots:
    void process(const Q_UINT8* data, int operation, Q_UINT32 extra) override;
    void setNamedAddress(const QString& name) override { TMemProxy::setNamedAddress(name); }
    void setUndoEnable(bool on) override { TMemProxy::setUndoEnable(on); }
    void setNumDefaultKind(int kind) override { TMemProxy::setNumDefaultKind(kind); }
    // When set, every refresh is reported, also one with the same value.
    void setAlwaysUpdate(bool on) { emitAlways = on; }
    virtual void setValue(int value);

signals:
    void valueChanged(int value);
    void valueChangedObj(int value, CSimpleNotifier* notifier);

protected:
    void begin();

    mutable int value = int(0xDEADBEEF); // no parameter holds this, so that the first refresh is a change

private:
    void report(QObject* receiver, const char* member);

    void* reference = nullptr;
    bool emitAlways = false;
    bool enabled = false;
    bool shown = false;
};

// -- an interface for others: nothing in this program uses what follows --

// A notifier with a range through which it can be stepped.
class CValueRangeProxy : public CSimpleNotifier {
    Q_OBJECT

public:
    using CSimpleNotifier::CSimpleNotifier;

    int clipWithinRange(int value) const override;
    bool inActiveMode() const override { return active; }
    // Takes the parameter's own range, unless setRange() gave one.
    void connectMemAPI() override;

public slots:
    void setLoop(bool on) { loop = on; }
    void setRange(int first, int end); // without end itself
    void decValue();
    void incValue();
    void disableActiveMode() { active = false; }
    void enableActiveMode() { active = true; }

protected:
    int minimum = 0;
    int maximum = 0;

private:
    bool active = true;
    bool rangeSet = false;
    bool loop = false;
};

// Follows the same parameter of consecutive channels. Its value is that of the first; with alwaysUpdate a
// change of any of them is reported.
class CSimpleNotifierRange : public CSimpleNotifier {
    Q_OBJECT

public:
    explicit CSimpleNotifierRange(QObject* parent = nullptr, const char* name = nullptr,
                                  int channelCount = 1);

    void connectMemAPI() override;
    void disconnectMemAPI() override;

public slots:
    // Takes effect with the next connection.
    void setChannelCount(int count) { channels = count; }

private:
    int channels;
    int connectedChannels = 0;
};

class CProxyNotifier : public CSimpleNotifierRange {
    Q_OBJECT

public:
    using CSimpleNotifierRange::CSimpleNotifierRange;
};
