#pragma once

#include "editorhost/hostobjects/facet.h"
#include "editorhost/midi/eventbuffer.h"

#include <memory>
#include <thread>

class IMemAPI;
class TInputOutput;

// Takes the host's MIDI events and delivers them to the memory on a thread of its own.
class CompIMPEventFilter final : public EditorFacet<IMPEventFilter> {
public:
    using Ports = std::vector<std::shared_ptr<TInputOutput>>;

    using EditorFacet::EditorFacet;
    ~CompIMPEventFilter() { stop(); }

    void start(IMemAPI& memory, Ports ports);
    // Ends the delivery and waits for it; never call it under the memory's lock. What is buffered is dropped.
    void stop();
    quint32 droppedEvents() const { return dropped; }

    Result FilterEvent(IHostEventSource* source, const HostEventContext* context) override;
    Result GetFilterInfo(int* a, int* b, int* c) override;
    Result SetFilterMask(int mask) override;

private:
    static constexpr std::size_t kBuffered = 1024;

    void deliver(IMemAPI& memory, const Ports& ports, std::stop_token stop);

    MPEventBuffer buffer{kBuffered};
    std::atomic<quint32> dropped = 0;
    std::mutex guard;
    std::shared_ptr<const Ports> listening; // null while stopped
    std::jthread pusher;
};
