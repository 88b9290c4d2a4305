// Ctrl+Z beside a colleague at the console. The rule stands in plainhistory.h: whatever control of any window
// is used, and whatever the colleague does meanwhile, both memories then hold what that plain list says.
//
// TALVO_UNDO gives the seconds that it runs, TALVO_SEED other luck.
#include "tests/undo/colleague.h"
#include "tests/undo/controls.h"
#include "tests/undo/hands.h"
#include "tests/undo/show.h"

namespace {

std::string differences(const Settings& from, const Settings& to, const char* word) {
    std::string all;
    int count = 0;
    for (std::size_t i = 0; i < from.size(); ++i)
        if (from[i] != to[i] && ++count <= 6)
            all += "\n      " + nameOf(settingAddresses()[i]) + ": " + std::to_string(to[i]) + word +
                   std::to_string(from[i]);
    return count > 6 ? all + "\n      and " + std::to_string(count - 6) + " more" : all;
}

class Evening {
public:
    explicit Evening(unsigned seed)
        : random(seed) {}

    // Some acts, and the keys that take them back and forth. Returns what went wrong, and what came before.
    std::string round() {
        story.clear();
        wrong.clear();
        over = false;
        alone = rounds++ < 10;
        history.end();
        show.desk.api->MAPI_flushUndoBuffers();
        QWidget* window = nullptr;
        const int times = 1 + below(random, 3);
        for (int n = 0; n < times; ++n) {
            if (!window || below(random, 3) == 0) window = show.open(random);
            if (window) use(*window);
        }
        for (int n = 0; n < times && !over; ++n) press(Undo);
        if (window && !over && below(random, 4) == 0) use(*window);
        for (int n = below(random, times + 1); n > 0 && !over; --n) press(Redo);
        show.closeAll();
        return wrong.empty() ? "" : story + wrong;
    }

    int acts = 0, actsOfColleague = 0, kept = 0;

private:
    enum Key { Undo, Redo };

    // Not every control has a use for every way, so a hand tries some until a setting is another one, or an
    // entry of a list. All before that were no acts.
    void use(QWidget& window) {
        const Settings before = show.here();
        Settings after = before;
        tell("in " + window.windowTitle().toStdString());
        show.watchLists();
        bool ends = false;
        for (int tries = 0; tries < 8 && after == before && !ends; ++tries) {
            if (!tryControl(window)) break;
            after = show.here();
            ends = show.endedHistory() || hasTakenBackAStoreOfTheSame();
        }
        show.rest();
        ends |= show.endedHistory();
        after = show.here();
        story += differences(before, after, ", before ");
        if (ends) {
            tell("  which can't be taken back");
            history.end();
        } else if (after != before && !isDoneByKey(before, after)) {
            ++acts;
            history.acted(before, after);
        }
        letColleagueAct(changesBetween(before, after));
    }
    // Any factory preset, which is another one at the console, into one of the first channels or racks.
    bool recallPreset() {
        constexpr struct {
            int library, presets, first, count;
        } all[] = {{kInputChannelLibrary, 1, 0, 12}, {kOutputChannelLibrary, 1, kFirstMix, 4},
                   {kInputEQLibrary, 40, 0, 12},     {kOutputEQLibrary, 3, kFirstMix, 4},
                   {kGEQLibrary, 1, 0, 4},           {kEffectLibrary, 48, 0, 4}};
        const auto& [library, presets, first, count] = anyOf(random, all);
        const int entry = show.desk.library(library).GetFirstNumber() + below(random, presets);
        const int into = first + below(random, count);
        lastUse = "preset " + std::to_string(entry) + " of library " + std::to_string(library) +
                  " is recalled into " + std::to_string(into);
        tell("  " + lastUse);
        show.desk.api->MAPI_recallLibrary(library, entry, short(into), 0);
        show.rest();
        return true;
    }
    bool tryControl(QWidget& window) {
        if (below(random, 12) == 0) return recallPreset();
        const auto sorts = controlsOf(window);
        if (sorts.empty()) return false;
        // Half of the time one of the first channels, as those have partners.
        const auto& sort = anyOf(random, sorts);
        const int count = int(sort.size()), reached = below(random, 2) ? count : std::min(count, 12);
        QWidget& control = *sort[std::size_t(below(random, reached))];
        const Hands::Way& way = anyOf(random, Hands::ways);
        const QPoint at(below(random, control.width()), below(random, control.height()));
        lastUse = describe(control) + " is " + way.name;
        tell("  " + lastUse);
        hands.use(control, way, at);
        return true;
    }
    bool isUndoOfAList() const { return lastUse.find("onoffUndo") != std::string::npos; }
    // An entry that was stored over an equal one is as before when that is taken back. It shows nowhere else.
    bool hasTakenBackAStoreOfTheSame() {
        const MemLocker lock(*show.desk.api);
        const UndoHistory& steps = show.desk.api->undoHistory();
        return isUndoOfAList() && !steps.newest(UndoHistory::Undo) && !steps.newest(UndoHistory::Redo);
    }
    // The library's UNDO takes back a preset's recall, and does it again, as the keys do.
    bool isDoneByKey(const Settings& before, const Settings& after) {
        if (!isUndoOfAList()) return false;
        for (const auto key : {&PlainHistory::undo, &PlainHistory::redo})
            if (PlainHistory then = history; (then.*key)(before) == after) {
                history = std::move(then);
                return true;
            }
        return false;
    }
    void letColleagueAct(const std::vector<ParamAddress>& changed) {
        if (alone || changed.empty() || below(random, 2)) return;
        ++actsOfColleague;
        const Settings before = show.here();
        tell(colleague.act(anyOf(random, changed)));
        show.rest();
        history.touched(before, show.here());
    }

