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

// Names one that is known to be another, if there is any. It goes along with the one that is seen here, and
// UNDO sends only that.
QString warningOf(const Places& places, EntryAct act) {
    const auto mayBeAnother = [](const LibraryPlace& each) { return each.unsure && !each.missing; };
    const auto isAnother = [](const LibraryPlace& each) { return !each.titleThere.isNull(); };
    auto named = std::ranges::find_if(places, isAnother);
    const bool isKnown = named != places.end();
    if (!isKnown) named = std::ranges::find_if(places, mayBeAnother);
    if (named == places.end()) return {};
    const auto more = std::ranges::count_if(places, mayBeAnother) - 1;
    const QString title = named->titleThere.trimmed();
    return (isKnown ? "The console holds another entry " : "The console may hold another entry ") +
           (places.size() == 1 ? QStringLiteral("there") : QString::asprintf("at #%03d", named->number)) +
           (title.isEmpty() ? "" : QStringLiteral(", \"%1\"").arg(title)) +
           (more ? QStringLiteral(" and %1 more.").arg(more) : QStringLiteral(".")) +
           (act == EntryAct::Recall  ? ""
            : act == EntryAct::Clear ? " What it holds is removed, and UNDO doesn't bring it back."
                                     : " What it holds is replaced, and UNDO doesn't bring it back.");
}

} // namespace

bool confirmEntryAct(QWidget* parent, EntryAct act, const QString& question, bool wanted,
                     const std::function<Places()>& places, const std::function<MixThere()>& mix) {
    const QPointer<QWidget> alive(parent);
    Places shown = places();
    MixThere sounding = mix();
    const bool isStore = act == EntryAct::Store || act == EntryAct::StoreMix;
    const auto isMixUnsure = [&] { return isStore && sounding.unsure; };
    const auto asShown = [act](const LibraryPlace& then, const LibraryPlace& now) {
        return (act == EntryAct::Recall || then.record == now.record) && (then.unsure || !now.unsure);
    };
    for (QString news;;) {
        if (act == EntryAct::Recall && std::ranges::any_of(shown, &LibraryPlace::missing)) {
            UserDialogs::current().fail(parent, "TALVO V2", kConsoleLacksIt);
            return false;
        }
        if (!wanted && news.isEmpty() && warningOf(shown, act).isEmpty() && !isMixUnsure()) return true;
        QStringList text{question, news, lossOf(shown, act), warningOf(shown, act),
                         isMixUnsure()
                             ? "The console may have another mix since the break, and would store that one."
                             : ""};
        text.removeAll(QString());
        if (!UserDialogs::current().confirm(parent, "Confirmation", text.join("\n\n")) || !alive)
            return false;
        const Places seen = std::exchange(shown, places());
        if (shown.empty() && !seen.empty()) {
            UserDialogs::current().fail(parent, "TALVO V2", kEntryIsGone);
            return false;
        }
        const MixThere before = std::exchange(sounding, mix());
        const bool isSameMix = sounding.mark == before.mark, isDoubted = !before.unsure && isMixUnsure();
        if (isSameMix && !isDoubted && std::ranges::equal(seen, shown, asShown)) return true;
        news = !isSameMix  ? "Something was recalled or stored meanwhile, or channels have moved."
               : isDoubted ? ""
                           : "That has changed meanwhile.";
    }
}
