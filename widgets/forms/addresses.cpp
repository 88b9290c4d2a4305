#include "widgets/forms/addresses.h"

namespace forms {

QString eachKind(const QString& input, const QString& mix, const QString& matrix, const QString& stereo) {
    return "FE" + input + ";10FE" + mix + ";08FE" + matrix + ";03FE" + stereo;
}

QString eachKind(const QString& pattern) {
    const auto of = [&](const char* kind) { return QString(pattern).replace('*', kind); };
    return eachKind(of("Input"), of("Mix"), of("Matrix"), of("Stereo"));
}

} // namespace forms
