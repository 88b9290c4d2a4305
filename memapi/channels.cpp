#include "memapi/channels.h"

#include "memapi/imemapixtnd.h"

namespace channels {

bool isModel48(IMemAPI& memory) {
    IMemAPIxtnd* const extended = memory.MAPI_xtnd(nullptr);
    return extended && extended->MAPI_isModel48(nullptr);
}

QString nameOf(int channel) {
    const KindInfo& info = infoOf(channel);
    const int number = channel - info.first;
    const char* const side = number % 2 ? "R" : "L";
    switch (info.kind) {
    case StereoInput:
        return QString("%1%2%3").arg(info.name).arg(number / 2 + 1).arg(side);
    case Stereo:
        return QString("%1 %2").arg(info.name, side);
    case Mono:
        return info.name;
    default:
        return info.name + QString::number(number + 1);
    }
}

QString eachKind(const QString& input, const QString& mix, const QString& matrix, const QString& stereo) {
    return "FE" + input + ";10FE" + mix + ";08FE" + matrix + ";03FE" + stereo;
}

QString eachKind(const QString& pattern) {
    const auto of = [&](const char* kind) { return QString(pattern).replace('*', kind); };
    return eachKind(of("Input"), of("Mix"), of("Matrix"), of("Stereo"));
}

} // namespace channels
