#pragma once

#include "host/midi/midibackend.h"
#include "platform/host.h"

#include <QObject>

#include <array>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

// What the editor sees of this program: the MIDI ports, the way out for its messages, and the notice that
// ports have changed. It outlives every editor, so references are only counted.
class HostObject final : public IHostPortList,
                         public IHostPortControl,
                         public IHostMidi,
                         public IConnectionPointContainer,
                         public IConnectionPoint {
public:
    using Direction = MidiBackend::Direction;

    explicit HostObject(std::unique_ptr<MidiBackend> midi);

    // False, with the reason in trouble(), when there is no way to the outside.
    bool start() { return midi->start(); }

    IUnknown* unknown() { return static_cast<IHostPortList*>(this); }

    // The ports of the set-up, by name; the editor opens them unless a project names others.
    void choose(const QString& input, const QString& output);
    QString chosen(Direction direction) const;
    QStringList portNames(Direction direction) const { return midi->ports(direction); }
    bool chosenIsThere(Direction direction) const;
    bool isOneConsole() const { return midi->isOneConsole(); }
    QString trouble() const { return midi->trouble(); }

    // Gets what the console sends, on the back end's thread. Null stops it; nothing is delivered any more
    // once the call has returned.
    void deliverTo(IMPEventFilter* filter);

    Result QueryInterface(const IID& id, void** out) override;
    std::int32_t AddRef() override { return references.add(); }
    std::int32_t Release() override { return references.drop(); }

    Result ports(bool outputs, std::vector<HostPort>* out) override;
    Result request(Operation operation, int row, const QUuid& port, const GUID& client, IUnknown* context,
                   int index) override;
    Result send(const HostEvent& event) override;
    Result FindConnectionPoint(const IID& id, IConnectionPoint** point) override;
    Result Advise(IUnknown* sink, quint32* cookie) override;
    Result Unadvise(quint32 cookie) override;

private:
    using Names = std::array<QStringList, 2>; // by direction

    void received(const QByteArray& message);
    void tellPortsChanged();
    quint32 handleOf(Direction direction, const QString& name);
    void renewHandles(const Names& there);
    QString nameOf(Direction direction, const QUuid& identity) const;
    bool open(Direction direction, const QString& name);

    RefCount references;
    QString choice[2];
    // The ports that the editor has open: null means the chosen one.
    std::optional<QUuid> opened[2];
    std::map<std::pair<int, QString>, quint32> handles;
    quint32 lastHandle = 0;
    std::atomic<quint32> openHandle[2] = {};
    std::mutex delivering;
    ComPtr<IMPEventFilter> filter;
    ComPtr<IMPNotificationSink> sink;
    QObject guiContext;                // cuts off what is still posted when this object ends
    std::unique_ptr<MidiBackend> midi; // last, so that its threads end first
};
