#include "addons/libtemplate/destination.h"

#include "addons/common/patchconfirm.h"
#include "addons/libtemplate/cells.h"
#include "memapi/channels.h"
#include "memapi/parameternamed.h"

#include <QLocale>

#include <algorithm>

namespace library {
namespace {

// Effects that only the first of two neighbouring units can run, and those that live outside the library.
constexpr int heavyEffects[] = {19, 42};
// Of what the members of link groups share, as bits of the console's mask
constexpr int linkedDynamics = 0x02, linkedEQ = 0x08;
constexpr bool needsPlugIn(int entry) { return entry >= 49 && entry <= 57; }

} // namespace

bool Destination::isOutputChannel() const { return channel >= kFirstMix; }

QString Destination::place(LibraryNumber kind, IMemAPI& api) const {
    if (kind == kSceneLibrary) return {};
    if (kind != kGEQLibrary && kind != kEffectLibrary) return NSPatchCommon::channelText(api, channel);
    return offers(kind, target) ? QString("RACK %1").arg(target + 1) : QString();
}

QString Destination::name(LibraryNumber kind, IMemAPI& api, const QStringList& others) const {
    const QString name =
        QLocale(QLocale::English).createSeparatedList(QStringList(place(kind, api)) + others);
    return kind == kDynamicsLibrary && !isOutputChannel()
               ? QString("%1 DYNAMICS %2").arg(name).arg(target + 1)
               : name;
}

QStringList Destination::followers(LibraryNumber kind, IMemAPI& api) const {
    const MemLocker lock(api);
    if (kind == kGEQLibrary)
        return valueAt(api, "kGEQ/kGEQLink", target) ? QStringList(QString("RACK %1").arg((target ^ 1) + 1))
                                                     : QStringList();
    if (kind == kSceneLibrary || kind == kEffectLibrary) return {};

    // Mono inputs that are paired keep their own.
    const ParameterNamed pair(modules::pair[channels::infoOf(channel).moduleKind], kPair);
    const bool isPaired =
        channel >= kFirstStereoInput && valueAt(api, pair, channels::moduleChannel(channel));
    const int category = kind == kInputEQLibrary    ? linkedEQ
                         : kind == kDynamicsLibrary ? linkedDynamics << target
                                                    : 0; // a whole channel leaves its group before
    const auto groupOf = [&](int other) {
        return other < channels::inputCount ? valueAt(api, "kGroupID_Input/kGroupID", other) : 0;
    };
    const bool isShared = valueAt(api, "kGroupSelectorMask/kSelectorMask") & category;
    const int group = isShared ? groupOf(channel) : 0;
    QStringList others;
    for (int other = 0; other < channels::count; ++other)
        if (other != channel && ((isPaired && other == (channel ^ 1)) || (group && groupOf(other) == group)))
            others << NSPatchCommon::channelText(api, other);
    return others;
}

int Destination::number(LibraryNumber kind) const {
    if (kind == kGEQLibrary) return libraryTarget(target);
    if (kind == kEffectLibrary) return libraryTarget(target - kFirstEffectRack);
    return libraryTarget(channel, kind == kDynamicsLibrary ? target : 0);
}

bool Destination::offers(LibraryNumber kind, int which) const {
    if (which < 0 || which >= int(racks.size())) return false;
    switch (kind) {
    case kDynamicsLibrary:
        return which == 0 || (which == 1 && !isOutputChannel());
    case kGEQLibrary:
        return holdsGEQ(racks[which]);
    case kEffectLibrary:
        return racks[which] == kInternalEffect;
    default:
        return false;
    }
}

bool Destination::fits(LibraryNumber kind) const {
    switch (kind) {
    case kInputChannelLibrary:
    case kInputEQLibrary:
        return !isOutputChannel();
    case kOutputChannelLibrary:
    case kOutputEQLibrary:
        return isOutputChannel();
    case kGEQLibrary:
    case kEffectLibrary:
        return offers(kind, target);
    default:
        return true;
    }
}

bool mayRecall(LibraryNumber kind, const Destination& to, int entry, int type) {
    if (!to.fits(kind)) return false;
    switch (kind) {
    case kDynamicsLibrary:
        return fitsDynamics(type, to.target != 0, to.channel);
    case kGEQLibrary:
        return entry == 0 || to.racks[to.target] == (type == 0 ? kGEQ31 : kTwoGEQ15);
    case kEffectLibrary: {
        const bool second = to.target == 5 || to.target == 7;
        const bool heavy = std::ranges::find(heavyEffects, entry) != std::end(heavyEffects);
        return !(second && heavy) && !needsPlugIn(entry);
    }
    default:
        return true;
    }
}

bool mayLeave(LibraryNumber kind, int entry) {
    return !(kind == kGEQLibrary && entry == 0) && !(kind == kEffectLibrary && needsPlugIn(entry));
}

bool isOfOtherChannelType(const Destination& to, int entry, int type) {
    if (entry == 0 || !to.isOutputChannel() || to.channel >= kChannelCount) return false;
    return type != (to.channel >= kFirstStereo ? 2 : to.channel >= kFirstMatrix ? 1 : 0);
}

} // namespace library
