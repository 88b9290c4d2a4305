#pragma once

#include "memapi/channels.h"
#include "widgets/artwork/art.h"
#include "widgets/forms/formbuilder.h"
#include "widgets/forms/panel.h"

// The form of the selected-channel window: 825 by 615 points, one channel on one page.
namespace selected {

using channels::eachKind;

inline constexpr QSize formSize{825, 615};

const std::vector<forms::Row>& formRows();

// The sends to the 16 mixes and 8 matrices, and those of the stereo and mono buses to a matrix. They stand in
// the form in three groups, of which the window shows what the channel has.
std::vector<forms::Row> sendRows();
// The picture of a send's dial: buses have their colours by fours, and pans begin at twelve o'clock.
QString sendKnob(int bus, bool pan = false);

// What is printed beside controls that not every channel has, and comes and goes with them.
std::vector<forms::Row> movingPrints();

// The address of a parameter of the dynamics that every kind of channel has.
QString ofDynamics1(const QString& parameter);

// The pictures of the form, of its send grids and those that the window exchanges.
void addPictures();

// Sizes the window, builds all widgets in it and joins dials with their displays. What the window itself has
// to do with them is left to it.
forms::Ui buildForm(forms::Panel& window);

// The sections' rows, in the order in which their widgets lie over each other.
std::vector<forms::Row> channelRows();
std::vector<forms::Row> inputRows();
std::vector<forms::Row> equalizerRows();
std::vector<forms::Row> dynamicsRows();
std::vector<forms::Row> outputRows();

} // namespace selected
