#pragma once

#include <QtGlobal>

// The slot "process(const Q_UINT8*,int,Q_UINT32)" is found by its text, so every library spells its types
// alike.
using Q_UINT8 = quint8;
using Q_UINT32 = quint32;
