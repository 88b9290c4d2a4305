/*
 * Writes and reads QVariant values in QDataStream's own layout, limited to seven types. Writing
 * checks the type and then leaves the layout to Qt; reading takes the type number itself and picks
 * the matching reader, so an unexpected number marks the stream corrupt before Qt builds a value
 * from it. Maps are a count and pairs of id and value, and go through the same two functions.
 * Reading reports a failure only through the stream's status.
 */
#include "platform/variantstream.h"

#include "platform/persistentstream.h"

#include <QRect>

namespace {

// Type numbers of the old stream form, not of today's QMetaType: 3 is a text here, but
// QMetaType::UInt there.
enum Type : quint32 { Invalid = 0, Text = 3, Rectangle = 8, Int = 16, Unsigned = 17, Bool = 18, Bytes = 29 };

// A stream that has failed before or fails here gives an invalid variant, not a default value that
// looks real.
template <class T> QVariant readAs(QDataStream& stream) {
    T value{};
    stream >> value;
    return stream.status() == QDataStream::Ok ? QVariant(value) : QVariant();
}

} // namespace

bool variantstream::hasForm(const QVariant& value) {
    switch (value.typeId()) {
    case QMetaType::UnknownType:
    case QMetaType::QString:
    case QMetaType::QRect:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Bool:
    case QMetaType::QByteArray:
        return true;
    default:
        return false;
    }
}

void variantstream::write(QDataStream& stream, const QVariant& value) {
    Q_ASSERT(stream.version() == PersistentStream::Form);
    if (hasForm(value))
        stream << value;
    else
        stream.setStatus(QDataStream::WriteFailed);
}

QVariant variantstream::read(QDataStream& stream) {
    Q_ASSERT(stream.version() == PersistentStream::Form);
    quint32 type = 0;
    stream >> type;
    switch (type) {
    case Invalid:
        // The text is dropped but must be read, or its length would be taken for the start of the
        // next value.
        readAs<QString>(stream);
        return {}; // followed by a null text
    case Text:
        return readAs<QString>(stream);
    case Rectangle:
        return readAs<QRect>(stream);
    case Int:
        return readAs<qint32>(stream);
    case Unsigned:
        return readAs<quint32>(stream);
    case Bool:
        return readAs<bool>(stream);
    case Bytes:
        return readAs<QByteArray>(stream);
    default:
        stream.setStatus(QDataStream::ReadCorruptData);
        return {};
    }
}

void variantstream::writeMap(QDataStream& stream, const QMap<int, QVariant>& values) {
    stream << quint32(values.size());
    for (auto it = values.begin(); it != values.end(); ++it) {
        stream << qint32(it.key());
        write(stream, it.value());
    }
}

QMap<int, QVariant> variantstream::readMap(QDataStream& stream) {
    quint32 count = 0;
    stream >> count;
    QMap<int, QVariant> values;
    // A count larger than the data ends at the first failed pair; the pairs before it stay in the
    // result.
    while (count-- > 0 && stream.status() == QDataStream::Ok) {
        qint32 id = 0;
        stream >> id;
        const QVariant value = read(stream);
        if (stream.status() == QDataStream::Ok) values.insert(id, value);
    }
    return values;
}
