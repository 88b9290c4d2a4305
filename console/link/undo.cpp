#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "console/link/heldturns.h"
#include "console/link/libraries/libraryinfo.h"
#include "console/link/liverecords.h"
#include "console/link/mixsettings.h"
#include "console/link/recalledvalues.h"
#include "console/link/settingname.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/sharedmix.h"
#include "console/link/wayback.h"
#include "console/SourceFiles/rules/mirrors.h"
#include "memapi/channels.h"
#include "memapi/memproxy.h"
#include "memapi/paraminfo.h"
#include "memapi/undostep.h"

#include <QApplication>
#include <QBuffer>
#include <QMouseEvent>

#include <algorithm>

namespace {

QString textOfLeft(const ParamAddress& at) {
    if (at.module == kGroupID_Input)
        return QStringLiteral("%1 stays out of its link group: its settings have become others")
            .arg(channels::nameOf(at.instance));
    return QStringLiteral("%1 stays as it is: others would move along").arg(settingName(at));
}

// Of an equaliser, say, the rest may come back.
QString textOfKept(const ParamAddress& at, const UndoStep& back) {
    const QString name = settingName(at);
    const bool isPart = std::ranges::any_of(back.changes, [&](const UndoStep::Change& each) {
        return each.before != each.after && settingName(each.at) == name;
    });
    return QStringLiteral("%1%2 stays as it is: it has been changed since")
        .arg(isPart ? "Part of " : "", name);
}

// The cause stands first.
QString textOfBack(const UndoStep& back) {
    QStringList names;
    for (const UndoStep::Change& each : back.changes)
        if (const QString name = settingName(each.at); each.before != each.after && !names.contains(name))
            names << name;
    const QString more = names.size() > 1 ? QStringLiteral(" and %1 more").arg(names.size() - 1) : "";
    return QStringLiteral("Brought back: %1%2").arg(names.value(0), more);
}

} // namespace

// ---- Acts

void CorvanIMemAPI::beginAct(const TMemProxy* run, bool canBeUndone, bool turns) {
    undo.beginAct(run, canBeUndone, turns);
}
void CorvanIMemAPI::endAct() { undo.endAct(); }

int CorvanIMemAPI::recall(int library, const LiveRecord& to, int entry, unsigned* step) {
    int result = Mem::Done;
    const auto act = [&] {
        result = memory->library(library)->Recall(to.part, to.channel, entry, Change::All, false, kRequested);
    };
    if (library == kSceneLibrary) {
        act();
    } else {
        UndoStep* made = undo.record(*memory, {}, overwrittenBy(*memory, act));
        const RecordNumber live{library, numberOf(library, to).value_or(-1)};
        // The console may change something where nothing has changed here.
        if (!made && result == Mem::Done && isShared(live)) made = &undo.push(UndoHistory::Undo, {});
        if (made) {
            documentObject->actDone();
            made->recall = {library, entry};
            if (step) *step = made->number;
            recalledValues().ask(live, *made);
            undo.joinRecalls();
        }
        showNewestStep();
    }
    if (result != Mem::Done) return result;
    distributeSoon();
    return Mem::Done;
}

// The windows of presets show in their UNDO whether the newest step is theirs.
void CorvanIMemAPI::showNewestStep() {
    std::array<std::optional<UndoStep::Recall>, 2> now;
    for (const auto list : {UndoHistory::Undo, UndoHistory::Redo})
        if (const UndoStep* const next = undo.newest(list); next && next->recall && isKnown(*next))
            now[list] = next->recall;
    if (now == newestRecalls) return;
    for (const auto& recalls : {std::exchange(newestRecalls, now), now})
        for (const auto& each : recalls)
            if (each) documentObject->emitLibAttrChanged(each->library, each->entry, 0);
}

Result CorvanIMemAPI::expectAct(const QByteArray& records) {
    const ApiLocker lock(mutex());
    std::vector<ParamValue> before;
    QDataStream stream(records);
    for (TParamInfoReader record(&stream); record.valid; record.read(stream)) {
        if (!elementAt(record.element, record.parameter, record.channel)) continue;
        const ParamAddress called = paramAddress(record.element, record.parameter, record.channel);
        before.push_back({ownAddressOf(*memory, called), record.value});
    }
    undo.announce(*memory, before);
    return S_OK;
}

Result CorvanIMemAPI::MAPI_save4undo(TMemProxy* proxy) {
    if (!proxy) return E_FAIL;
    QByteArray step;
    QDataStream stream(&step, QIODevice::WriteOnly);
    proxy->copyParameters(stream, 0);
    return expectAct(step);
}

Result CorvanIMemAPI::MAPI_pushUndoObject(QBuffer* buffer) {
    const std::unique_ptr<QBuffer> owned(buffer);
    return buffer ? expectAct(buffer->buffer()) : E_FAIL;
}

Result CorvanIMemAPI::MAPI_flushUndoBuffers() {
    const ApiLocker lock(mutex());
    undo.clear();
    showNewestStep();
    return S_OK;
}

// Each press begins a run, and so do the wheel after the keys and a hand that has rested. What else is
// pressed while the mouse is held belongs to its run.
void CorvanIMemAPI::followRun(const QInputEvent& event) {
    constexpr quint64 rest = 1000; // ms; a key that is held repeats sooner
    const bool presses = event.type() != QEvent::KeyPress && event.type() != QEvent::Wheel;
    if (!presses && QApplication::mouseButtons()) return;
    const auto [type, time] = std::exchange(lastInput, {event.type(), event.timestamp()});
    if (!presses && event.type() == type && event.timestamp() - time < rest) return;
    const ApiLocker lock(mutex());
    undo.endRun();
}