    void press(Key key) {
        const Settings now = show.here(), console = show.atTheConsole();
        const bool lit = show.desk.api->MAPI_performUndoRedo(key == Undo) == S_OK;
        const bool left = history.has(key == Undo);
        const Settings wanted = key == Undo ? history.undo(now) : history.redo(now);
        show.rest();
        tell(std::string(key == Undo ? "Ctrl+Z" : "Ctrl+Y") + (lit ? "" : ", which is dark"));
        const Settings found = show.here();
        wrong = differences(wanted, found, ", not ");
        if (lit != left) wrong += lit ? "\n    but nothing was left" : "\n    but something was left";
        // Values that were the same at the console are still.
        Settings there = show.atTheConsole();
        for (std::size_t i = 0; i < there.size(); ++i)
            if (console[i] != now[i]) there[i] = found[i];
        if (there != found) wrong += "\n    but at the console" + differences(found, there, ", not ");
        over = !wrong.empty();
        if (!over) return letColleagueAct(changesBetween(now, wanted));
        // Left alone, Ctrl+Z brings back all. Before Ctrl+Y he may have done something else.
        const bool mayStay = !alone || key == Redo;
        if (mayStay && there == found && lit == left && isKeptByPartners(now, wanted, found)) wrong.clear();
    }
    // A value may stay that can't come back, or not without moving others away: then no hand can set it
    // either. The rest of its act may stay with it, but only as a whole.
    bool isKeptByPartners(const Settings& now, const Settings& wanted, const Settings& found) {
        bool held = false, free = false;
        for (std::size_t i = 0; i < now.size(); ++i) {
            if (found[i] == wanted[i]) continue;
            if (found[i] != now[i]) return false;
            const Settings before = show.here();
            if (before[i] == wanted[i]) continue; // it has moved along with another one
            const ParamAddress at = settingAddresses()[i];
            show.desk.set(at.module, at.parameter, at.instance, wanted[i]);
            show.rest();
            const Settings after = show.here();
            const auto hasComeBack = [&](const ParamAddress& each) {
                return after[settingAt(each)] == wanted[settingAt(each)];
            };
            const bool comes =
                after[i] == wanted[i] && std::ranges::all_of(changesBetween(before, after), hasComeBack);
            (comes ? free : held) = true;
        }
        const bool isKept = held && (!free || found == now);
        kept += isKept;
        return isKept;
    }

    void tell(const std::string& line) { story += "\n  " + line; }

    Random random;
    Show show{random};
    Hands hands{random};
    Colleague colleague{show.desk, random};
    PlainHistory history;
    std::string story, lastUse, wrong;
    int rounds = 0;
    bool over = false; // the round
    bool alone = true; // the colleague comes later
};

TEST(CtrlZ, TakesBackTheLastActAndNothingElse) {
    const QDeadlineTimer end(qint64(1000 * qEnvironmentVariable("TALVO_UNDO").toDouble()));
    unsigned seed = qEnvironmentVariable("TALVO_SEED", "1").toUInt();
    int acts = 0, actsOfColleague = 0, kept = 0, faults = 0;
    do {
        Evening evening(seed);
        for (int round = 0; round < 20; ++round) {
            const std::string fault = evening.round();
            faults += !fault.empty();
            if (!fault.empty()) ADD_FAILURE() << "TALVO_SEED=" << seed << ", round " << round << fault;
        }
        acts += evening.acts;
        actsOfColleague += evening.actsOfColleague;
        kept += evening.kept;
        ++seed;
    } while (!end.hasExpired());
    printf("%d acts, %d of the colleague, %d kept by partners, %d faults\n", acts, actsOfColleague, kept,
           faults);
    EXPECT_GT(acts, 10);
    EXPECT_LE(kept, 2 + acts / 20);
}

} // namespace
