#pragma once

#include <QDataStream>
#include <QIODevice>

// The one form in which data leaves the program for files, the host's project and the clipboard: big-endian,
// and the same with every version of the toolkit. For values of any type see variantstream.
class PersistentStream : public QDataStream {
public:
    explicit PersistentStream(QIODevice* device)
        : QDataStream(device) {
        setForm();
    }
    PersistentStream(QByteArray* out, QIODevice::OpenMode mode)
        : QDataStream(out, mode) {
        setForm();
    }
    explicit PersistentStream(const QByteArray& in)
        : QDataStream(in) {
        setForm();
    }

    static constexpr Version Form = Qt_3_3;

private:
    void setForm() {
        setVersion(Form);
        setByteOrder(BigEndian);
    }
};
