#pragma once

#include "tests/console/wire.h"

// A message as it is written down, in hexadecimal: "F0 id 10 3E ... F7". The maker's byte is called "id".
inline QByteArray bytes(QByteArray text) {
    return QByteArray::fromHex(text.replace("id", QByteArray(1, char(wire::Maker)).toHex()));
}
