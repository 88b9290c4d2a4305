#include "editorhost/midi/inputoutput.h"

#include "memapi/imemapi.h"
#include "platform/online.h"

namespace {

constexpr unsigned char kSystemExclusive = 0xF0;
std::atomic<quint64> messagesSent = 0;

template <class T> ComPtr<T> ask(IUnknown* host, const IID& id) {
    ComPtr<T> face;
    if (failed(host->QueryInterface(id, face.out()))) return {};
    return face;
}

QString textOf(const HostPort& port) { return QString("%1;%2").arg(port.handle).arg(port.name); }

} // namespace

TInputOutput::TInputOutput(IMemAPI& memory, int index)
    : memory(memory)
    , index(index) {}

void TInputOutput::attachHost(IUnknown* host, IHostMidi* hostMidi, IUnknown* hostContext) {
    const std::lock_guard change(portChange);
    list = ask<IHostPortList>(host, IID_IHostPortList);
    control = ask<IHostPortControl>(host, IID_IHostPortControl);
    context = hostContext;
    {
        const std::lock_guard lock(guard);
        midi = ComPtr<IHostMidi>::share(hostMidi);
    }
    refresh();
}

void TInputOutput::detachHost() {
    std::unique_lock change(portChange);
    ComPtr<IHostMidi> released;
    std::array<OpenPort, 2> closing;
    {
        const std::lock_guard lock(guard);
        released = std::exchange(midi, {});
        closing = std::exchange(open, {});
        listed = {};
    }
    inputHandle = 0;
    for (const Row row : {Output, Input})
        if (closing[row].open && control)
            control->request(IHostPortControl::Close, row, closing[row].identity, CLSID_EditorHost, context,
                             index - 1);
    list.reset();
    control.reset();
    context = nullptr;
    change.unlock();
    loseConsole();
}

// The console that answers from now on may be another one.
void TInputOutput::loseConsole() {
    const MemLocker lock(memory); // or this might switch on again what the link has just switched off
    memory.MAPI_setOnline(memory.MAPI_online() & ~Online::Answers);
}

void TInputOutput::refresh() {
    const std::lock_guard change(portChange);
    if (!list) return;
    for (const Row row : {Input, Output}) {
        std::vector<HostPort> ports;
        if (failed(list->ports(row == Output, &ports))) continue;
        const std::lock_guard lock(guard);
        listed[row] = std::move(ports);
    }
}

void TInputOutput::reopen() {
    const QUuid current[2] = {portIdentity(Input), portIdentity(Output)};
    if (apply(current)) memory.MAPI_MPNotify({kPortsChanged});
}

int TInputOutput::read(int length, const void* data, bool a, bool b) {
    return succeeded(memory.MAPI_readMIDIFromPort(index, data, length, a, b)) ? length : 0;
}

bool TInputOutput::send(int length, const unsigned char* data) {
    if (!data || length < 1) return false;
    ComPtr<IHostMidi> to;
    HostEvent event;
    {
        const std::lock_guard lock(guard);
        if (!midi) return false;
        if (!open[Output].open) return true; // lost, or it would be sent when the port is back
        to = midi;
        event.port = open[Output].handle;
    }
    if (data[0] != kSystemExclusive) return true;
    event.number = ++messagesSent;
    event.payload = QByteArray(reinterpret_cast<const char*>(data) + 1, length - 1);
    return succeeded(to->send(event));
}

QUuid TInputOutput::portIdentity(int row) {
    const std::lock_guard lock(guard);
    return row == Input || row == Output ? open[row].identity : QUuid();
}

Result TInputOutput::setPorts(const QUuid ids[2], int) {
    if (apply(ids)) loseConsole();
    return S_OK;
}

bool TInputOutput::apply(const QUuid ids[2]) {
    const std::lock_guard change(portChange);
    const bool exchanged = apply(Output, ids[Output]);
    return apply(Input, ids[Input]) || exchanged;
}

quint32 TInputOutput::handleOf(Row row, const QUuid& identity) const {
    for (const HostPort& port : listed[row])
        if (port.identity == identity) return port.handle;
    return 0;
}

bool TInputOutput::apply(Row row, const QUuid& identity) {
    OpenPort before;
    OpenPort after{0, identity, false};
    {
        const std::lock_guard lock(guard);
        before = open[row];
        after.handle = handleOf(row, identity);
    }
    const auto request = [&](IHostPortControl::Operation operation, const QUuid& port) {
        return !control ||
               succeeded(control->request(operation, row, port, CLSID_EditorHost, context, index - 1));
    };
    const bool found = after.handle != 0;
    if (before.open && found && before.identity == identity)
        after.open = true;
    else if (before.open && found)
        after = request(IHostPortControl::Switch, identity) ? OpenPort{after.handle, identity, true} : before;
    else if (before.open)
        request(IHostPortControl::Close, before.identity);
    else if (found)
        after.open = request(IHostPortControl::Open, identity);

    const std::lock_guard lock(guard);
    open[row] = after;
    if (row == Input) inputHandle = after.open ? after.handle : 0;
    return before.open != after.open || (after.open && after.handle != before.handle);
}

QUuid TInputOutput::portByName(const QString& text, bool output) {
    const std::lock_guard lock(guard);
    for (const HostPort& port : listed[output])
        if (textOf(port) == text) return port.identity;
    return {};
}

QString TInputOutput::portName(const QUuid& identity) {
    const std::lock_guard lock(guard);
    for (const auto& ports : listed)
        for (const HostPort& port : ports)
            if (port.identity == identity) return textOf(port);
    return "<unknown port name>";
}

int TInputOutput::portCount(bool output) { return portMap(output).size(); }

TSystemMIDIMap TInputOutput::portMap(bool output) {
    const std::lock_guard lock(guard);
    TSystemMIDIMap names;
    for (const HostPort& port : listed[output]) names.insert(port.identity, textOf(port));
    return names;
}
