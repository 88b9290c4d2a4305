#pragma once

#include <QDataStream>
#include <QMap>
#include <QVariant>

// Values as files and projects keep them: big-endian, in a form that never changes with the toolkit's
// version. Only invalid values, texts, rectangles, numbers, yes/no and byte arrays have one. Anything else
// fails the stream: on reading, because it can't come from us; on writing, because nobody could read it back.
namespace variantstream {

inline constexpr QDataStream::Version kVersion = QDataStream::Qt_3_3;

bool hasForm(const QVariant& value);
void write(QDataStream& stream, const QVariant& value);
QVariant read(QDataStream& stream);

void writeMap(QDataStream& stream, const QMap<int, QVariant>& values);
QMap<int, QVariant> readMap(QDataStream& stream);

} // namespace variantstream
