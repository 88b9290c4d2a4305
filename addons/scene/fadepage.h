#pragma once

#include "addons/common/statepanel.h"

// Which channels fade when a scene is recalled, and how long they take.
class FadePage : public StatePanel {
public:
    explicit FadePage(QWidget& parent);

protected:
    forms::View look(FollowedValues& values) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
};
