#include "utilities/entryquestion.h"

#include "utilities/userdialogs.h"

#include <QPointer>
#include <QWidget>

#include <algorithm>

namespace {

using Places = std::vector<LibraryPlace>;

constexpr char kConsoleLacksIt[] =
    "The console has no entry there, so this one has to be sent first: copy it in "
    "the list, and paste it where it is.";

QString lossOf(const Places& places, EntryAct act) {
    if (act == EntryAct::Recall || act == EntryAct::Change) return {};
    const auto used =
        std::ranges::count_if(places, [](const auto& place) { return !place.record.isEmpty(); });
    if (!used && std::ranges::any_of(places, &LibraryPlace::unsure)) return {}; // nobody knows
    const bool isOne = places.size() == 1;
    if (!used) return isOne ? QStringLiteral("It is empty now.") : QStringLiteral("They are empty now.");
    if (!isOne)
        return act == EntryAct::Clear ? QStringLiteral("%1 entries are removed.").arg(used)
                                      : QStringLiteral("%1 of %2 hold entries now, which are replaced.")
                                            .arg(used)
                                            .arg(places.size());
    const QString title = places.front().title.trimmed();
    return (title.isEmpty() ? QStringLiteral("The entry without a title")
                            : QStringLiteral("\"%1\"").arg(title)) +
           (act == EntryAct::Clear      ? " is removed."
            : act == EntryAct::StoreMix ? " there is replaced by the mix as it is now."
                                        : " there is replaced.");
}

QString listed(QStringList names, qsizetype most) {
    const qsizetype more = names.size() - most;
    const QString all = names.mid(0, most).join(", ");
    return more > 0 ? QStringLiteral("%1 and %2 more").arg(all).arg(more) : all;
}

// What stands in these places since they were shown. A question about a single one names that anyway.
QString newsOf(const Places& then, const Places& now) {
    QStringList names;
    for (const LibraryPlace& each : now) {
        const auto isIt = [&](const LibraryPlace& shown) {
            return shown.number == each.number && shown.record == each.record;
        };
        if (each.record.isEmpty() || std::ranges::any_of(then, isIt)) continue;
        const QString title = each.title.trimmed();
        names << QString::asprintf("#%03d", each.number) + (title.isEmpty() ? "" : " \"" + title + '"');
    }
    const bool isNamed = now.size() == 1 || names.isEmpty();
    return "That has changed meanwhile" + (isNamed ? "." : ": " + listed(names, 8) + '.');
}

// Names what the console holds beside what is seen here. Both go, and UNDO sends the one from here. Whoever
// recalls what is only there means that.
QString warningOf(const Places& places, EntryAct act) {
    const bool isOne = places.size() == 1;
    const QString at = isOne ? "" : "at ";
    QStringList others, onlyThere, unknown;
    for (const LibraryPlace& each : places) {
        if (!each.unsure || each.missing || (act == EntryAct::Recall && each.onlyThere)) continue;
        const QString place = isOne ? "there" : QString::asprintf("#%03d", each.number);
        const QString title = each.titleThere.trimmed();
        (each.onlyThere             ? onlyThere
         : each.titleThere.isNull() ? unknown
                                    : others)
            << place + (title.isEmpty() ? "" : (isOne ? ", \"" : " \"") + title + '"');
    }
    const QString loss = act == EntryAct::Recall ? ". That one is recalled."
                         : act == EntryAct::Clear
                             ? ". What it holds there is removed, and UNDO doesn't bring it back."
                             : ". What it holds there is replaced, and UNDO doesn't bring it back.";
    QStringList told;
    if (!others.isEmpty()) told << "The console holds another entry " + at + listed(others, 8) + loss;
    if (!onlyThere.isEmpty())
        told << (isOne ? "The console holds an entry " : "The console holds entries ") + at +
                    listed(onlyThere, 8) + (isOne ? " that isn't here" : " that aren't here") + loss;
    if (!unknown.isEmpty())
        told << "The console may hold another entry " + at + listed(unknown, 1) +
                    (act == EntryAct::Recall ? "." : ". UNDO wouldn't bring that back.");
    return told.join("\n\n");
}

} // namespace

bool confirmEntryAct(QWidget* parent, EntryAct act, const QString& question, bool wanted,
                     const std::function<Places()>& places, const std::function<MixThere()>& mix) {
    const QPointer<QWidget> alive(parent);
    const auto look = [&] {
        Places all = places();
        for (LibraryPlace& each : all) {
            if (!each.newThere || act == EntryAct::Recall) continue;
            each.unsure = true;
            each.missing = false;
        }
        return all;
    };
    Places shown = look();
    MixThere sounding = mix();
    const bool isStore = act == EntryAct::Store || act == EntryAct::StoreMix;
    const auto doubt = [&]() -> QString {
        if (!isStore) return {};
        return sounding.unsure ? "The console may have another mix since the break, and would store that one."
               : sounding.fading ? "Faders are still moving, and the console would store them where they are."
                                 : "";
    };
    // Whoever was told what the console holds is told again if it is something else by now. RECALL replaces
    // no entry, so a short break is no reason to ask about it twice.
    const auto asShown = [act](const LibraryPlace& then, const LibraryPlace& now) {
        const bool wasNamed = !then.titleThere.isEmpty();
        const bool isForgotten = act == EntryAct::Recall && now.titleThere.isNull();
        const bool isAsTold =
            now.missing || (!then.missing && (!wasNamed || isForgotten || then.titleThere == now.titleThere));
        return (act == EntryAct::Recall || then.record == now.record) &&
               (!now.unsure || (then.unsure && isAsTold));
    };
    for (QString news;;) {
        if (act == EntryAct::Recall && std::ranges::any_of(shown, &LibraryPlace::missing)) {
            UserDialogs::current().fail(parent, "TALVO V2", kConsoleLacksIt);
            return false;
        }
        if (!wanted && news.isEmpty() && warningOf(shown, act).isEmpty() && doubt().isEmpty()) return true;
        const QString told = doubt();
        QStringList text{question, news, lossOf(shown, act), warningOf(shown, act), told};
        text.removeAll(QString());
        if (!UserDialogs::current().confirm(parent, "Confirmation", text.join("\n\n")) || !alive)
            return false;
        const Places seen = std::exchange(shown, look());
        if (shown.empty() && !seen.empty()) {
            UserDialogs::current().fail(parent, "TALVO V2", kEntryIsGone);
            return false;
        }
        const MixThere before = std::exchange(sounding, mix());
        const bool isSameMix = sounding.mark == before.mark,
                   isDoubted = !doubt().isEmpty() && doubt() != told;
        if (isSameMix && !isDoubted && std::ranges::equal(seen, shown, asShown)) return true;
        news = !isSameMix  ? "Something was recalled or stored meanwhile, or channels have moved."
               : isDoubted ? ""
                           : newsOf(seen, shown);
    }
}
