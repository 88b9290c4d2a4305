/*
 * Plays the host for code that asks for ports, sends events or wants to hear of changes. Requests
 * and sent events are kept for the test to compare, and a listener that signs up through the
 * connection point is stored in sink, where the test can call it. Neither class deletes itself
 * when released, so the test owns both.
 */
#pragma once

#include "platform/host.h"

#include <mutex>

// A host with a list of ports that a test changes, keeping every request and message.
class FakeHost final : public IHostPortList,
                       public IHostPortControl,
                       public IHostMidi,
                       public IConnectionPointContainer,
                       public IConnectionPoint {
public:
    // Compared member by member; the other arguments of a request aren't kept.
    struct Request {
        Operation operation;
        int row;
        QUuid port;
        bool operator==(const Request&) const = default;
    };

    // Several bases lead to IUnknown, so a plain conversion would be ambiguous. This settles on
    // one of them.
    IUnknown* unknown() { return static_cast<IHostPortList*>(this); }

    Result QueryInterface(const IID& id, void** out) override {
        *out = nullptr;
        if (id == IID_IHostPortList) *out = static_cast<IHostPortList*>(this);
        if (id == IID_IHostPortControl) *out = static_cast<IHostPortControl*>(this);
        if (id == IID_IConnectionPointContainer) *out = static_cast<IConnectionPointContainer*>(this);
        return *out ? S_OK : E_NOINTERFACE;
    }
    std::int32_t AddRef() override { return references.add(); }
    std::int32_t Release() override { return references.drop(); }

    // False picks the inputs at index 0, true the outputs at index 1.
    Result ports(bool outputs, std::vector<HostPort>* out) override {
        *out = listed[outputs];
        return S_OK;
    }
    Result request(Operation operation, int row, const QUuid& port, const GUID&, IUnknown*, int) override {
        // Kept even when the answer is a refusal.
        requests.push_back({operation, row, port});
        return refuse ? E_FAIL : S_OK;
    }
    Result send(const HostEvent& event) override {
        // Events may come from another thread, so a test reading sent while that runs has to take
        // guard as well.
        const std::lock_guard lock(guard);
        sent.push_back(event);
        return S_OK;
    }
    Result FindConnectionPoint(const IID& id, IConnectionPoint** point) override {
        *point = this;
        return id == IID_IMPNotificationSink ? S_OK : E_FAIL;
    }
    Result Advise(IUnknown* newSink, quint32* cookie) override {
        // Kept without a reference, so the listener must live until it signs off with the cookie
        // 7.
        sink = static_cast<IMPNotificationSink*>(newSink);
        *cookie = 7;
        return S_OK;
    }
    Result Unadvise(quint32 cookie) override {
        if (cookie == 7) sink = nullptr;
        return S_OK;
    }

    std::vector<HostPort> listed[2] = {{{11, {}, "In"}}, {{12, {}, "Out"}}};
    std::vector<Request> requests;
    bool refuse = false;
    IMPNotificationSink* sink = nullptr;
    std::mutex guard;
    std::vector<HostEvent> sent;
    RefCount references;
};

// Hands out some events, one after the other.
class FakeEvents final : public IHostEventSource {
public:
    explicit FakeEvents(std::vector<HostEvent> events)
        : events(std::move(events)) {}

    Result QueryInterface(const IID&, void**) override { return E_NOINTERFACE; }
    std::int32_t AddRef() override { return 2; }
    std::int32_t Release() override { return 1; }
    Result first(bool* found, HostEvent* event, quint32* position, quint32 kinds) override {
        // Starts over, so one source can be read repeatedly.
        taken = 0;
        return next(found, event, position, kinds);
    }
    // The position is the index of the event to come, or 0 after the last. Two events give 1, then
    // 0; a further call finds nothing and leaves the event untouched.
    Result next(bool* found, HostEvent* event, quint32* position, quint32) override {
        *found = taken < events.size();
        if (*found) *event = events[taken++];
        *position = taken < events.size() ? quint32(taken) : 0;
        return S_OK;
    }

    std::size_t taken = 0;

private:
    std::vector<HostEvent> events;
};
