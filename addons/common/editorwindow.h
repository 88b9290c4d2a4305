#pragma once

#include "addons/common/editorface.h"
#include "addons/common/statepanel.h"
#include "widgets/artwork/theme.h"

#include <QPalette>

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
    // For pages of any size, with the editor's ground and face.
    EditorWindow(AddOn& addOn, const char* name, const QString& title, QSize smallest)
        : EditorWindow(addOn, name) {
        setWindowTitle(title);
        setMinimumSize(smallest);
        setFont(theme::font());
        setAutoFillBackground(true);
        setPalette(QPalette(theme::keyTop, theme::ground));
    }

protected:
    void memoryAttached(IMemAPI& api) override { bind(api, channel()); }
};
