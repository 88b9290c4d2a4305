#include "console/link/corvanimemapi.h"

#include "console/link/display/errortext.h"
#include "console/link/display/numberlaws.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/valuetexts.h"
#include "memapi/faderlaw.h"
#include "memapi/paramtext.h"
#include "memapi/undostep.h"
#include "memapi/valuetables.h"

Result CorvanIMemAPI::MAPI_translateErrorCode(Result code, QString* text) {
    if (!text) return E_FAIL;
    *text = errorText(code);
    return S_OK;
}

Result CorvanIMemAPI::MAPI_faderPositionFromValue(unsigned* io, short element, short, int value) {
    const int steps = int(*io);
    if (!modules::fader.kindOf(element) || steps < 1) return E_FAIL;
    *io = unsigned(faderPosition(value, steps));
    return S_OK;
}

Result CorvanIMemAPI::MAPI_faderValueFromPosition(unsigned* io, short element, short, int position) {
    const int steps = int(*io);
    if (!modules::fader.kindOf(element) || steps < 1) return E_FAIL;
    *io = unsigned(faderValue(position, steps));
    return S_OK;
}

// Some tables have a variant per sampling rate or console model; of the others the caller chooses it.
int CorvanIMemAPI::tableVariant(int table, int chosen) const {
    auto& self = const_cast<CorvanIMemAPI&>(*this);
    switch (table) {
    case valuetable::HoldTime:
    case valuetable::DecayTime:
        return self.MAPI_getValue(kBackupCurrentFs, kCurrentFs, 0, 0, nullptr);
    case valuetable::InputPorts:
    case valuetable::Sources:
    case valuetable::ChannelNames:
    case valuetable::RackDestinations:
    case valuetable::ShortInputPorts:
        return self.MAPI_isModel48(nullptr) ? 0 : 1;
    default:
        return chosen;
    }
}

Result CorvanIMemAPI::MAPI_stringList(int table, QStringList* out) const {
    if (!out) return E_INVALIDARG;
    out->clear();
    const auto texts = findValueTextTable(table, tableVariant(table, 0));
    for (const std::string& text : texts) out->append(QString::fromStdString(text));
    return texts.empty() ? E_INVALIDARG : S_OK;
}

Result CorvanIMemAPI::MAPI_valueText(int channel, int kind, QString* text, QPixmap* image, int value,
                                     int variant, short element, int parameter) {
    if (element == kEffect) {
        *text = effectText(short(parameter), short(channel), image);
        return S_OK;
    }
    if (const auto number = numberText(kind, value)) {
        *text = *number;
    } else {
        const auto texts = findValueTextTable(kind, tableVariant(kind, variant));
        if (texts.empty()) {
            *text = QString::number(value);
            return E_INVALIDARG;
        }
        const bool known = value >= 0 && value < int(texts.size());
        *text = known ? QString::fromStdString(texts[std::size_t(value)]) : QString();
    }
    markInfinity(*text);
    return S_OK;
}

int CorvanIMemAPI::MAPI_valueFromDisplay(int kind, float shown, int variant) {
    if (const auto number = valueOfNumber(kind, shown)) return *number;
    // Of the same table that the shown text came from.
    return nearestEntry(findValueNumberTable(kind, tableVariant(kind, variant)), shown);
}

// ---- Names and comments, which lie in a run of parameters

Result CorvanIMemAPI::MAPI_setParameterText(short element, short first, short last, short channel,
                                            QString text, unsigned changeKinds, int transmit) {
    const UserAct act(*this);
    MAPI_suspendNotifications(true);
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
