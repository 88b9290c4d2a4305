#include "host/editor/hostobject.h"

#include "platform/appserver.h"

#include <utility>

namespace {

constexpr quint32 kSinkCookie = 1;
constexpr char kStartOfMessage = '\xF0';

// A port keeps its identity over restarts, so that a project finds it again.
QUuid identityOf(MidiBackend::Direction direction, const QString& name) {
    static constexpr QUuid ports = uuid(0x1B5D7C52, 0x90E4, 0x4F0B, 0xA3C6, 0x2E8D416FB97A);
    return QUuid::createUuidV5(ports, (direction == MidiBackend::Input ? "in:" : "out:") + name);
}

// The one message that the back end has just received.
class ReceivedMessage final : public IHostEventSource {
public:
    explicit ReceivedMessage(HostEvent event)
        : event(std::move(event)) {}

    Result QueryInterface(const IID&, void** out) override {
        *out = nullptr;
        return E_NOINTERFACE;
    }
    // The event lives as long as the call that hands it over, so references aren't counted.
    std::int32_t AddRef() override { return 1; }
    std::int32_t Release() override { return 1; }

    Result first(bool* found, HostEvent* out, quint32* position, quint32 kinds) override {
        *found = event.kind & kinds;
        if (*found) *out = std::move(event);
        *position = 0;
        return S_OK;
    }
    Result next(bool* found, HostEvent*, quint32* position, quint32) override {
        *found = false;
        *position = 0;
        return S_OK;
    }

private:
    HostEvent event;
};

} // namespace

HostObject::HostObject(std::unique_ptr<MidiBackend> backend)
    : midi(std::move(backend)) {
    midi->onMessage = [this](const QByteArray& message) { received(message); };
    midi->onPortsChanged = [this] {
        // Looked up here, as a port that has gone may be back before anybody else looks.
        const Names there{midi->ports(MidiBackend::Input), midi->ports(MidiBackend::Output)};
        postToGui(&guiContext, [this, there] {
            renewHandles(there);
            tellPortsChanged();
        });
    };
}

// ---- ports

void HostObject::choose(const QString& input, const QString& output) {
    const QString names[] = {input, output};
    for (const Direction direction : {MidiBackend::Input, MidiBackend::Output}) {
        if (choice[direction] == names[direction]) continue;
        choice[direction] = names[direction];
        if (opened[direction] == QUuid()) open(direction, names[direction]);
    }
    tellPortsChanged();
}

QString HostObject::chosen(Direction direction) const { return choice[direction]; }

bool HostObject::chosenIsThere(Direction direction) const {
    return !choice[direction].isEmpty() && midi->ports(direction).contains(choice[direction]);
}

quint32 HostObject::handleOf(Direction direction, const QString& name) {
    const auto [known, isNew] = handles.try_emplace({direction, name}, lastHandle + 1);
    lastHandle += isNew;
    return known->second;
}

// A port that comes back gets another handle: nobody knows what is connected to it now.
void HostObject::renewHandles(const Names& there) {
    std::erase_if(handles, [&](const auto& known) {
        const auto& [direction, name] = known.first;
        return !there[std::size_t(direction)].contains(name);
    });
    for (const Direction direction : {MidiBackend::Input, MidiBackend::Output}) {
        if (!opened[direction]) continue;
        const QString name = nameOf(direction, *opened[direction]);
        if (openHandle[direction] != handleOf(direction, name)) open(direction, name);
    }
}

Result HostObject::ports(bool outputs, std::vector<HostPort>* out) {
    const Direction direction = outputs ? MidiBackend::Output : MidiBackend::Input;
    out->clear();
    if (chosenIsThere(direction))
        out->push_back({handleOf(direction, choice[direction]), QUuid(), choice[direction]});
    for (const QString& name : midi->ports(direction))
        out->push_back({handleOf(direction, name), identityOf(direction, name), name});
    return S_OK;
}

QString HostObject::nameOf(Direction direction, const QUuid& identity) const {
    if (identity.isNull()) return choice[direction];
    for (const QString& name : midi->ports(direction))
        if (identityOf(direction, name) == identity) return name;
    return {};
}

bool HostObject::open(Direction direction, const QString& name) {
    // Set before opening, since messages may come at once.
    openHandle[direction] = handleOf(direction, name);
    if (!name.isEmpty() && midi->open(direction, name)) return true;
    openHandle[direction] = 0;
    midi->close(direction);
    return false;
}

Result HostObject::request(Operation operation, int row, const QUuid& port, const GUID&, IUnknown*, int) {
    if (row != MidiBackend::Input && row != MidiBackend::Output) return E_INVALIDARG;
    const auto direction = Direction(row);
    switch (operation) {
    case Close:
        opened[row].reset();
        openHandle[row] = 0;
        midi->close(direction);
        return S_OK;
    case Open:
    case Switch: {
        const QString name = nameOf(direction, port);
        if (name.isEmpty() || !open(direction, name)) {
            // A refused switch leaves the old port in force.
            if (operation == Switch && opened[row]) open(direction, nameOf(direction, *opened[row]));
            return E_FAIL;
        }
        opened[row] = port;
        return S_OK;
    }
    }
    return E_INVALIDARG;
}

void HostObject::tellPortsChanged() {
    if (sink) sink->Notify({kPortsChanged});
}

// ---- messages

Result HostObject::send(const HostEvent& event) {
    if (event.kind != HostEvent::kMidi || !event.port || event.port != openHandle[MidiBackend::Output])
        return E_FAIL;
    return midi->send(kStartOfMessage + event.payload) ? S_OK : E_FAIL;
}

void HostObject::received(const QByteArray& message) {
    const std::lock_guard lock(delivering);
    if (!filter) return;
    ReceivedMessage source({.port = openHandle[MidiBackend::Input], .payload = message.sliced(1)});
    const HostEventContext context;
    filter->FilterEvent(&source, &context);
}

void HostObject::deliverTo(IMPEventFilter* newFilter) {
    auto old = ComPtr<IMPEventFilter>::share(newFilter);
    const std::lock_guard lock(delivering);
    std::swap(filter, old);
}

// ---- interfaces

Result HostObject::QueryInterface(const IID& id, void** out) {
    *out = nullptr;
    if (id == IID_IUnknown || id == IID_IHostPortList)
        *out = static_cast<IHostPortList*>(this);
    else if (id == IID_IHostPortControl)
        *out = static_cast<IHostPortControl*>(this);
    else if (id == IID_IConnectionPointContainer)
        *out = static_cast<IConnectionPointContainer*>(this);
    else if (id == IID_IConnectionPoint)
        *out = static_cast<IConnectionPoint*>(this);
    else
        return E_NOINTERFACE;
    AddRef();
    return S_OK;
}

Result HostObject::FindConnectionPoint(const IID& id, IConnectionPoint** point) {
    *point = nullptr;
    if (id != IID_IMPNotificationSink) return E_NOINTERFACE;
    *point = this;
    AddRef();
    return S_OK;
}

Result HostObject::Advise(IUnknown* newSink, quint32* cookie) {
    *cookie = 0;
    if (const Result r = newSink->QueryInterface(IID_IMPNotificationSink, sink.out()); failed(r)) return r;
    *cookie = kSinkCookie;
    return S_OK;
}

Result HostObject::Unadvise(quint32 cookie) {
    if (cookie != kSinkCookie || !sink) return E_INVALIDARG;
    sink.reset();
    return S_OK;
}
