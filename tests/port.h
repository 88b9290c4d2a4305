#pragma once

#include "platform/services.h"

// The MIDI port that is chosen in the preferences; a test says what becomes of the messages.
struct TestPort : TMIDIProxyInOut {
    int read(int length, const void*, bool, bool) override { return length; }
    QUuid portIdentity(int) override { return {}; }
    Result setPorts(const QUuid*, int) override { return S_OK; }
    void setPortFlag(unsigned char) override {}
    unsigned char portFlag() override { return 0; }
};
