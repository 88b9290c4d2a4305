#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "console/link/liverecords.h"
#include "console/link/selections.h"
#include "console/SourceFiles/rules/mirrors.h"
#include "memapi/memproxy.h"
#include "memapi/paraminfo.h"
#include "platform/appserver.h"

#include <QBuffer>
#include <QMouseEvent>

#include <algorithm>

namespace {

using ParamValues = std::vector<ParamValue>;

int rawValue(const CMixerMemory& memory, const ParamAddress& at) {
    return memory[at.module].GetRawValue(at.instance, at.parameter);
}

auto find(auto& values, const ParamAddress& at) { return std::ranges::find(values, at, &ParamValue::at); }
bool holds(const ParamValues& values, const ParamAddress& at) { return find(values, at) != values.end(); }

// Values that the console isn't told follow from others, and what mirrors another one may be older than it.
bool isSetting(const ParamAddress& at) {
    const bool noted = at.module == kBackupLibrary || at.module == kBackupLibraryTitle ||
                       at.module == kBackupLibraryExtra || at.module == kBackupEffectLibrary;
    const bool mirrors = mirroredBy(at.module) || at.module == kBackupInputHA;
    return !noted && !mirrors && ElementDesc[at.module].trackedKinds & Change::Console &&
           ownerOf(at.module, at.parameter) == Owner::Both && !isTrigger(at.module, at.parameter);
}

// Runs a change and answers what it has overwritten, in that order.
template <class Act> ParamValues overwrittenBy(CMixerMemory& memory, const Act& act) {
    ParamValues own;
    ParamValues* const outer = std::exchange(memory.overwritten, &own);
    act();
    memory.overwritten = outer;
    if (outer) outer->insert(outer->end(), own.begin(), own.end());
    return own;
}

// With another type all parameters of an effect are others, also those that have kept their number. Its title
// goes with them.
void completeEffects(ParamValues& replaced, const CMixerMemory& memory) {
    const CElement& effects = memory[kEffect];
    for (int rack = 0; rack < effects.instances(); ++rack) {
        if (!holds(replaced, paramAddress(kEffect, kEffectType, rack))) continue;
        for (int parameter = 0; parameter <= kEffectParam32; ++parameter) {
            const ParamAddress at = paramAddress(kEffect, parameter, rack);
            if ((parameter <= kTitle4 || parameter >= kEffectParam1) && !holds(replaced, at))
                replaced.push_back({at, rawValue(memory, at)});
        }
    }
}

// Of each value the oldest state counts, and none that it has again.
void addTo(UndoStep& step, const ParamValues& overwritten, const CMixerMemory& memory) {
    for (const ParamValue& old : overwritten) {
        const bool wanted = isSetting(old.at) || (holds(step.captured, old.at) && !mirroredBy(old.at.module));
        if (wanted && !holds(step.replaced, old.at)) step.replaced.push_back(old);
    }
    std::erase_if(step.replaced,
                  [&](const ParamValue& old) { return old.value == rawValue(memory, old.at); });
    completeEffects(step.replaced, memory);
}

// For what makes channels follow each other: its value while they are in neither the present link nor the
// wanted one.
std::optional<int> unlinked(const ParamValue& wanted, int present) {
    const int module = wanted.at.module;
    if (module == kGroupSelectorMask) return present & wanted.value;
    if (module == kGroupID_Input || modules::dynamicsLink.kindOf(module) || modules::eqLink.kindOf(module))
        return 0;
    return {};
}

bool isHeadAmp(const ParamAddress& at) { return at.module == kInputHA || at.module == kVESKA; }

// Types reset others, and the source of an equalizer takes an insert from where it was patched to.
bool resetsOthers(const ParamAddress& at) {
    const bool dynamics = at.module == kInputDynamics1 || modules::dynamics.kindOf(at.module);
    return changesOthers(at.module, at.parameter) || (dynamics && at.parameter == kDynaType) ||
           at.module == kPatchOutRackSrc;
}

} // namespace

// ---- Taking back

