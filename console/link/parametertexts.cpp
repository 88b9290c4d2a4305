/*
 * Writes a text into a run of parameters, one packed portion per parameter, and reads it back by
 * joining the portions in the same ascending order.
 */
#include "console/link/corvanimemapi.h"
#include "memapi/paramtext.h"

Result CorvanIMemAPI::MAPI_setParameterText(short element, short first, short last, short channel,
                                            QString text, unsigned changeKinds, int transmit) {
    const ApiLocker lock(mutex());
    MAPI_suspendNotifications(true);
    // The portion counts from the start of the run: with first 10, parameter 12 takes portion 2 of
    // the text.
    for (short parameter = first; parameter <= last; ++parameter)
        MAPI_setValue(element, parameter, channel, int(packCharacters(text, parameter - first)), changeKinds,
                      transmit);
    MAPI_suspendNotifications(false);
    return S_OK;
}

Result CorvanIMemAPI::MAPI_parameterText(QString* text, short element, short first, short last, short channel,
                                         Result* err) {
    report(err, S_OK);
    text->clear();
    const ApiLocker lock(mutex());
    for (short parameter = first; parameter <= last; ++parameter)
        appendCharacters(*text, quint32(MAPI_getValue(element, parameter, channel, 0, nullptr)));
    return S_OK;
}
