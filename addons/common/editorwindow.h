#pragma once

#include "addons/common/editorface.h"
#include "addons/common/statepanel.h"

// A console panel in a window of its own. See StatePanel for how its looks follow the console's state, and
// EditorFace for what the host tells it.
class EditorWindow : public StatePanel, public EditorFace {
public:
    EditorWindow(AddOn& addOn, const forms::Form& form)
        : StatePanel(form, nullptr)
        , EditorFace(addOn) {}
    // For windows that build `ui` themselves.
    EditorWindow(AddOn& addOn, const char* name)
        : StatePanel(name)
        , EditorFace(addOn) {}

protected:
    void memoryAttached(IMemAPI& api) override { bind(api, channel()); }
};