Result CorvanIMemAPI::MAPI_performUndoRedo(bool undoing) {
    const ApiLocker lock(mutex());
    const auto list = undoing ? UndoHistory::Undo : UndoHistory::Redo;
    auto step = undo.takeNewest(list);
    while (step && step->replaced.empty()) step = undo.takeNewest(list); // of a press that changed nothing
    if (!step) return E_FAIL;
    undo.push(undoing ? UndoHistory::Redo : UndoHistory::Undo, {.replaced = exchange(step->replaced)});
    return S_OK;
}

ParamValues CorvanIMemAPI::exchange(const ParamValues& values) {
    UndoStep back{.replaced = values};
    for (ParamValue& each : back.replaced) each.value = rawValue(*memory, each.at);
    addTo(back, overwrittenBy(*memory, [&] { bringBack(values); }), *memory);
    return back.replaced;
}

// The console runs its rules on whatever it is told, so the values go the user's road, in an order in which
// those rules do no harm. Links end first and begin last: in between, no partner follows.
void CorvanIMemAPI::bringBack(const ParamValues& values) {
    const auto set = [this](const ParamAddress& at, int value) {
        return overwrittenBy(*memory, [&] {
            if (value != rawValue(*memory, at))
                MAPI_setValue(short(at.module), short(at.parameter), short(at.instance), value, Change::All,
                              1);
        });
    };
    ParamValues links, wanted;
    for (const ParamValue& each : values) {
        const int present = rawValue(*memory, each.at);
        const auto apart = unlinked(each, present);
        (apart ? links : wanted).push_back(each);
        if (apart && present != each.value) set(each.at, *apart);
    }

    // What the inserts take comes last, after the equalizers' sources.
    std::ranges::stable_partition(
        wanted, [](const ParamValue& each) { return !modules::insertPatch.kindOf(each.at.module); });
    // One value may follow from another that comes after it.
    constexpr int rounds = 3;
    for (int round = 0; round < rounds; ++round)
        for (std::size_t i = 0; i < wanted.size(); ++i) {
            const auto [at, value] = wanted[i];
            for (const ParamValue& old : set(at, value)) {
                const auto known = find(wanted, old.at);
                const bool partner = old.at.module == at.module && old.at.parameter == at.parameter;
                if (known == wanted.end()) {
                    // What is reset on the way is none of the step's business.
                    if (resetsOthers(at) && isSetting(old.at) && !holds(links, old.at)) wanted.push_back(old);
                } else if (partner && rawValue(*memory, old.at) == value) {
                    known->value = value; // it can't go elsewhere without taking this one along
                }
            }
        }

    // Who joins a group takes over its gain, though head amps that are set by themselves may differ there.
    ParamValues headAmps;
    for (const auto& [at, value] : links)
        for (const ParamValue& old : set(at, value))
            if (isHeadAmp(old.at) && !holds(headAmps, old.at)) headAmps.push_back(old);
    for (const auto& [at, value] : headAmps) set(at, value);
}

// ---- Making steps

int CorvanIMemAPI::recall(int library, const LiveRecord& to, int entry, ParamValues* replaced) {
    int result = Mem::Done;
    const auto act = [&] {
        result = memory->library(library)->Recall(to.part, to.channel, entry, Change::All, false, kRequested);
    };
    UndoStep step;
    if (library == kSceneLibrary)
        act();
    else
        addTo(step, overwrittenBy(*memory, act), *memory);
    if (result != Mem::Done) return result;
    if (replaced) *replaced = step.replaced;
    undo.push(UndoHistory::Undo, std::move(step));
    distributeSoon();
    return Mem::Done;
}

Result CorvanIMemAPI::MAPI_setValue(short element, short parameter, short channel, int value,
                                    unsigned changeKinds, int transmit) {
    const ApiLocker lock(mutex());
    const auto change = [&] { return setForUser(element, parameter, channel, value, changeKinds, transmit); };
    if (memory->overwritten || !undo.current()) return change();

    Result result = S_OK;
    ParamValues overwritten = overwrittenBy(*memory, [&] { result = change(); });
    UndoStep* const step = undo.current(); // some changes end the history
    const ParamAddress asked = paramAddress(element, parameter, channel);
    const auto isCaptured = [&](const ParamValue& old) { return holds(step->captured, old.at); };
    if (!step || !(holds(step->captured, asked) || std::ranges::any_of(overwritten, isCaptured)))
        return result;
    const ParamAddress cause =
        paramAddress(mirroredBy(element).value_or(Module(element)), parameter, channel);
    std::ranges::stable_partition(overwritten, [&](const ParamValue& old) { return old.at == cause; });
    addTo(*step, overwritten, *memory);
    for (auto& [at, value] : step->captured)
        if (at == asked || holds(overwritten, at))
            value = MAPI_getValue(short(at.module), short(at.parameter), short(at.instance), 0, nullptr);
    return result;
}

