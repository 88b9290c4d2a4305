#include "memapi/observers.h"

#include "memapi/memproxy.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEvent>
#include <QTimer>

#include <algorithm>

namespace {
const auto Deliver = QEvent::Type(QEvent::registerEventType());
// How long observers may keep the GUI thread and the API lock before others get a turn.
constexpr int SliceMs = 10;
} // namespace

ObserverQueue::ObserverQueue(IMemAPI& api)
    : api(&api) {
    if (qApp) moveToThread(qApp->thread());
}

void ObserverQueue::refresh(TMemProxyBasic& observer) {
    std::lock_guard lock(mutex);
    if (!api) return;
    if (!observer.queue) observer.queue = shared_from_this();
    put(observer);
    wake();
}

void ObserverQueue::close() {
    std::lock_guard lock(mutex);
    api = nullptr;
    for (Item& item : waiting)
        if (item.observer) item.observer->refreshAt = 0;
    delivered += waiting.size();
    waiting.clear();
}

void ObserverQueue::put(TMemProxyBasic& observer, const QByteArray& data) {
    const bool isRefresh = data.isNull();
    if (isRefresh && observer.refreshAt) return;
    waiting.push_back({&observer, data});
    if (isRefresh)
        observer.refreshAt = delivered + waiting.size();
    else
        ++observer.dataWaiting;
}

void ObserverQueue::wake() {
    if (posted || waiting.empty()) return;
    posted = true;
    // A plain event without content: nothing in it can be outlived.
    QCoreApplication::postEvent(this, new QEvent(Deliver));
}

void ObserverQueue::drop(TMemProxyBasic& observer) {
    if (observer.refreshAt) waiting[observer.refreshAt - delivered - 1].observer = nullptr;
    observer.refreshAt = 0;
    if (!observer.dataWaiting) return;
    for (Item& item : waiting)
        if (item.observer == &observer) item.observer = nullptr;
    observer.dataWaiting = 0;
}

void ObserverQueue::forget(TMemProxyBasic& observer) {
    std::lock_guard lock(mutex);
    for (TObserverProxy* relay : observer.relays) std::erase(relay->observers, &observer);
    drop(observer);
}

bool ObserverQueue::event(QEvent* event) {
    // The event was made under the mutex; Qt's own hand-over is invisible to the thread sanitizer.
    { std::lock_guard lock(mutex); }
    if (event->type() != Deliver) return QObject::event(event);
    deliver();
    return true;
}

std::size_t ObserverQueue::end() {
    std::lock_guard lock(mutex);
    return delivered + waiting.size();
}

// Changes that came in during a delivery wait for the next turn, so that observers that change each other's
// parameters cannot hold the event loop.
ObserverQueue::Item ObserverQueue::next(std::size_t end) {
    std::lock_guard lock(mutex);
    while (delivered < end && !waiting.empty()) {
        Item item = std::move(waiting.front());
        waiting.pop_front();
        ++delivered;
        if (!item.observer) continue;
        if (item.data.isNull())
            item.observer->refreshAt = 0;
        else
            --item.observer->dataWaiting;
        return item;
    }
    return {};
}

void ObserverQueue::deliver() {
    IMemAPI* const memory = api;
    if (!memory) return;
    const std::size_t last = end();
    {
        MemLocker lock(*memory);
        if (memory->MAPI_closingDown(false) == S_OK) {
            close();
            return;
        }
        QElapsedTimer time;
        time.start();
        while (time.elapsed() < SliceMs) {
            const Item item = next(last);
            if (!item.observer) break;
            item.observer->process(
                item.data.isNull() ? nullptr : reinterpret_cast<const Q_UINT8*>(item.data.constData()), 0, 0);
        }
    }
    memory->MAPI_serviceFrequentTasks();

    std::lock_guard lock(mutex);
    posted = !waiting.empty();
    // A timer, unlike a posted event, lets the user's input through first.
    if (posted) QTimer::singleShot(0, this, [this] { deliver(); });
}

TObserverProxy::TObserverProxy(ObserverQueue& queue)
    : queue(queue.shared_from_this()) {}

TObserverProxy::~TObserverProxy() {
    std::lock_guard lock(queue->mutex);
    for (TMemProxyBasic* observer : observers) std::erase(observer->relays, this);
}

void TObserverProxy::activate(std::span<const Q_UINT8> data) {
    std::lock_guard lock(queue->mutex);
    if (observers.empty() || !queue->api) return;
    QByteArray copy; // null for a refresh
    if (!data.empty()) copy = {reinterpret_cast<const char*>(data.data()), qsizetype(data.size())};
    for (TMemProxyBasic* observer : observers) queue->put(*observer, copy);
    queue->wake();
}

void TObserverProxy::addObserver(TMemProxyBasic& observer) {
    std::lock_guard lock(queue->mutex);
    if (std::ranges::find(observers, &observer) != observers.end()) return;
    observers.push_back(&observer);
    observer.relays.push_back(this);
    observer.queue = queue;
}

void TObserverProxy::removeObserver(TMemProxyBasic& observer) {
    std::lock_guard lock(queue->mutex);
    std::erase(observers, &observer);
    std::erase(observer.relays, this);
    if (observer.relays.empty()) queue->drop(observer);
}

bool TObserverProxy::observed() const {
    std::lock_guard lock(queue->mutex);
    return !observers.empty();
}
