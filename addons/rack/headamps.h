#pragma once

#include "addons/common/editorwindow.h"

namespace rack {

// An external head amp with eight channels, which is connected to one of the console's slots.
class HeadAmp : public EditorWindow {
public:
    HeadAmp(AddOn& addOn, int unit);

protected:
    forms::View look(FollowedValues& values) override;
};

QWidget* openedHeadAmps(AddOn& addOn, Result&);

} // namespace rack
