#pragma once

#include "addons/common/addon.h"

class QMenu;

// New, open and save for the session, undo and redo, help, and the View menu with the layers of the window in
// front.
class SaveLoadAddOn final : public AddOn {
public:
    SaveLoadAddOn();
    Result onHostEvent(int code) override;

private:
    void fillLayerMenu(QMenu& menu);
};