bool CorvanIMemAPI::isDragged() const {
    return lastInput.type == QEvent::MouseButtonPress || lastInput.type == QEvent::MouseButtonDblClick;
}

bool CorvanIMemAPI::watchInput(QObject* watched, QEvent* event) {
    const int type = event->type();
    const bool presses = type == QEvent::MouseButtonPress;
    if (!presses && type != QEvent::MouseButtonDblClick && type != QEvent::KeyPress && type != QEvent::Wheel)
        return false;
    followRun(*static_cast<QInputEvent*>(event));
    auto* const control = presses ? dynamic_cast<TMemProxy*>(watched) : nullptr;
    if (!control) return false;

    auto* const press = static_cast<QMouseEvent*>(event);
    TMemProxy* const proxy = control->realMemoryProxy(press);
    if (!proxy || proxy->disabledUI() || press->button() != Qt::LeftButton) return false;
    if (!(press->modifiers() & Qt::ControlModifier) || proxy->numDefaultKind() <= 0) return false;
    const UserAct act(*proxy);
    if (press->modifiers() & Qt::ShiftModifier)
        proxy->reset2AltDefaults(0);
    else
        proxy->reset2defaults(0);
    return true;
}

// ---- Taking back

Result CorvanIMemAPI::MAPI_performUndoRedo(bool undoing) {
    const ApiLocker lock(mutex());
    const auto from = undoing ? UndoHistory::Undo : UndoHistory::Redo;
    undo.follow(*memory);
    if (undoing && heldTurns().takeBack()) return S_OK;
    if (const QString why = whyNotNow(from); !why.isEmpty()) {
        documentObject->tellLeftOut(why);
        if (const UndoStep* const next = undo.newest(from)) agreement().askFirst(next->changes);
        return E_FAIL;
    }
    auto back = takeBack(UndoStep(*undo.newest(from)));
    if (!back) {
        documentObject->tellLeftOut(QStringLiteral("The present user may not change this"));
        return E_FAIL;
    }
    undo.takeNewest(from);
    undo.push(undoing ? UndoHistory::Redo : UndoHistory::Undo, std::move(*back));
    showNewestStep();
    return S_OK;
}

bool CorvanIMemAPI::isNextStep(UndoHistory::List list, unsigned number) const {
    return undo.isNext(list, number) && isKnown(*undo.newest(list));
}

// The console may have another value by now where this step has changed one.
bool CorvanIMemAPI::isKnown(const UndoStep& step) const {
    return !fullyOnline() || (!recalledValues().isAwaited(step) && !heldTurns().isAwaited(step) &&
                              agreement().agreesOn(step.changes));
}

QString CorvanIMemAPI::whyNotNow(UndoHistory::List from) const {
    const UndoStep* const next = undo.newest(from);
    const auto takesThatBack = [this](const auto& entry) {
        return std::get<0>(entry.first) == undo.leftTo() && entry.second->lib_has_undo();
    };
    if (!next && std::ranges::any_of(libraryEntries, takesThatBack))
        return QStringLiteral("The UNDO of the %1 takes that back")
            .arg(undo.leftTo() == kSceneLibrary ? "scene list" : "library window");
    if (!next && from == UndoHistory::Undo) return QStringLiteral("There was nothing to undo");
    if (!next) return QStringLiteral("There was nothing to redo");
    if (isKnown(*next)) return {};
    return QStringLiteral("Not yet: what was done at the console is still being compared");
}

// With another type a processor begins with settings that may be others at the console. Some are as wanted
// here, and so were never sent.
void CorvanIMemAPI::sendSettingsOfTypes(std::span<const ParamValue> set) {
    for (const ParamValue& type : set)
        for (const ParamAddress& at : settingsOfType(*memory, type.at))
            (*memory)[at.module].MarkChanged(at.instance, at.parameter, Change::Console);
    distributeSoon();
}

// Values that somebody else has changed since stay, and so does all that isn't in the step.
std::optional<UndoStep> CorvanIMemAPI::takeBack(const UndoStep& step) {
    UndoStep back{.recall = step.recall, .number = step.number};
    std::vector<ParamValue> wanted;
    std::optional<ParamAddress> kept;
    for (const UndoStep::Change& each : step.changes) {
        if (step.stands(*memory, each)) {
            wanted.push_back({each.at, each.before});
            back.changes.push_back({each.at, rawValue(*memory, each.at), each.before});
        } else if (!kept && each.before != each.after) {
            kept = each.at;
        }
    }
    const QString staying = kept ? textOfKept(*kept, back) : QString();
    bool isRefused = false;
    const WayBack way = findWayBack(*memory, wanted, [&](const ParamValue& each) {
        const auto [module, parameter, instance] = each.at;
        isRefused |=
            store((*memory)[module], parameter, instance, each.value, Change::None, kFromApi) == Mem::Locked;
    });
    if (isRefused) return {};
    overwrittenBy(*memory, [&] { // which is no new act
        for (const auto& [at, value] : way.order)
            setForUser(short(at.module), short(at.parameter), short(at.instance), value, Change::All, 1);
    });
    sendSettingsOfTypes(way.order);
    bool isIdle = true;
    for (UndoStep::Change& each : back.changes) {
        each.after = rawValue(*memory, each.at);
        isIdle &= each.before == each.after;
    }
    if (!isIdle && way.left.empty() && staying.isEmpty())
        documentObject->tellBroughtBack(textOfBack(back));
    else
        documentObject->tellLeftOut(!way.left.empty()    ? textOfLeft(way.left.front().at)
                                    : !staying.isEmpty() ? staying
                                                         : "Nothing of that could be brought back");
    return isIdle ? UndoStep{} : back;
}
