#pragma once

#include "addons/common/channelstrip.h"

// The strip of one input channel.
class CLayerChannel : public SendStrip {
public:
    CLayerChannel(QWidget* parent, int number);

    void memoryAttached(IMemAPI& api) override;

protected:
    forms::View look(FollowedValues& values) override;
};
