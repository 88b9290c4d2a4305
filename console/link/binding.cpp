#include "console/link/corvanimemapi.h"

#include "console/link/address/namedaddress.h"
#include "console/link/document.h"
#include "console/link/selections.h"
#include "memapi/memproxy.h"
#include "platform/appserver.h"
#include "platform/workspace.h"

#include <QSignalBlocker>
#include <QWidget>

namespace {

constexpr int kOrdinaryChannels = 48; // what an unknown module is taken to have

// The children first, as they were made; then the object itself, when it is bound to the memory.
template <class Visit> void forEachProxy(QObject* object, const Visit& visit) {
    const QObjectList children = object->children(); // a copy: a visit may add more
    for (QObject* child : children) forEachProxy(child, visit);
    if (auto* proxy = dynamic_cast<TMemProxy*>(object)) visit(*object, *proxy);
}

void refresh(TMemProxy& proxy) {
    ++proxy.busy;
    proxy.process(nullptr, MemOperation::Refresh, 1);
    --proxy.busy;
}

} // namespace

Result CorvanIMemAPI::MAPI_resolveNamedAddress(TAddressResolution* out, const QString* name) {
    *out = resolveNamedAddress(*name, [this](short element, short parameter) {
        if (element == 0) return kOrdinaryChannels;
        if (isChannelSelection(element, parameter)) return MAPI_maxValue(element, parameter, 0, nullptr);
        return int(MAPI_numChannels(element, nullptr));
    });
    return S_OK;
}

Result CorvanIMemAPI::MAPI_resolveAddressTable(TAddressTableRecord* table) {
    if (!table) return E_FAIL;
    for (; table->name && table->element == -1; ++table) {
        const FoundParameter found = findParameter(table->name);
        table->element = found.element;
        table->parameter = found.parameter;
    }
    return S_OK;
}

Result CorvanIMemAPI::MAPI_bindProxy(TMemProxy* proxy, int channel) {
    static const QString resolved = QStringLiteral("VOID");
    if (channel < 0) return E_FAIL;
    const ApiLocker lock(mutex());
    proxy->memAPI = this;
    undo.endRun(proxy);
    if (proxy->connected) proxy->disconnectMemAPI();
    if (QObject* const object = dynamic_cast<QObject*>(proxy); object && !proxy->eventFilterInstalled) {
        object->installEventFilter(documentObject);
        proxy->eventFilterInstalled = true;
    }
    if (proxy->resolution.empty() && !proxy->addressText.isEmpty()) {
        const auto [known, isNew] = resolutions.try_emplace(proxy->addressText);
        if (isNew) MAPI_resolveNamedAddress(&known->second, &proxy->addressText);
        proxy->resolution = known->second;
        if (!proxy->resolution.empty()) proxy->addressText = resolved;
    }
    if (const auto address = addressOnChannel(proxy->resolution, channel)) {
        static_cast<TSingleAddress&>(*proxy) = *address;
        proxy->connected = true;
    }
    proxy->applyConnection(channel);
    return S_OK;
}

Result CorvanIMemAPI::MAPI_bindChannel(QObject* root, int channel) {
    if (!root || MAPI_closingDown(false) == S_OK) return S_OK;
    const ApiLocker lock(mutex());
    // No control may report a value, and no signal may reach one, before all show the new channel.
    std::vector<QPointer<QObject>> blocked;
    {
        const QSignalBlocker documentBlocker(documentObject);
        forEachProxy(root, [&](QObject& object, TMemProxy&) {
            if (!object.blockSignals(true)) blocked.emplace_back(&object);
        });
        forEachProxy(root, [&](QObject&, TMemProxy& proxy) {
            ++proxy.busy;
            proxy.refreshFollows = true;
            MAPI_bindProxy(&proxy, channel);
            proxy.refreshFollows = false;
            --proxy.busy;
        });
    }
    for (const QPointer<QObject>& object : blocked)
        if (object) object->blockSignals(false);
    forEachProxy(root, [](QObject&, TMemProxy& proxy) { refresh(proxy); });
    return S_OK;
}

Result CorvanIMemAPI::MAPI_forceRecursiveUpdate(QWidget* root) {
    {
        const std::lock_guard lock(refreshMutex);
        const bool waiting = refreshAll || !refreshRoots.empty();
        if (root)
            refreshRoots.emplace_back(root);
        else
            refreshAll = true;
        if (waiting) return S_OK;
    }
    postToGui(documentObject, [this] { refreshPending(); });
    return S_OK;
}

void CorvanIMemAPI::refreshPending() {
    std::vector<QPointer<QWidget>> roots;
    {
        const std::lock_guard lock(refreshMutex);
        roots.swap(refreshRoots);
        if (std::exchange(refreshAll, false)) {
            roots.clear();
            if (const QWorkspace* const workspace = MAPI_workspace(nullptr))
                for (QWidget* window : workspace->windowList(QMdiArea::StackingOrder))
                    roots.emplace_back(window);
        }
    }
    if (MAPI_closingDown(false) == S_OK) return;
    const ApiLocker lock(mutex());
    for (const QPointer<QWidget>& root : roots)
        if (root) forEachProxy(root, [](QObject&, TMemProxy& proxy) { refresh(proxy); });
}
