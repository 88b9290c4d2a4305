/*
 * Builds the address of a channel's name and points an observer at it, which ties a field to that
 * name.
 */
#include "addons/common/channelname.h"

#include "memapi/channels.h"
#include "memapi/nameobserver.h"

#include <QLineEdit>

namespace channels {

QString nameAddress(int channel) {
    const char* const module = kindOf(channel) & Inputs    ? "kNameInputChannel"
                               : kindOf(channel) == Mix    ? "kNameMixModule"
                               : kindOf(channel) == Matrix ? "kNameMatrixModule"
                                                           : "kNameStereoOutModule";
    // Channel 48 gives "30kNameInputChannel/kNameShort1"; mono, channel 82, is 2 in its module and
    // gives "02kNameStereoOutModule/kNameShort1".
    return code(moduleChannel(channel)) + module + "/kNameShort1";
}

TNameObserver* showName(IMemAPI& api, QObject& field, int channel, TNameObserver* observer) {
    constexpr int parameters = 2, characters = 8;
    if (auto* edit = qobject_cast<QLineEdit*>(&field)) edit->setMaxLength(characters);
    // Created without an address, as a new and a reused observer both get theirs below, before
    // they are bound.
    if (!observer) observer = TNameObserver::CreateAndConnect(&field, {}, true, parameters, true);
    observer->setNamedAddress(nameAddress(channel));
    api.MAPI_bindProxy(observer, moduleChannel(channel));
    return observer;
}

} // namespace channels
