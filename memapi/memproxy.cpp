#include "memapi/memproxy.h"

#include "memapi/marks.h"
#include "memapi/observers.h"
#include "memapi/stdimemapi.h"
#include "memapi/undostep.h"

#include <QWidget>

TMemProxyBasic::~TMemProxyBasic() {
    if (queue) queue->forget(*this);
}

Result MAPI_postObserverEvent(IMemAPI* api, TMemProxyBasic* proxy) {
    if (!api || !proxy || api->MAPI_closingDown(false) == S_OK) return S_OK;
    if (auto* base = dynamic_cast<StdIMemAPI*>(api)) base->observerQueue().refresh(*proxy);
    return S_OK;
}

void TMemProxy::disconnectMemAPI() {
    if (connected && isBound())
        memAPI->MAPI_unregisterObserver(this, observerKey(element, parameter, channel));
    connected = false;
}

void TMemProxy::copyParameters(QDataStream& stream, unsigned extra) {
    process(reinterpret_cast<const Q_UINT8*>(&stream), MemOperation::Copy, extra);
}

void TMemProxy::pasteParameters(const QDataStream& stream, unsigned extra) {
    process(reinterpret_cast<const Q_UINT8*>(&stream), MemOperation::Paste, extra);
}

void TMemProxy::reset2defaults(unsigned extra) { process(nullptr, MemOperation::Defaults, extra); }

void TMemProxy::reset2AltDefaults(unsigned extra) {
    process(nullptr, MemOperation::AlternativeDefaults, extra);
}

bool TMemProxy::getInformation(double& value, double& minimum, double& maximum, bool& flag) {
    if (!isBound()) return false;
    value = memAPI->MAPI_getValue(element, parameter, channel, 0, nullptr);
    minimum = memAPI->MAPI_minValue(element, parameter, channel, nullptr);
    maximum = memAPI->MAPI_maxValue(element, parameter, channel, nullptr);
    flag = true;
    return true;
}

bool TMemProxy::setInformation(const double& value) {
    if (!isBound()) return false;
    const UserAct act(*this);
    memAPI->MAPI_setValue(element, parameter, channel, int(value), memAPI->MAPI_allChangeKinds(nullptr), 1);
    return true;
}

void TMemProxy::applyConnection(int) {
    QWidget* widget = disableAutoHide() ? nullptr : dynamic_cast<QWidget*>(this);
    if (connected) {
        if (widget) widget->show();
        connectMemAPI();
    } else if (widget && !namedAddress().isEmpty()) {
        widget->hide();
    }
}

void TMemProxy::setNamedAddress(const QString& name) {
    addressText = name;
    disconnectMemAPI();
    resolution.clear();
    if (memAPI) memAPI->MAPI_resolveNamedAddress(&resolution, &name);
}

void TMemProxy::setMemAPIaddress(short newElement, short newParameter, short newChannel) {
    disconnectMemAPI();
    element = newElement;
    parameter = newParameter;
    if (newChannel != -1) channel = newChannel;
}

bool TMemProxy::hasLost() const {
    if (!memAPI || !seen) return false;
    const MemLocker lock(*memAPI);
    const Marks* const marks = Marks::of(*memAPI);
    if (!marks || marks->channelsAsAWhole() == seen) return false;
    return concernsAllChannels() || marks->isOthersSince(paramAddress(element, parameter, channel), seen);
}

bool TMemProxy::lookAgain() {
    if (!memAPI) return false;
    const MemLocker lock(*memAPI);
    const Marks* const marks = Marks::of(*memAPI);
    if (!marks || marks->channelsAsAWhole() == seen) return false;
    const bool lost = hasLost();
    seen = marks->channelsAsAWhole();
    return lost;
}

void TMemProxy::setWidgetShowState(QWidget* widget) {
    if (!widget || !memAPI) return;
    bool shown = true;
    bool enabled = true;
    if (memAPI->MAPI_getIndParamEditState(element, parameter, channel, shown, enabled) != S_OK) return;
    if (widget->isEnabled() != enabled) widget->setEnabled(enabled);
    widget->setVisible(shown);
}
