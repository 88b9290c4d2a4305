#pragma once

#include <QDataStream>
#include <QMap>
#include <QVariant>

// Values of any type in a PersistentStream. Only invalid values, texts, rectangles, numbers, yes/no and byte
// arrays have a form there. Anything else fails the stream: on reading, because it can't come from us; on
// writing, because nobody could read it back.
namespace variantstream {

bool hasForm(const QVariant& value);
void write(QDataStream& stream, const QVariant& value);
QVariant read(QDataStream& stream);

void writeMap(QDataStream& stream, const QMap<int, QVariant>& values);
QMap<int, QVariant> readMap(QDataStream& stream);

} // namespace variantstream
