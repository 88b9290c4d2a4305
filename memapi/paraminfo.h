#pragma once

#include "memapi/memproxy.h"

#include <QDataStream>

// One value as it is copied and pasted between controls.
struct TParamInfo {
    qint16 element = -1;
    qint16 channel = -1;
    qint16 parameter = -1;
    qint32 value = 0;
};

struct TParamInfoWriter : TParamInfo {
    TParamInfoWriter(const TParamInfo& info, QDataStream* stream)
        : TParamInfo(info) {
        if (stream) write(*stream);
    }
    // A negative parameter stands for the proxy's own.
    TParamInfoWriter(const TMemProxy& proxy, int value, QDataStream* stream, short parameter = -1)
        : TParamInfoWriter({proxy.element, proxy.channel, parameter < 0 ? proxy.parameter : parameter, value},
                           stream) {}

    void write(QDataStream& stream) const { stream << channel << element << parameter << value; }
};

struct TParamInfoReader : TParamInfo {
    explicit TParamInfoReader(QDataStream* stream) {
        if (stream) read(*stream);
    }

    // Whether a whole record was there.
    bool read(QDataStream& stream) {
        stream >> channel >> element >> parameter >> value;
        return valid = stream.status() == QDataStream::Ok;
    }

    bool valid = false;
};
