#pragma once

#include "console/link/corvanimemapi.h"
#include "platform/services.h"

// The memory after power-up.
struct FreshMemory : CMixerMemory {
    FreshMemory() {
        Init();
        Reset(true);
    }
};

// Takes everything at once, as a fast port would.
class FastPort : public TMIDIProxyInOut {
public:
    int read(int length, const void*, bool, bool) override { return length; }
    bool send(int, const unsigned char*) override { return true; }
    QUuid portIdentity(int) override { return {}; }
    Result setPorts(const QUuid*, int) override { return S_OK; }
    void setPortFlag(unsigned char) override {}
    unsigned char portFlag() override { return 0; }
};

// The memory as it runs in the editor.
class Running {
public:
    Running() { api->MAPI_associate(&port, nullptr, 0, nullptr); }
    ~Running() {
        api->MAPI_associate(nullptr, nullptr, 0, nullptr);
        api->Release();
    }

    CorvanIMemAPI* const api = new CorvanIMemAPI;

private:
    FastPort port;
};
