#include "console/link/settingname.h"

#include "console/SourceFiles/dictionary.h"
#include "console/SourceFiles/memorydescription.h"
#include "memapi/channels.h"
#include "memapi/modulechannels.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

constexpr struct {
    ByKind modules;
    const char* name;
    int parameter = -1; // any
} ofChannels[] = {
    {modules::fader, "Fader"},
    {modules::on, "ON"},
    {modules::eq, "EQ"},
    {modules::dynamics, "Dynamics"},
    {modules::attenuator, "Attenuator"},
    {modules::balance, "Balance"},
    {modules::insert, "Insert"},
    {modules::insertPatch, "Insert Patch"},
    {modules::mute, "Mute Groups"},
    {modules::dca, "DCA Groups"},
    {modules::name, "Name"},
    {modules::icon, "Icon"},
    {modules::pair, "Pair"},
    {modules::fadeTime, "Fade Time"},
    {modules::recallSafe, "Recall Safe"},
    {modules::toMatrix, "Send to MATRIX"},
    {modules::toMatrixPan, "Pan to MATRIX"},
    {modules::toStereo, "to STEREO"},
    {modules::toMono, "to MONO"},
    {{kInputHA}, "+48V", kHAPhantom},
    {{kInputHA}, "Gain"},
    {{kBackupInputHA}, "+48V", kHAPhantom},
    {{kBackupInputHA}, "Gain"},
    {{kInputPan}, "Pan"},
    {{kInputPhase}, "Phase"},
    {{kInputHPF}, "HPF"},
    {{kInputDynamics1}, "Dynamics 1"},
    {{kInputDynamics2}, "Dynamics 2"},
    {{kInputToMix}, "Send to MIX"},
    {{kInputToMixPan}, "Pan to MIX"},
    {{kInputDirectOut}, "Direct Out"},
    {{kPatchInInput}, "Input Patch"},
    {{kGroupID_Input}, "Channel Link"},
    {{kNoModule, kNoModule, kNoModule, kNoModule, kDCAMute}, "Mute"},
    {{kNoModule, kNoModule, kNoModule, kNoModule, kDCAName}, "Name"},
};

// Numbered from 1, each with its place in its rack where there are several.
constexpr struct {
    Module module;
    const char* name;
    int first = 1;
} ofOthers[] = {
    {kRackMount, "RACK %1"},
    {kGEQ, "RACK %1 GEQ"},
    {kPEQ, "RACK %1 EQ"},
    {kEffect, "RACK %1 Effect", kFirstEffectRack + 1},
    {kPatchOutRackSrc, "RACK %1 Input Patch"},
    {kPatchOutOmniOutSrc, "OMNI OUT %1 Patch"},
    {kPatchOutSlotOutSrc, "SLOT %1 Output Patch"},
    {kPatchOutD2trSrc, "2TR OUT %1 Patch"},
    {kVESKA, "External Head Amp %1"},
    {kSceneMuteMaster, "MUTE MASTER %1"},
    {kGroupSelectorMask, "Channel Link Group %1"},
};

// Of a send, as in "MIX 5". What comes before the first is about all of them, and a pan about two.
QString busesOf(const ParamAddress& at) {
    const int pan = at.parameter * 2 + 1;
    if (at.module == kInputToMixPan || modules::toMatrixPan.kindOf(at.module))
        return QStringLiteral(" %1/%2").arg(pan).arg(pan + 1);
    const bool isSend = at.module == kInputToMix || modules::toMatrix.kindOf(at.module);
    return isSend && at.parameter >= kFirstSend ? ' ' + QString::number(busOfSend(at.parameter) + 1)
                                                : QString();
}

} // namespace

QString settingName(const ParamAddress& at) {
    if (const auto* const found =
            std::ranges::find(ofOthers, at.module, [](auto& row) { return int(row.module); });
        found != std::end(ofOthers))
        return QString(found->name).arg(found->first + at.instance);
    for (const auto& [modules, name, parameter] : ofChannels) {
        const auto kind = modules.kindOf(at.module);
        if (!kind || (parameter >= 0 && parameter != at.parameter)) continue;
        if (*kind == kDCAs) return QStringLiteral("DCA %1 %2").arg(at.instance + 1).arg(name);
        static const QRegularExpression joint("(?<=[A-Z])(?=\\d)");
        QString channel = channels::nameOf(channelsOf(*kind).firstSelection + at.instance);
        return channel.replace(joint, " ") + ' ' + name + busesOf(at);
    }
    static const QRegularExpression prefix("^k(Backup|Setup|UK_)?"), joint("(?<=[a-z])(?=[A-Z])|_");
    const QString name = QString(moduleName(at.module)).remove(prefix).replace(joint, " ");
    constexpr int mostChannels = 56; // where there are more, an instance isn't a channel
    const int instances = ElementDesc[at.module].instances;
    const bool numbered = instances > 1 && instances <= mostChannels;
    return numbered ? QStringLiteral("%1 %2").arg(name).arg(at.instance + 1) : name;
}
