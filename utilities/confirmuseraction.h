#pragma once

#include "platform/result.h"

class QWidget;

namespace NS_Utilities {

// Asked before a choice that the user made in a popup is carried out.
class IConfirmUserAction {
public:
    // 0 lets the change go ahead.
    virtual Result confirm(QWidget* popup, int value, int newValue) = 0;

protected:
    ~IConfirmUserAction() = default;
};

} // namespace NS_Utilities
