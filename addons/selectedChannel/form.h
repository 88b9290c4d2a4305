#pragma once

#include "memapi/channels.h"
#include "widgets/artwork/art.h"
#include "widgets/forms/form.h"
#include "widgets/forms/rows.h"

// The form of the selected-channel window: 825 by 615 points, one channel on one page.
namespace selected {

using channels::eachKind;

inline const forms::Setting ownDisabledLook{"hasDisableImage", true};

extern const forms::Form form;
std::vector<forms::Row> rows();

// The sends to the 16 mixes and 8 matrices, and those of the stereo and mono buses to a matrix. They stand in
// the form in three groups, of which the window shows what the channel has.
std::vector<forms::Row> sendRows();
// The picture of a send's dial: buses have their colours by fours, and pans begin at twelve o'clock.
QString sendKnob(int bus, bool pan = false);

// A dial with the display of its value below, which has the dial's name with "Display".
std::vector<forms::Row> valueDial(const QString& object, const QString& parent, QPoint at, int tableId,
                                  const QString& address = {},
                                  const QString& knob = "talvo_slch_knob_dyna_att_61",
                                  const forms::Settings& display = {});

// The address of a parameter of the dynamics that every kind of channel has.
QString ofDynamics1(const QString& parameter);

// Enters the pictures of the form, and those that the window exchanges, into the catalogue. They have sizes
// of their own, so that none is left to the form.
std::vector<forms::Paint> pictures();

// The sections' rows, in the order in which their widgets lie over each other.
std::vector<forms::Row> channelRows();
std::vector<forms::Row> inputRows();
std::vector<forms::Row> equalizerRows();
std::vector<forms::Row> dynamicsRows();
std::vector<forms::Row> outputRows();

} // namespace selected
