#pragma once

#include <QString>

class IMemAPI;
class QObject;
class TNameObserver;

namespace channels {

// The address of a channel's name, the same wherever it is bound; channels count as in channels.h.
QString nameAddress(int channel);

// Shows a channel's name in a label, or lets a line edit change it. Give the observer that was returned for
// the field before to have it show another channel.
TNameObserver* showName(IMemAPI& api, QObject& field, int channel, TNameObserver* observer = nullptr);

} // namespace channels
