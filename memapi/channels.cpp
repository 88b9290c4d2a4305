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

QString eachKind(const QString& input, const QString& output) {
    const auto of = [](QString pattern, const char* kind) { return pattern.replace('*', kind); };
    return "FE" + of(input, "Input") + ";10FE" + of(output, "Mix") + ";08FE" + of(output, "Matrix") +
           ";03FE" + of(output, "Stereo");
}

} // namespace channels
