#pragma once

#include "platform/unknown.h"

#include <QObject>

class CHotspotLabel;
class TMemProxy;

// Opens another plug-in's window for the channel of a control, when the user double-clicks a label.
class EditorOpener : public QObject {
    Q_OBJECT

public:
    static constexpr int kAnyModifiers = -1;

    // The modifiers, a sum of NS_Utilities::ShiftButton and its like, must be held exactly. The control must
    // outlive the label, which owns the opener.
    EditorOpener(CHotspotLabel* label, TMemProxy* control, const GUID& classId, int entryId, int modifiers,
                 int channelOffset);

public slots:
    void openAnEditor(int heldModifiers);
    void openAnEditor();

private:
    const GUID classId;
    const int entryId;
    const int modifiers;
    TMemProxy* const control;
    const int channelOffset;
};
