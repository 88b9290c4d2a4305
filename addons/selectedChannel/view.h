/*
 * Declares derive(), which computes the complete look of the window from a channel's state, and
 * the parts it is put together from, each filling the same View.
 */
#pragma once

#include "addons/selectedChannel/channelstate.h"
#include "widgets/forms/view.h"

namespace selected {

using forms::Choices;
using forms::View;

View derive(const ChannelState& state);

// The parts of derive()
void addSections(View& view, const ChannelState& state);
void addSends(View& view, const ChannelState& state);
void addEqualizer(View& view, const ChannelState& state);
void addDynamics(View& view, const ChannelState& state);
void addMeters(View& view, const ChannelState& state);

} // namespace selected
