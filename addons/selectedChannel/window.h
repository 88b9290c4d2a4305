#pragma once

#include "addons/common/editorface.h"
#include "addons/selectedChannel/form.h"

// One channel of the console with everything that belongs to it.
class selectedChannel : public forms::Panel, public EditorFace {
    Q_OBJECT

public:
    selectedChannel(AddOn& addOn, bool locked);

protected:
    void memoryAttached(IMemAPI& api) override;

private:
    const bool locked;
    const forms::Ui ui;
};
