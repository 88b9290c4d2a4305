#pragma once

#include "platform/unknown.h"

#include <QRect>
#include <QString>
#include <QVariant>

#include <optional>
#include <vector>

class QDataStream;

// Names an editor window: a number within its plug-in, and the plug-in.
struct EditorKey {
    int windowId = 0;
    GUID classId;

    QString text() const { return QString("%1;%2").arg(windowId).arg(classId.toString()); }
    static EditorKey parse(const QString& text);
    bool operator==(const EditorKey&) const = default;
};

// An open editor window, as a session keeps it.
struct SavedWindow {
    EditorKey key;
    QRect place;
    QVariant privateData;
    quint32 state = 0;
};

using WindowList = std::vector<SavedWindow>;

void writeWindows(QDataStream& stream, const WindowList& windows);
// Nothing when the stream holds no such list; its status then says so.
std::optional<WindowList> readWindows(QDataStream& stream);
