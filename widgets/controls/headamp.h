#pragma once

#include "memapi/simplenotifier.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/onoffbutton.h"

#include <memory>
#include <vector>

// The gain dial of the external head amp that is connected to a channel; hidden while there is none.
class CHADial : public CDial {
    Q_OBJECT

public:
    explicit CHADial(QWidget* parent = nullptr, const char* name = nullptr);

    void connectMemAPI() override;

public Q_SLOTS:
    void handle_patchInChange(int = 0);

Q_SIGNALS:
    void changePatchIn(bool connected);

private:
    CSimpleNotifier m_patch;
    CSimpleNotifier m_connected;
};

// -- an interface for others: nothing in this program uses what follows --

// Finds the head amp behind a channel's input patch, and tells when it may be another one.
class HeadAmpLink : public QObject {
    Q_OBJECT

public:
    using Address = IMemAPI::TSingleBaseAddress;

    // The head-amp parameter, "kModule/kParameter", that is looked for.
    QString parameterName;

    // Looks the head amp up for an input channel; from then on `changed` is emitted.
    void connectTo(IMemAPI& api, int channel);
    void write(int value);

    bool found() const { return m_address.element >= 0; }
    const Address& address() const { return m_address; }

Q_SIGNALS:
    void changed();

private:
    IMemAPI* m_api = nullptr;
    int m_channel = -1;
    Address m_base;
    Address m_address;
    CSimpleNotifier m_patch;
    std::vector<std::unique_ptr<CSimpleNotifier>> m_setups; // of the units
};

// A control for a parameter of the head amp behind the channel's input patch. It is disabled while there is
// none.
template <class Control> class HeadAmpControl : public Control {
public:
    explicit HeadAmpControl(QWidget* parent = nullptr, const char* name = nullptr)
        : Control(parent, name) {
        QObject::connect(&m_amp, &HeadAmpLink::changed, this, [this] { connectMemAPI(); });
    }

    const QString& xtraInfo() const { return m_amp.parameterName; }
    void setXtraInfo(const QString& name) { m_amp.parameterName = name; }
    void connectMemAPI() override {
        if (this->isBound()) m_amp.connectTo(*this->memAPI, this->channel);
        Control::connectMemAPI();
    }

protected:
    HeadAmpLink::Address shownAddress() const override { return m_amp.address(); }
    std::vector<HeadAmpLink::Address> observed() const override {
        return m_amp.found() ? Control::observed() : std::vector<HeadAmpLink::Address>();
    }

    HeadAmpLink m_amp;
};

// Phantom power.
class C48V : public HeadAmpControl<COnOffButton> {
    Q_OBJECT
    Q_PROPERTY(QString xtraInfo READ xtraInfo WRITE setXtraInfo)

public:
    using HeadAmpControl::HeadAmpControl;

protected:
    int onValue() const override { return boolClipValue() ? boolClipValue() : 1; }
    void showValue(int value, bool force) override;
    bool storeValue(int value) override;
};

// Any other parameter.
class C48VDial : public HeadAmpControl<CDial> {
    Q_OBJECT
    Q_PROPERTY(QString xtraInfo READ xtraInfo WRITE setXtraInfo)

public:
    using HeadAmpControl::HeadAmpControl;

Q_SIGNALS:
    void enabledUpdate(bool enabled);

protected:
    void showValue(int value, bool force) override;
    bool storeValue(int value) override;
    bool event(QEvent* event) override;
};
