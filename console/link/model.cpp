#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "memapi/simplenotifier.h"
#include "platform/preferences.h"
#include "platform/services.h"

namespace {

constexpr int kModel32 = 0x2D333220; // "-32 "
constexpr int kModel48 = 0x2D343820; // "-48 "

constexpr int kLastRack = 3;

} // namespace

// ---- The console's model

bool CorvanIMemAPI::MAPI_isModel48(Result* err) {
    report(err, S_OK);
    return MAPI_getValue(kBackupModelName, kModelName2, 0, 0, nullptr) == kModel48;
}

Result CorvanIMemAPI::MAPI_setConsoleModel(bool model48) {
    const bool connected = fullyOnline();
    MAPI_setValue(kBackupModelName, kModelName2, 0, model48 ? kModel48 : kModel32, Change::All, 0);
    if (connected)
        modelChanged();
    else
        reselectChannel();
    return S_OK;
}

// The selected channel may not exist on the new model.
void CorvanIMemAPI::reselectChannel() {
    const int selected = MAPI_getValue(kBackupKeySelect, kKeySelectSelCh, 0, 0, nullptr);
    MAPI_setValue(kBackupKeySelect, kKeySelectSelCh, 0, selected, Change::All, 1);
}

void CorvanIMemAPI::modelChanged() {
    reselectChannel();
    if (MAPI_prefs()) MAPI_prefs()->PQ_set(preference::With48Inputs, int(MAPI_isModel48(nullptr)));
}

Result CorvanIMemAPI::applyModelPreference() {
    if (!MAPI_prefs()) return E_FAIL;
    delete modelNotifier; // this change isn't the console's
    const Result result = MAPI_setConsoleModel(MAPI_prefs()->PQ_get(preference::With48Inputs).toInt() != 0);
    watchModel();
    return result;
}

void CorvanIMemAPI::watchModel() {
    delete modelNotifier;
    modelNotifier = CSimpleNotifier::Create(*this, documentObject,
                                            QStringLiteral("00kBackupModelName/kModelName2"), 0, nullptr);
    // Connected last, so that the present model doesn't count as a change.
    QObject::connect(modelNotifier, &CSimpleNotifier::valueChanged, documentObject,
                     &CorvanIMemAPIQObject::doModelNameChange);
}

// ---- Small questions

int CorvanIMemAPI::MAPI_samplingRate(Result* err) {
    constexpr int rates[] = {44100, 48000, 88200, 96000};
    const int code = MAPI_getValue(kBackupCurrentFs, kCurrentFs, 0, 0, err);
    return code >= 0 && code < int(std::size(rates)) ? rates[code] : 48000;
}

bool CorvanIMemAPI::MAPI_sameParameterGroup(unsigned short element, short parameter1, short parameter2,
                                            Result* err) {
    report(err, S_OK);
    const auto both = [&](short first, short last) {
        return std::min(parameter1, parameter2) >= first && std::max(parameter1, parameter2) <= last;
    };
    return parameter1 == parameter2 ||
           (element == kGEQ && (both(kGEQGainL1, kGEQGainL31) || both(kGEQGainR1, kGEQGainR31)));
}

Result CorvanIMemAPI::MAPI_serviceFrequentTasks() {
    if (documentObject) documentObject->emitFrequentServiceEvent();
    return S_OK;
}

int CorvanIMemAPI::MAPI_selectedEffectRack(Result* err) {
    report(err, S_OK);
    return std::clamp(MAPI_getValue(kBackupKeySelect, kKeySelectEff, 0, 0, nullptr), 0, kLastRack);
}

Result CorvanIMemAPI::MAPI_setSelectedEffectRack(int rack) {
    return MAPI_setValue(kBackupKeySelect, kKeySelectEff, 0, std::clamp(rack, 0, kLastRack), Change::All, 1);
}
