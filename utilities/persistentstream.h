#pragma once

#include <QDataStream>
#include <QIODevice>

// The one form in which data leaves the program for files, the host's project and the clipboard.
//
// Put only numbers, texts, rectangles, byte arrays and maps of them into a QVariant: a float, a colour or a
// font is silently written as nothing.
class PersistentStream : public QDataStream {
public:
    explicit PersistentStream(QIODevice* device)
        : QDataStream(device) {
        setForm(*this);
    }
    PersistentStream(QByteArray* out, QIODevice::OpenMode mode)
        : QDataStream(out, mode) {
        setForm(*this);
    }
    explicit PersistentStream(const QByteArray& in)
        : QDataStream(in) {
        setForm(*this);
    }

    static void setForm(QDataStream& stream) {
        stream.setVersion(QDataStream::Qt_3_3);
        stream.setByteOrder(QDataStream::BigEndian);
    }
};
