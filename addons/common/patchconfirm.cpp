/*
 * Asks before a patch is changed and works out what the change would take away. A PatchConfirm
 * sets itself as the confirm action of a popup; confirm() passes mayPatch() a function that reads
 * the present state, and change() puts this into a PatchChange, from which question() makes the
 * text. The state is read anew after a Yes, so an answer holds just for the change that was shown.
 * The PatchKind constants say how subjects, choices and sources are numbered and named.
 */
#include "addons/common/patchconfirm.h"

#include "addons/common/searchablepopup.h"
#include "memapi/channels.h"
#include "memapi/parameternamed.h"
#include "memapi/valuetables.h"
#include "platform/preferences.h"
#include "platform/services.h"
#include "utilities/userdialogs.h"
#include "widgets/controls/popup.h"

#include <QPointer>

namespace NSPatchCommon {

QString textOf(IMemAPI& api, int table, int value) {
    QString text;
    api.MAPI_valueText(0, table, &text, nullptr, value, 0, 0, 0);
    return text;
}

forms::Choices inputPorts(bool model48) {
    if (model48) return {.groups = "1;48;8;48;16"};
    return {.removed = {{33, 48}}, .groups = "1;32;8;48;16"};
}

// ---- The question

QString PatchChange::question() const {
    const auto tr = [](const char* text) { return QObject::tr(text); };
    QString text = tr("Change patch?\n[%1] : %2 -> %3").arg(patched, before, after);
    if (!displaced.isEmpty()) {
        text += "\n\n" + tr("%1 is already patched to %2").arg(displaced, taken);
        if (!given.isEmpty()) text += '.';
    }
    if (!given.isEmpty()) text += "\n\n" + tr("Yes to cancel the current %1 patches.").arg(given);
    if (!others.isEmpty()) text += "\n\n" + tr("Yes also takes it off %1.").arg(others.join(", "));
    return text;
}

bool mayPatch(IMemAPI& api, QWidget& window, const std::function<std::optional<PatchChange>()>& change) {
    IPrefsQuery* const preferences = api.MAPI_prefs();
    if (!preferences) return true;
    const bool always = preferences->PQ_get(preference::ConfirmEveryPatch).toBool();
    // With neither preference set, the change isn't even worked out.
    if (!always && !preferences->PQ_get(preference::ConfirmPatchLoss).toBool()) return true;

    const QPointer<QWidget> alive(&window);
    // agreed is empty at first, so it equals no change and a question that is due does come. After
    // a Yes, an equal change goes through; a different one is asked about again, unless just
    // losses matter and it has none.
    for (std::optional<PatchChange> agreed;;) {
        const std::optional<PatchChange> next = change();
        if (!next) return false;
        if (next == agreed || (!always && !next->loses)) return true;
        // After the dialog the window is tested first: what change() refers to may have gone with
        // it, so there must be no further round.
        if (!execConfirmDialog(&window, next->question()) || !alive) return false;
        agreed = next;
    }
}

bool execConfirmDialog(QWidget* parent, const QString& text, const QString& caption) {
    return UserDialogs::current().confirm(parent, caption, text);
}

// ---- Who loses what

std::optional<int> equalizerFedBy(IMemAPI& api, int source) {
    const auto index = PatchIndex::of(api);
    index->refresh();
    // There are two inputs to a rack: input 5 is the second one of rack 2, counted from 0.
    for (const int input : index->fedBy(source, {&patches::rackInputs, 1}))
        if (holdsGEQ(valueAt(api, "kRackMount/kRackMountType", input / 2))) return input;
    return {};
}

QString withSide(const QString& insert, const char* side) {
    // The side goes in after "INS "; a shorter text is padded to four characters first.
    return insert.leftJustified(4).insert(4, side + QString(" "));
}

QString channelText(IMemAPI& api, int channel) {
    static constexpr const char* monitors[] = {"MONITOR L", "MONITOR R", "MONITOR C"};
    if (channels::valid(channel)) return textOf(api, valuetable::ChannelNames, channel);
    // The monitor's outputs follow the last channel: channels::count + 1 is MONITOR R.
    const int monitor = channel - channels::count;
    return monitor >= 0 && monitor < 3 ? monitors[monitor] : QString();
}

// ---- Kinds of patches

using namespace patches;
using namespace valuetable;

enum class Subject { Channel, Rack, RackSide };

struct PatchKind {
    Subject subject;
    const char* name;                    // %1 is the subject
    const char* patches;                 // the same in "the current ... patches"; null when they don't end
    int texts;                           // the value table of the choices
    int sources = Sources;               // texts of what the destinations carry
    std::span<const PatchRun> runs = {}; // the destinations behind the choices from the first on
    int offset = 0;                      // from the subject's number to its number as a source
    int firstChoice = 1;
};

// The offset turns kFirstMix into BusOuts, and the channels after it into the sources that follow.
const PatchKind outputPatch{Subject::Channel, "%1",        "%1 output",        OutputPorts,
                            Sources,          outputPorts, BusOuts - kFirstMix};
const PatchKind directOut{Subject::Channel, "DIR %1",    "DIR %1",  OutputPorts,
                          Sources,          directPorts, DirectOuts};
// Here the choice SlotIns stands for the first of the insert ports, SlotIns + 1 for the second.
const PatchKind inputInsertOut{Subject::Channel, "INS %1",    "INS %1",        InputPorts,
                               Sources,          insertPorts, InputInsertOuts, SlotIns};
const PatchKind outputInsertOut{
    Subject::Channel,          "INS %1", "INS %1", InputPorts, Sources, insertPorts,
    BusInsertOuts - kFirstMix, SlotIns};
const PatchKind inputPatch{Subject::Channel, "%1", nullptr, InputPorts};
const PatchKind insertIn{Subject::Channel, "INS %1", nullptr, InputPorts};
// change() recognizes this one and equalizerOut by address, so they have to be passed on by
// reference, not copied.
const PatchKind equalizerIn{Subject::Rack, "GEQ%1", nullptr, Sources, InputPorts};
const PatchKind effectIn{Subject::RackSide, "RACKIN %1", nullptr, Sources};
const PatchKind equalizerOut{Subject::Rack, "GEQ%1",        nullptr, RackDestinations,
                             InputPorts,    channelEntries, RackOuts};
const PatchKind effectOut{Subject::RackSide, "RACKOUT %1",   "RACKOUT %1", RackDestinations,
                          InputPorts,        channelEntries, RackOuts};

// ---- Popups

PatchConfirm::PatchConfirm(IMemAPI& api, QWidget& window, const PatchKind& kind, CPopup& popup,
                           CSearchablePopup* search)
    : QObject(&window)
    , api(api)
    , window(window)
    , kind(kind)
    , popup(popup)
    , search(search) {
    popup.setUserConfirmAction(this);
}

Result PatchConfirm::confirm(QWidget*, int, int newValue) {
    const int asked = number();
    const bool may = mayPatch(api, window, [&]() -> std::optional<PatchChange> {
        // Meanwhile the popup may have come to stand for another channel.
        if (number() != asked) return {};
        return change(shownValue(), newValue);
    });
    return may ? S_OK : E_FAIL;
}

// The channel, or the side of a rack counted through all racks.
int PatchConfirm::number() const {
    if (search) return search->currentValue();
    // The second side of rack 3, counted from 0, is 2 * 3 + 1 = 7; change() turns this back into 7
    // / 2 + 1 = 4 and the letter R.
    const int channel = popup.firstChannel + popup.channel;
    return kind.subject == Subject::Channel ? channel : 2 * channel + popup.parameter;
}

int PatchConfirm::shownValue() const {
    // Brought up to date first, as the value may have changed while a question stood.
    search ? search->reload() : popup.process(nullptr, MemOperation::Refresh, 0);
    const int index = popup.currentSelection();
    // A negative index means that no entry is selected; then the raw selection has to do.
    return index >= 0 ? popup.calculateValueFromIndex(index) : popup.currentRawSelection();
}

PatchChange PatchConfirm::change(int value, int newValue) const {
    const int of = number();
    const QString subject = kind.subject == Subject::Channel ? channelText(api, of)
                            : kind.subject == Subject::Rack  ? QString::number(of / 2 + 1)
                                                             : QString::number(of / 2 + 1) + "LR"[of % 2];
    PatchChange change{QString(kind.name).arg(subject), textOf(api, kind.texts, value),
                       textOf(api, kind.texts, newValue)};

    int displaced = 0; // in the numbers of kind.sources
    if (&kind == &equalizerIn) {
        // For a source within these bounds, look for an equalizer that takes it already. If that
        // is rack input 5, it is named as the source RackOuts + 5.
        if (const auto input = newValue >= InputInsertOuts && newValue < CascadeIns
                                   ? equalizerFedBy(api, newValue)
                                   : std::nullopt)
            displaced = RackOuts + *input;
    } else if (const auto at = destination(kind.runs, newValue - kind.firstChoice)) {
        // The value of a destination is the source it carries now; 0 means none.
        displaced = valueAt(api, *at);
    }

    // Both the old patch and a displaced one count as lost; going from no patch to a free place
    // loses nothing.
    change.loses = value > 0 || displaced > 0;
    if (displaced > 0) {
        change.displaced = textOf(api, kind.sources, displaced);
        change.taken = &kind == &equalizerIn    ? withSide(change.after, "OUT")
                       : &kind == &equalizerOut ? withSide(change.after, "IN")
                                                : change.after;
    }
    if (kind.patches) change.given = QString(kind.patches).arg(subject);
    // A source can go to several places; before and after are told already, so the list leaves
    // them out.
    if (search)
        for (const int other : search->choices())
            if (other != value && other != newValue) change.others << textOf(api, kind.texts, other);
    return change;
}

CSearchablePopup* chooseDestination(IMemAPI& api, QWidget& window, const PatchKind& kind, CPopup& popup) {
    auto* search = new CSearchablePopup(popup, kind.runs, kind.firstChoice, kind.offset);
    search->setMemAPI(api);
    // Belongs to the window, which deletes it, so the pointer isn't kept.
    new PatchConfirm(api, window, kind, popup, search);
    return search;
}

} // namespace NSPatchCommon
