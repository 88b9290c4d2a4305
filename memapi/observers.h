#pragma once

#include "memapi/imemapi.h"

#include <QByteArray>
#include <QObject>

#include <deque>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

class TMemProxyBasic;

// Brings notifications to the GUI thread.
//
// Any thread may put an observer in; a posted event then calls process() of all that wait, under the API
// lock. A refresh waits at most once per observer, the data of relays one by one and in order. When there is
// much to do, the event loop and the other threads get their turn in between.
class ObserverQueue : public QObject, public std::enable_shared_from_this<ObserverQueue> {
public:
    explicit ObserverQueue(IMemAPI& api);

    void refresh(TMemProxyBasic& observer);
    // Nothing is delivered any more. GUI thread.
    void close();

    bool event(QEvent* event) override;

private:
    friend class TMemProxyBasic;
    friend class TObserverProxy;
    struct Item {
        TMemProxyBasic* observer;
        QByteArray data; // null for a refresh
    };

    // These three are called with the mutex held.
    void put(TMemProxyBasic& observer, const QByteArray& data = {});
    void wake();
    void drop(TMemProxyBasic& observer);

    void forget(TMemProxyBasic& observer);
    void deliver();
    std::size_t end();
    Item next(std::size_t end);

    IMemAPI* api;
    std::mutex mutex; // a leaf; also guards who observes which relay
    std::deque<Item> waiting;
    std::size_t delivered = 0; // items that have left the queue since the start
    bool posted = false;
};

// Tells the observers of one parameter, or those of other data of the console. Relays of parameters belong to
// the memory's registry; others may be made on their own and tell their observers in the same way.
class TObserverProxy {
public:
    explicit TObserverProxy(ObserverQueue& queue);
    virtual ~TObserverProxy();
    TObserverProxy(const TObserverProxy&) = delete;
    TObserverProxy& operator=(const TObserverProxy&) = delete;

    // From any thread. Without data each observer refreshes itself; data is copied and delivered as it is.
    virtual void activate(std::span<const Q_UINT8> data = {});

    // GUI thread. An observer is told once, however often it was added.
    void addObserver(TMemProxyBasic& observer);
    void removeObserver(TMemProxyBasic& observer);
    bool observed() const;

private:
    friend class ObserverQueue;
    const std::shared_ptr<ObserverQueue> queue;
    std::vector<TMemProxyBasic*> observers;
};
