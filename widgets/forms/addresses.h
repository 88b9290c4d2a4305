#pragma once

#include <QString>

// Named addresses of controls that serve several kinds of channels.
namespace forms {

// The bound instance of one module for each kind of channel: inputs, mixes, matrices, stereo and mono.
QString eachKind(const QString& input, const QString& mix, const QString& matrix, const QString& stereo);

// The same where only the kind's name differs, which "*" stands for: "k*EQ/kEQOn".
QString eachKind(const QString& pattern);

} // namespace forms
