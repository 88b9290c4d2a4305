#include "widgets/controls/headamp.h"

#include "widgets/forms/registry.h"

#include <QEvent>

namespace {

const QString kInputPatch = QStringLiteral("FEkPatchInInput/kPatchIn");
constexpr int kUnits = 16;

} // namespace

CHADial::CHADial(QWidget* parent, const char* name)
    : CDial(parent, name) {
    m_patch.setNamedAddress(kInputPatch);
    m_connected.setNamedAddress("FEkBackupInputHA/kHAConnected");
    for (CSimpleNotifier* notifier : {&m_patch, &m_connected})
        connect(notifier, &CSimpleNotifier::valueChanged, this, &CHADial::handle_patchInChange);
}

void CHADial::connectMemAPI() {
    CDial::connectMemAPI();
    if (!isBound()) return;
    memAPI->MAPI_bindProxy(&m_patch, channel);
    memAPI->MAPI_bindProxy(&m_connected, channel);
    handle_patchInChange();
}

void CHADial::handle_patchInChange(int) {
    if (!isBound()) return;
    const bool connected = m_connected.getValue() != 0;
    setVisible(connected);
    Q_EMIT changePatchIn(connected);
}

void HeadAmpLink::connectTo(IMemAPI& api, int channel) {
    m_api = &api;
    m_channel = channel;
    if (m_setups.empty()) {
        const auto follow = [&](CSimpleNotifier& notifier, const QString& address) {
            notifier.setNamedAddress(address);
            connect(&notifier, &CSimpleNotifier::valueChanged, this, &HeadAmpLink::changed);
        };
        follow(m_patch, kInputPatch);
        for (int unit = 0; unit <= kUnits; ++unit) {
            const QString address = unit == kUnits ? QStringLiteral("00kVESKAHost/kVESKAHostID")
                                                   : QString::asprintf("%02XkSetupVESKA/kVESKAPort", unit);
            follow(*m_setups.emplace_back(std::make_unique<CSimpleNotifier>()), address);
        }
    }
    api.MAPI_bindProxy(&m_patch, channel);
    for (const auto& notifier : m_setups) api.MAPI_bindProxy(notifier.get(), 0);

    if (m_base.element < 0 && !parameterName.isEmpty()) {
        const QByteArray name = parameterName.toLatin1();
        TAddressTableRecord table[] = {{name.constData()}, {}};
        if (succeeded(api.MAPI_resolveAddressTable(table)))
            m_base = {table[0].element, -1, table[0].parameter};
    }
    bool missing = true;
    Address address;
    api.MAPI_getVESKAFromInpatch(m_base.element, m_base.parameter, short(channel), &missing, &address,
                                 nullptr);
    m_address = missing ? Address() : address;
}

void HeadAmpLink::write(int value) {
    if (m_api) m_api->MAPI_setVESKAFromInpatch(m_base.element, m_base.parameter, short(m_channel), value);
}

void C48V::showValue(int value, bool force) {
    setEnabled(m_amp.found());
    COnOffButton::showValue(value != 0 ? 1 : 0, force);
}

bool C48V::storeValue(int value) { return m_amp.found() && COnOffButton::storeValue(value); }

void C48VDial::showValue(int value, bool force) {
    setEnabled(m_amp.found());
    if (m_amp.found()) {
        CDial::showValue(value, force);
    } else {
        setState(0, 0, 0);
    }
}

bool C48VDial::storeValue(int value) {
    if (m_amp.found()) m_amp.write(value);
    return m_amp.found();
}

bool C48VDial::event(QEvent* event) {
    if (event->type() == QEvent::EnabledChange || event->type() == QEvent::Polish)
        Q_EMIT enabledUpdate(isEnabled());
    return CDial::event(event);
}

FORM_CLASS(CHADial)
FORM_CLASS(C48V)
FORM_CLASS(C48VDial)

#include "moc_headamp.cpp"
