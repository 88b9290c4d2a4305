/*
 * Links a label's double click to openAnEditor(), which obtains a window from the client services
 * and hands it a channel. It gives up silently if the modifiers differ, the services cannot be
 * reached or no window comes back.
 */
#include "widgets/controls/editoropener.h"

#include "memapi/memproxy.h"
#include "platform/services.h"
#include "utilities/input.h"
#include "widgets/controls/labeldisplay.h"

EditorOpener::EditorOpener(CHotspotLabel* label, TMemProxy* control, const GUID& classId, int entryId,
                           int modifiers, int channelOffset)
    : QObject(label)
    , classId(classId)
    , entryId(entryId)
    , modifiers(modifiers)
    , control(control)
    , channelOffset(channelOffset) {
    // Without a control no double click is connected, and a direct call ends at the services test.
    if (label && control)
        connect(label, &CHotspotLabel::hotspotDoubleClicked_iMod, this,
                qOverload<int>(&EditorOpener::openAnEditor));
}

void EditorOpener::openAnEditor() { openAnEditor(NS_Utilities::modifierState()); }

void EditorOpener::openAnEditor(int heldModifiers) {
    if (modifiers != kAnyModifiers && heldModifiers != modifiers) return;
    IClientServices* services = control && control->memAPI ? control->memAPI->MAPI_cs() : nullptr;
    QWidget* window = nullptr;
    if (!services || services->CS_openEditor(classId, entryId, &window, nullptr, false) != S_OK || !window)
        return;
    // Set before the window is shown; channel 4 with an offset of 1 gives 5.
    window->setProperty("channel", control->channel + channelOffset);
    window->show();
    window->setFocus();
}

#include "moc_editoropener.cpp"
