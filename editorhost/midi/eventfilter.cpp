#include "editorhost/midi/eventfilter.h"

#include "editorhost/midi/inputoutput.h"
#include "memapi/imemapi.h"
#include "platform/apilock.h"

#include <algorithm>

void CompIMPEventFilter::start(IMemAPI& memory, Ports ports) {
    stop();
    auto shared = std::make_shared<const Ports>(std::move(ports));
    pusher = std::jthread([this, &memory, shared](std::stop_token stop) { deliver(memory, *shared, stop); });
    const std::lock_guard lock(guard);
    listening = shared;
}

void CompIMPEventFilter::stop() {
    ApiLock::assertNoneHeld("Waiting for the delivery of MIDI events to end");
    {
        const std::lock_guard lock(guard);
        listening.reset();
    }
    pusher.request_stop();
    if (pusher.joinable()) pusher.join();
    buffer.clear();
}

Result CompIMPEventFilter::FilterEvent(IHostEventSource* source, const HostEventContext* context) {
    if (!editor.memory()) return E_FAIL;
    std::shared_ptr<const Ports> ports;
    {
        const std::lock_guard lock(guard);
        ports = listening;
    }
    if (!ports || !source || !context || !(context->flags & HostEventContext::kMidiEvents)) return S_OK;

    bool found = false;
    quint32 position = 0;
    HostEvent event;
    Result result = source->first(&found, &event, &position, IHostEventSource::kAllKinds);
    while (succeeded(result) && found) {
        const bool wanted = std::any_of(ports->begin(), ports->end(),
                                        [&](const auto& port) { return port->receivesFrom(event.port); });
        if (wanted && !buffer.push(std::exchange(event, {}))) ++dropped;
        if (position == 0) break;
        result = source->next(&found, &event, &position, IHostEventSource::kAllKinds);
    }
    return S_OK;
}

void CompIMPEventFilter::deliver(IMemAPI& memory, const Ports& ports, std::stop_token stop) {
    std::array<HostEvent, 64> batch;
    quint32 known = dropped;
    while (const std::size_t count = buffer.pop(batch, stop)) {
        {
            const MemLocker lock(memory);
            const quint32 lost = dropped;
            for (const auto& port : ports)
                if (lost != known) port->read(0, nullptr, true, false);
            known = lost;
            for (HostEvent& event : std::span(batch).first(count)) {
                if (stop.stop_requested()) return;
                const QByteArray message = std::exchange(event.payload, {});
                if (event.kind != HostEvent::kMidi) continue;
                for (const auto& port : ports)
                    if (port->receivesFrom(event.port))
                        port->read(int(message.size()), message.constData(), true, false);
            }
        }
        // In a burst the lock would be taken again before anybody who waits for it has woken up.
        if (count == batch.size()) std::this_thread::sleep_for(std::chrono::microseconds(50));
    }
}

Result CompIMPEventFilter::GetFilterInfo(int* a, int* b, int* c) {
    if (!a || !b || !c) return E_INVALIDARG;
    *a = 2;
    *b = 2;
    *c = 7;
    return S_OK;
}

Result CompIMPEventFilter::SetFilterMask(int mask) { return mask & 7 ? S_OK : E_FAIL; }
