#pragma once

#include "platform/services.h"

// A MIDI port that is chosen for good; a test says what becomes of the messages.
struct TestPort : TMIDIProxyInOut {
    int read(int length, const void*, bool, bool) override { return length; }
    QUuid portIdentity(int row) override { return QUuid(1, 0, 0, 0, 0, 0, 0, 0, 0, 0, uchar(row)); }
    Result setPorts(const QUuid*, int) override { return S_OK; }
    void setPortFlag(unsigned char) override {}
    unsigned char portFlag() override { return 0; }
};
