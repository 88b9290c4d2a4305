#include "editorhost/windows/windowlist.h"

#include "platform/variantstream.h"

#include <algorithm>

namespace {

constexpr std::size_t kMostWindows = 1000;
constexpr int kFarthest = 16384;

// No workspace is larger; a window beyond could never be reached.
QRect reachable(const QRect& place) {
    // The size of a damaged one may be larger than any number.
    const auto limited = [](const QPoint& corner) {
        return QPoint(std::clamp(corner.x(), -kFarthest, 2 * kFarthest),
                      std::clamp(corner.y(), -kFarthest, 2 * kFarthest));
    };
    QRect result(limited(place.topLeft()), limited(place.bottomRight()));
    if (result.top() == result.bottom()) result.setHeight(100);
    result.setSize(result.size().expandedTo({1, 1}).boundedTo({kFarthest, kFarthest}));
    const QRect room(0, 0, kFarthest, kFarthest);
    if (!room.intersects(result)) result.moveTopLeft({0, 0});
    return result;
}

} // namespace

EditorKey EditorKey::parse(const QString& text) {
    return {text.section(';', 0, 0).toInt(), QUuid(text.section(';', 1, 1))};
}

void writeWindows(QDataStream& stream, const WindowList& windows) {
    for (const SavedWindow& window : windows)
        for (const QVariant& value : {QVariant(window.key.text()), QVariant(window.place), window.privateData,
                                      QVariant(window.state)})
            variantstream::write(stream, value);
    for (int i = 0; i < 4; ++i) variantstream::write(stream, {});
}

std::optional<WindowList> readWindows(QDataStream& stream) {
    WindowList windows;
    while (windows.size() <= kMostWindows) {
        QVariant values[4];
        for (QVariant& value : values) value = variantstream::read(stream);
        if (stream.status() != QDataStream::Ok) return {};
        if (!values[0].isValid()) return windows;
        windows.push_back({EditorKey::parse(values[0].toString()), reachable(values[1].toRect()), values[2],
                           values[3].toUInt()});
    }
    stream.setStatus(QDataStream::ReadCorruptData);
    return {};
}