UndoStep CorvanIMemAPI::stepFrom(const QByteArray& records) {
    UndoStep step;
    QDataStream stream(records);
    for (TParamInfoReader record(&stream); record.valid; record.read(stream)) {
        if (!elementAt(record.element, record.parameter, record.channel)) continue;
        const ParamValue old{paramAddress(record.element, record.parameter, record.channel), record.value};
        step.captured.push_back(old);
        // Its act may be over already.
        if (old.value != MAPI_getValue(record.element, record.parameter, record.channel, 0, nullptr))
            step.replaced.push_back(old);
    }
    return step;
}

Result CorvanIMemAPI::MAPI_save4undo(TMemProxy* proxy) {
    if (!proxy) return E_FAIL;
    const ApiLocker lock(mutex());
    undo.push(UndoHistory::Undo, stepFrom(capture(*proxy)));
    return S_OK;
}

Result CorvanIMemAPI::MAPI_pushUndoObject(QBuffer* buffer) {
    const std::unique_ptr<QBuffer> owned(buffer);
    if (!buffer) return E_FAIL;
    const ApiLocker lock(mutex());
    undo.push(UndoHistory::Undo, stepFrom(buffer->buffer()));
    return S_OK;
}

Result CorvanIMemAPI::MAPI_flushUndoBuffers() {
    const ApiLocker lock(mutex());
    undo.clear();
    return S_OK;
}

QByteArray CorvanIMemAPI::capture(TMemProxy& proxy) const {
    QByteArray step;
    QDataStream stream(&step, QIODevice::WriteOnly);
    proxy.copyParameters(stream, 0);
    return step;
}

bool CorvanIMemAPI::captureForUndo(QObject* watched, QEvent* event) {
    auto* const control = dynamic_cast<TMemProxy*>(watched);
    if (!control) return false;
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::Wheel) {
        captureAround(*watched, *control);
        return false;
    }
    if (event->type() != QEvent::MouseButtonPress) return false;

    auto* const press = static_cast<QMouseEvent*>(event);
    TMemProxy* const proxy = control->realMemoryProxy(press);
    if (!proxy || proxy->disabledUI() || press->button() != Qt::LeftButton) return false;
    lastCaptured = nullptr;
    if (proxy->isUndoEnable()) MAPI_save4undo(proxy);
    if (!(press->modifiers() & Qt::ControlModifier) || proxy->numDefaultKind() <= 0) return false;
    if (press->modifiers() & Qt::ShiftModifier)
        proxy->reset2AltDefaults(0);
    else
        proxy->reset2defaults(0);
    return true;
}

// Keys and wheel change a control in many small steps, which undo takes back as one. Whether an event changes
// anything shows only once the control has had it.
void CorvanIMemAPI::captureAround(QObject& watched, TMemProxy& proxy) {
    if (proxy.disabledUI() || !proxy.isUndoEnable() || proxy.autoUndoDisabled()) return;
    const ApiLocker lock(mutex());
    UndoStep step = stepFrom(capture(proxy));
    // It may show another channel by now, or what somebody else has set.
    const bool asLeft = undo.current() && undo.current()->captured == step.captured;
    if (lastCaptured == &watched && versionCaptured == undo.version() && asLeft) return;
    const bool begun = undo.push(UndoHistory::Undo, std::move(step));
    lastCaptured = &watched;
    versionCaptured = undo.version();
    if (!begun) return;
    postToGui(documentObject, [this, version = versionCaptured] {
        const ApiLocker lock(mutex());
        if (version == undo.version() && undo.current()->replaced.empty()) undo.takeNewest(UndoHistory::Undo);
    });
}
