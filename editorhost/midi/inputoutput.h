#pragma once

#include "platform/host.h"
#include "platform/services.h"

#include <array>
#include <atomic>
#include <mutex>

class IMemAPI;

// The memory's MIDI port: an input and an output of the host, opened by identity. It lives as long as the
// memory, so that a thread which is about to send never meets a deleted port; without a host it refuses.
class TInputOutput final : public TMIDIProxyInOut, public IMIDIPortAccessor {
public:
    TInputOutput(IMemAPI& memory, int index);

    // The context is handed to the host with every request.
    void attachHost(IUnknown* host, IHostMidi* midi, IUnknown* context);
    // Closes both ports.
    void detachHost();
    // Lists the host's ports anew.
    void refresh();
    // Opens or closes what the last refresh brought or took.
    void reopen();
    bool receivesFrom(quint32 port) const { return port != 0 && port == inputHandle; }

    int read(int length, const void* data, bool a, bool b) override;
    bool send(int length, const unsigned char* data) override;
    QUuid portIdentity(int row) override;
    Result setPorts(const QUuid ids[2], int index) override;
    void setPortFlag(unsigned char flag) override { portFlagValue = flag; }
    unsigned char portFlag() override { return portFlagValue; }

    QUuid portByName(const QString& text, bool output) override;
    QString portName(const QUuid& identity) override;
    int portCount(bool output) override;
    TSystemMIDIMap portMap(bool output) override;

private:
    enum Row { Input, Output };
    struct OpenPort {
        quint32 handle = 0;
        QUuid identity;
        bool open = false;
    };

    // Whether one of them is another now.
    bool apply(const QUuid ids[2]);
    bool apply(Row row, const QUuid& identity);
    void loseConsole();
    quint32 handleOf(Row row, const QUuid& identity) const;

    IMemAPI& memory;
    const int index;
    std::atomic<unsigned char> portFlagValue = 0;
    std::atomic<quint32> inputHandle = 0;

    // Held only for copying, never while calling the host.
    mutable std::mutex guard;
    ComPtr<IHostMidi> midi;
    std::array<OpenPort, 2> open;
    std::array<std::vector<HostPort>, 2> listed;

    // Held while the host lists, opens or closes ports for one thread; taken before the other.
    std::recursive_mutex portChange;
    ComPtr<IHostPortList> list;
    ComPtr<IHostPortControl> control;
    IUnknown* context = nullptr; // the editor, which owns this port
};
