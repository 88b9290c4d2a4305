// Two users and their scenes: he sits at the editor, she at the console. Both store, recall, rename, remove,
// move, paste and take back. He opens Re-Synchronize and answers what he is asked, while cables, the MIDI
// port and the console's power come and go. What they may expect:
//
// - LOST: No scene is lost unnamed. Each that somebody has made is in one of the two memories, until a user
//   removes or replaces it. What he removes was there when a question named it, by number or title, or
//   counted it. What she removes, a line tells him, if he had it, too. Nor is his mix lost: the level that he
//   has given a fader is here or there until somebody recalls another, or he is told.
// - CUE: What sounds after a RECALL that didn't ask is what stands here under that number. A scene that she
//   has moved or replaced while nothing got here may sound instead, but only once, and the line names it.
// - STORE: If it doesn't warn, the console keeps the mix that is shown here.
// - LATE: Nothing happens by itself long after it was asked for, nor once a window has said that the console
//   doesn't answer or that nothing was done.
// - HANGS: The windows always react. OK leads to something, or can be pressed again. With all plugs in, the
//   two come to rest, and can be brought together.
// - REST: Once all is plugged in and nobody works, nothing differs under a green lamp, and the line beside it
//   tells of the scenes and presets that do.
// - REASON: What the two are said to have parted for is true. A mix isn't from this show if that is another
//   console's, or if she has replaced all scenes that both had.
// - NEEDLESS: RECALL doesn't ask about a scene that has been the same on both sides for minutes. After a
//   break in which nobody has changed anything, it asks once, or twice with quick cues. If she has corrected
//   one to four cues in that, at most three of the others ask.
//
// WIDE=... plays more of one kind, or all of them: he begins new sessions (sessions), stops transfers (stop)
// and recalls many cues at once (burst), she pairs channels (pairs), messages lose bytes (bytes) or stand
// still (stall), the console has other manners (manners), and the line another speed (speed).
#include "console/link/corvanimemapi.h"
#include "tests/equality/hurry.h"
#include "tests/evenings/evening.h"
#include "tests/evenings/stage.h"
#include "tests/evenings/waiting.h"

#include "utilities/docusaveload.h"

#include <QDialogButtonBox>
#include <QIODevice>
#include <QProgressDialog>
#include <QPushButton>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <random>
#include <set>

namespace {

constexpr double soon = 40, // seconds that an act may take over a MIDI cable
    ages = 90,              // without any sign of going on
    stands = 120,           // that the line tells which scenes she has removed
    compared = 190,         // until the scenes are, as the manual says
    fetched = 30,           // until the mix of another scene is: no scene is compared meanwhile
    cue = 4;                // of the cable's time, to see where the faders go
constexpr int mixFader = 42, firstOfBand = 11; // channels

double pauseOf(Chance& user) {
    return user.in100(75) ? user.from(.1, 4) : user.in100(70) ? user.from(4, 20) : user.from(20, 100);
}

class ScenesEvening : Stage, UserDialogs {
public:
    explicit ScenesEvening(Story& story)
        : story(story) {}

    void play() {
        std::thread([this] { watchWindows(); }).detach();
        QTimer tick;
        tick.callOnTimeout([this] { everybodyElse(); });
        tick.start(100);
        begin();
        const int cues = his.one({10, 30, 90});
        for (const double end = story.now() + 900; story.now() < end;)
            his.in100(cues) ? cuesAfterBreak()
            : his.in100(35) ? show()
            : his.in100(20) ? coffee()
                            : rehearsal();
        comeToRest();
        isOver = true;
    }

private:
    using Act = void (ScenesEvening::*)(int scene);

    // ---- The story

    void isBroken(const char* rule, const QString& what) { isBroken(rule, what, story.now()); }
    void isBroken(const char* rule, const QString& what, double since) {
        story.isBroken(rule, what + " (" + lastLamp + wiresNow + ')', since);
    }
    QString lamp() const {
        const QString text = lampText(api->MAPI_online());
        return difference().isEmpty() ? text : text + ": " + difference();
    }
    bool isSettled() const {
        return is(Online::InStep | Online::MixAgrees | Online::Apart) || !is(Online::Wanted);
    }

    // ---- LOST

    struct Told {
        double at;
        QString text;
        bool isLine = false;
        double until = 1e9; // the act that it was about is over
        double atLeast = 0; // as what is fetched may come later
    };
    struct Known {
        std::set<std::pair<int, QString>> places; // numbers and titles
        double came = 0, gone = 0;
        bool isByHer = false, isToTell = false; // as he had it, too
    };
    static bool isIn(const Scenes& all, int mix) {
        return std::ranges::any_of(all, [=](const auto& each) { return each.second.mix == mix; });
    }
    static QString listOf(const Scenes& scenes) {
        QString list;
        for (const auto& [number, scene] : scenes) list += QString(" %1:%2").arg(number).arg(scene.mix);
        return list;
    }
    void lookForScenes(const Scenes& ours, const Scenes& theirs) {
        const QString lists = "here" + listOf(ours) + ", there" + listOf(theirs);
        if (story.isTold && std::exchange(lastLists, lists) != lists)
            story.say("  scenes: %s", qUtf8Printable(lists));
        for (const Scenes* side : {&ours, &theirs})
            for (const auto& [number, scene] : *side) {
                const auto [each, isNew] = known.try_emplace(scene.mix);
                if (isNew) each->second.came = story.now();
                each->second.places.emplace(number, scene.title);
            }
        for (auto& [mix, scene] : known) {
            const bool isGone = !isIn(ours, mix) && !isIn(theirs, mix);
            if (isGone && !scene.gone) ++timesGone[mix];
            scene.gone = !isGone ? 0 : scene.gone ? scene.gone : story.now();
        }
        judgeScenes(ages); // it may still come back, and a line be late
    }
    void judgeScenes(double after) {
        std::erase_if(known, [&](const auto& each) {
            const auto& [mix, scene] = each;
            if (!scene.gone || story.now() < scene.gone + after) return false;
            if (isExplained(mix, scene)) return true;
            QString text = QString("mix %1").arg(mix);
            for (const auto& [number, title] : scene.places)
                text += QString::asprintf(", #%03d ", number) + title;
            isBroken("LOST",
                     "a scene is in neither memory" +
                         QString(scene.isByHer ? ", and no line told that she removed it: " : ": ") + text,
                     scene.gone);
            return true;
        });
    }
    bool isExplained(int mix, const Known& scene) const {
        if (scene.isByHer && !scene.isToTell) return true;
        // He was about to store this mix, and hasn't. A store of hers that was repeated here had got it.
        const auto isHis = [&](const auto& place) {
            return place.first == stored.at(mix) || place.second == QString("P%1").arg(mix);
        };
        if (stored.contains(mix) && std::ranges::none_of(scene.places, isHis)) return true;
        // UNDO takes his own scene back. The second time it removes again what it has brought back.
        const auto isBefore = [&](double undo) { return scene.gone > undo - 1 && scene.gone < undo + soon; };
        const bool isUndone = std::ranges::any_of(undos, isBefore);
        if (isUndone && (stored.contains(mix) || timesGone.at(mix) > 1)) return true;
        return std::ranges::any_of(told, [&](const Told& each) {
            const bool isInTime = each.isLine
                                      ? each.at > scene.gone - stands && each.at < scene.gone + ages
                                      : scene.gone > each.at - 1 && (isUndone || scene.gone < each.until);
            const bool wasThere = each.isLine || scene.came < each.at + 2; // nobody reads more quickly
            return isInTime && wasThere && names(each, scene);
        });
    }
    static bool names(const Told& told, const Known& scene) {
        static const QRegularExpression more("and \\d+ more"),
            counted("entries are removed|hold entries now|all \\d+ scenes|may differ|may hold another|"
                    "holds an(other)? entry there|entry without a title");
        return told.text.contains(more) || (!told.isLine && told.text.contains(counted)) ||
               std::ranges::any_of(scene.places, [&](const auto& place) {
                   const auto& [number, title] = place;
                   return told.text.contains('"' + title + '"') ||
                          (title.isEmpty() && (told.text + ',').contains(QString("Scene %1,").arg(number))) ||
                          (!told.isLine && told.text.contains(QString::asprintf("#%03d", number)));
               });
    }
    void lookForMix() {
        if (!level || levelHere(mixFader) == level || levelThere(mixFader) == level)
            return void(levelGone = 0);
        if (!levelGone) levelGone = story.now();
        if (story.now() < levelGone + 10) return;
        const QString name = QString("CH %1 ").arg(mixFader + 1);
        const auto isAboutIt = [&](const Told& each) {
            return each.at > levelSet && each.text.contains(name);
        };
        if (std::ranges::none_of(told, isAboutIt))
            isBroken(
                "LOST",
                QString("nobody told him that %1is no longer at %2, as he has set it").arg(name).arg(level),
                levelGone);
        level = 0;
    }

    // ---- CUE and STORE

    // What he has recalled or stored, until the console does it
    struct Order {
        double at;
        int number;
        Scene scene;       // as it stands here
        int sounded;       // there
        QByteArray record; // that was there
    };
    bool isConnected() const { return isPortIn && isWhole; }
    void followCue() {
        if (misheard && story.now() > misheard->at + 20) {
            const Misheard was = *std::exchange(misheard, {});
            const auto isIt = [&](const Told& each) {
                return each.isLine && each.at > was.at &&
                       each.text.contains('"' + was.sounding + "\" instead");
            };
            if (std::ranges::none_of(told, isIt)) isBroken("CUE", "no line tells that " + was.what, was.at);
        }
        if (!toSound || mixThere() == toSound->sounded) return;
        const Order was = *std::exchange(toSound, {});
        const Scenes theirs = there();
        const auto found = theirs.find(was.number);
        if (story.now() > was.at + 10 || found == theirs.end() || found->second.mix != mixThere()) return;
        const Scene& sounding = found->second;
        // One that she has stored anew is meant, too.
        if (sounding.mix == was.scene.mix || sounding.title == was.scene.title) return;
        if (const auto known = knownFrom.find(was.number); known != knownFrom.end() && was.at < known->second)
            return;
        const QString what = QString("\"%1\" sounds, though he has recalled %2 \"%3\"")
                                 .arg(sounding.title)
                                 .arg(was.number)
                                 .arg(was.scene.title);
        story.say("  %s", qUtf8Printable(what));
        if (misheardOnce && was.at > *misheardOnce + 5) isBroken("CUE", "once more " + what, was.at);
        if (!misheardOnce) misheardOnce = story.now();
        misheard = {story.now() - 1, sounding.title, what};
    }
    void followStore() {
        if (!toKeep) return;
        if (console.block('M', toKeep->number) == toKeep->record) {
            if (story.now() > toKeep->at + 10) toKeep.reset();
            return;
        }
        const Order was = *std::exchange(toKeep, {});
        const Scenes ours = here(), theirs = there();
        const auto found = theirs.find(was.number);
        if (found == theirs.end()) return;
        const auto isIt = [&](const auto& each) {
            return each.second.mix == found->second.mix && each.second.from == found->second.from;
        };
        if (isIt(std::pair(0, was.scene)) || std::ranges::any_of(ours, isIt)) return;
        isBroken("STORE",
                 QString("he has stored mix %1 from %2 at %3, and the console has kept %4 from %5 there")
                     .arg(was.scene.mix)
                     .arg(was.scene.from)
                     .arg(was.number)
                     .arg(found->second.mix)
                     .arg(found->second.from),
                 was.at);
    }

    // ---- LATE

    QString stateThere() const {
        return QString("sounds %1, scenes%2").arg(levelThere(hisFader)).arg(listOf(there()));
    }
    void lookForChanges() {
        const QString state = stateThere();
        const double enough = isFast && !sync ? 8 : soon;
        const bool isHers = story.now() < herCue + 2; // some consoles take that long
        if (state != lastState && !isHers && !progress && story.now() > lastHand + enough)
            isBroken("LATE", QString("the console changes by itself, %1 s after the last act here: %2 -> %3")
                                 .arg(int(story.now() - lastHand))
                                 .arg(lastState, state));
        lastState = state;
    }

    // ---- HANGS

    void watchWindows() {
        while (!isOver) {
            std::this_thread::sleep_for(std::chrono::seconds(5));
            if (isOver || story.now() < alive + ages) continue;
            isBroken("HANGS", "the windows don't react any more");
            tellWaiting();
            _exit(3);
        }
    }

    // ---- He, at the editor

    void begin() {
        fillConsole(wires.in100(40) ? 20 : 6);
        if (wires.in100(30)) // he has been at work before the console is switched on
            for (const int scene : {2, 4, 8}) storeHere(scene);
        plug(true, true);
        console.setAliveEvery(std::chrono::seconds(1));
        api->MAPI_setOnline(api->MAPI_online() | Online::Wanted);
        waitForRest();
        const int speed = isWide("speed") ? wires.one({31250, 12000, 1800}) : wires.in100(70) ? 3125 : 0;
        setSpeed(speed);
        isFast = !speed || speed > 10000;
        story.say("%s, %d scenes here, %d there", qUtf8Printable(lamp()), int(here().size()),
                  int(there().size()));
        lastState = stateThere();
        nextWire = story.now() + wires.from(5, 60);
        isPlaying = true;
    }
    void fillConsole(int scenes) {
        console.meanwhile([this, scenes] {
            const auto set = [this](const wire::Address& at, int v) { store.change(at, v); };
            CLibraryBase& list = *store.memory().library(kSceneLibrary);
            list.ClearUserEntries();
            // What all its scenes share. Without that they would look like the mix of a new console.
            for (int channel = firstOfBand; channel < hisFader; ++channel)
                set({kInputFader, kFader, channel}, 10 * channel + scenes);
            set({kSceneFadeTimeEnable, kFadeLevelOn, 0}, 1);
            for (int scene = 1; scene <= scenes; ++scene) {
                set({kInputFader, kFader, herFader}, ++count);
                mixSong(count, set);
                for (const int channel : {8, 9, 10}) { // travel for three seconds
                    set({kInputFader, kFader, channel}, wires.below(1000));
                    set({kInputFadeTime, kFadeLevelOn, channel}, 1);
                    set({kInputFadeTime, kFadeTime, channel}, 300);
                }
                giveTitle(QString("S%1").arg(count), set);
                list.Store(0, 0, scene, Change::None);
            }
        });
        console.setFades(SimConsole::Fades(wires.below(3)));
    }
    // Songs differ in far more than the hundred values that a hand may change.
    static void mixSong(int number, const std::function<void(const wire::Address&, int)>& set) {
        Chance song(number);
        for (int channel = firstOfBand; channel < hisFader; ++channel) {
            if (channel % 2) set({kInputFader, kFader, channel}, song.below(1000));
            for (const int send : {kMix1Level, kMix2Level, kMix5Level})
                set({kInputToMix, send, channel}, song.below(1000));
            for (const int gain : {kEQ1G, kEQ3G, kEQ4G}) set({kInputEQ, gain, channel}, song.below(50));
        }
    }
    void rehearsal() {
        static constexpr std::pair<Act, int> all[] = {
            {&ScenesEvening::storeHere, 20},   {&ScenesEvening::recallHere, 16},
            {&ScenesEvening::mixHere, 10},     {&ScenesEvening::clearHere, 6},
            {&ScenesEvening::renameHere, 6},   {&ScenesEvening::pasteHere, 8},
            {&ScenesEvening::dragHere, 10},    {&ScenesEvening::undoHere, 9},
            {&ScenesEvening::synchronize, 11}, {&ScenesEvening::goOnline, 7},
            {&ScenesEvening::saveSession, 2},  {&ScenesEvening::openSession, 2},
        };
        for (const double end = story.now() + his.from(60, 240); story.now() < end; pass(pauseOf(his))) {
            calmSince = story.now();
            for (Told& each : told)
                each.until = std::min(each.until, std::max(each.atLeast, story.now() + soon / 2));
            run(his.one(all), oneOf(here(), his));
            if (isWide("sessions") && his.in100(12)) run(&ScenesEvening::newSession, 0);
            if (isWide("burst") && his.in100(8)) burst();
        }
    }
    // Then he goes online, and amid what that leads to opens his file, perhaps.
    void newSession(int) {
        story.say("he begins a new session");
        const Scenes before = here();
        dynamic_cast<NS_Utilities::TDocuSaveLoad&>(*api->MAPI_qself()).DSL_newDocument();
        begun = story.now();
        pass(.02);
        forget(before, here(), there());
        level = 0;
        calmSince = story.now();
        pass(his.from(.1, 5));
        if (his.in100(20)) return;
        goOnline(0);
        pass(his.in100(50) ? his.from(.1, 5) : his.from(1, 40));
        if (his.in100(50)) openSession(0);
    }
    void burst() {
        story.say("20 cues in 10 s");
        for (int cues = 0; cues < 20; ++cues) {
            run(&ScenesEvening::recallHere, oneOf(here(), his));
            pass(his.from(.2, .8));
        }
    }
    // Line and console are worse than usual for a while.
    void misbehave() {
        nextOddity = story.now() + odd.from(5, 60);
        if (isWide("bytes")) {
            const double part = isGarbled ? 0 : odd.one({.02, .2});
            isGarbled = part > 0;
            if (isGarbled) nextOddity = story.now() + odd.from(1, 8);
            story.say("   -- %.0f %% of the messages lose bytes", 100 * part);
            for (Cable* const way : {&toConsole, &fromConsole}) way->garble(part);
            calmSince = story.now();
        }
        if (isWide("stall")) {
            const std::chrono::milliseconds time(1000 + odd.below(2500));
            story.say("   -- the console stands still for %d ms", int(time.count()));
            for (Cable* const way : {&toConsole, &fromConsole}) way->stall(time);
            stalledUntil = story.now() + time.count() / 1000.;
        }
        if (isWide("manners")) beOdd();
        if (isWide("pairs")) {
            const int first = 2 * odd.below(3) + (odd.in100(50) ? 256 : 0); // there the mixes begin
            story.say("   -- she pairs %d", first);
            console.command("ChlPirCp", odd.one({"PAIRONCP", "PAIRONRS", "PAIROFF_"}), {first, first + 1});
            calmSince = story.now();
        }
    }
    void beOdd() {
        const bool on = odd.in100(50);
        const std::chrono::milliseconds late(on ? 100 + odd.below(400) : 0);
        const auto which = std::size_t(odd.below(std::size(manners) + 1));
        const auto [manner, name] = manners[which % std::size(manners)];
        if (which < std::size(manners) && manner != SimConsole::Manner::Loads) {
            story.say("   -- the console %s %s", on ? "begins to" : "doesn't", name);
            return console.setManner(manner, on);
        }
        const bool isRecall = odd.in100(50);
        story.say("   -- the console %s after %d ms", isRecall ? "recalls" : "answers", int(late.count()));
        isRecall ? console.setRecallDelay(3 * late) : console.setDelay(late);
    }
    void coffee() {
        story.say("he is away");
        pass(his.from(60, 200));
    }
    // One cue after the other, and nobody touches cables or scenes.
    void show() {
        isShow = true;
        plugAll();
        if (wires.in100(60)) {
            const double time = wires.from(1, 14);
            story.say("a break of %.1f s", time);
            isWhole = false;
            plug(false, false);
            pass(time);
            plug(true, true);
            isWhole = true;
        }
        if (!is(Online::Wanted)) run(&ScenesEvening::goOnline, 0);
        const double each = his.one({12., 20., 25., 45., 75.});
        story.say("a show with a cue each %.0f s", each);
        calmSince = story.now();
        for (const double end = story.now() + his.from(240, 420); story.now() < end;
             pass(each * his.from(.8, 1.2)))
            run(&ScenesEvening::recallHere, oneOf(here(), his));
        isShow = false;
        nextWire = story.now() + 5;
    }
    // The two are in step, and a cue sounds. Then nothing gets through. They may go on with their lists, or
    // she corrects some cues.
    void cuesAfterBreak() {
        isShow = true;
        plugAll();
        bringTogether();
        run(&ScenesEvening::recallHere, oneOf(here(), his));
        pass(his.from(.5, 12));
        corrected.clear();
        const bool isCorrected = hers.in100(30), isLost = !isCorrected && his.in100(40); // the first cue
        const bool isCalm = isLost || (!isCorrected && wires.in100(40));
        isCorrected ? correctInBreak() : breakOff(isLost, isCalm);
        if (isLost) {
            pass(his.from(2, 15));
            run(&ScenesEvening::storeHere, oneOf(here(), his));
        } else {
            pass(his.from(.5, 6)); // nobody presses RECALL in the very moment
            if (isCalm || isCorrected) mayAsk = isCorrected ? 3 : 2;
        }
        const double each = his.one({6., 8., 12., 20.});
        story.say("a cue each %.0f s", each);
        const int cues = isLost ? 2 : isCorrected ? 10 : 5 + his.below(8);
        for (int cue = 0; cue < cues; ++cue, pass(each * his.from(1, 1.4)))
            run(&ScenesEvening::recallHere, oneOf(here(), his));
        mayAsk.reset();
        isShow = false;
        nextWire = story.now() + 5;
    }
    void breakOff(bool isLost, bool isCalm) {
        const double time = isLost            ? wires.from(.3, 6)
                            : wires.in100(60) ? wires.from(.5, 14)
                                              : wires.from(14, 60);
        breakOff(time);
        const int acts = isCalm ? 0 : 1 + wires.below(3);
        for (int act = 0; act < acts; ++act) {
            pass(time / (acts + 1));
            static constexpr Act all[] = {&ScenesEvening::cutThere, &ScenesEvening::insertThere,
                                          &ScenesEvening::loadThere};
            actThere(all[hers.below(time > 5 ? 3 : 2)], oneOf(there(), hers)); // no show loads as quickly
            if (his.in100(10)) run(&ScenesEvening::dragHere, oneOf(here(), his));
        }
        if (isLost) run(&ScenesEvening::recallHere, oneOf(here(), his));
        pass(time / (acts + 1));
        plugAll();
    }
    void breakOff(double time) {
        const bool isPort = wires.in100(50);
        story.say("-- %s for %.1f s", isPort ? "the MIDI port is gone" : "both cables are out", time);
        begins(isPort ? Port : Cables, time);
    }
    void correctInBreak() {
        const int cues = 1 + hers.below(4);
        const auto correct = [this] {
            const Scenes all = withOwnTitles(there());
            if (!all.empty()) actThere(&ScenesEvening::correctThere, oneOf(all, hers));
        };
        if (wires.in100(30)) return sleep(cues, correct);
        const double time = wires.from(10 * cues, 60);
        breakOff(time);
        for (int cue = 0; cue < cues; ++cue) {
            pass(time / (cues + 1));
            correct();
        }
        pass(time / (cues + 1));
        plugAll();
    }
    // Of several with the same title nobody can tell which one was corrected.
    static Scenes withOwnTitles(const Scenes& all) {
        Scenes found = all;
        std::erase_if(found, [&](const auto& each) {
            const auto isNamesake = [&](const auto& other) {
                return other.second.title == each.second.title;
            };
            return std::ranges::count_if(all, isNamesake) > 1;
        });
        return found;
    }
    void run(Act act, int scene) {
        lastHand = story.now();
        (this->*act)(scene);
        isConfirmed = false;
        lastHand = story.now();
    }
    static int oneOf(const Scenes& all, Chance& chance) {
        return all.empty() ? 1 : std::next(all.begin(), chance.below(int(all.size())))->first;
    }

    void storeHere(int scene) {
        if (his.in100(60)) scene = 1 + his.below(places);
        story.say("he stores %d (mix %d)", scene, ++count);
        stored[count] = scene;
        setHere(hisFader, count);
        const QByteArray before = here()[scene].record, theirs = console.block('M', scene);
        const double since = story.now();
        asked.clear();
        his.in100(50) ? pressInMaster("scene_store_btn", scene) : pressInList("onoffStore", scene);
        const Scene now = here()[scene];
        const bool isMeant = now.record != before && !asked.contains("another mix");
        // What she recalls has to get here first, and so has another scene than his that he has recalled.
        const bool isShown = std::max(another, herMix) < parting.agreed - 1;
        if (isMeant && isConnected() && is(Online::Wanted) && isShown && story.now() > pluggedAt + 2 &&
            changedThere[scene] < since)
            toKeep = {story.now(), scene, now, 0, theirs};
        type(QString("P%1").arg(count));
    }
    void recallHere(int scene) {
        const Scenes ours = here(), theirs = there();
        const bool isSame = theirs.contains(scene) && ours.contains(scene) &&
                            ours.at(scene).record == theirs.at(scene).record;
        const double since = std::max(std::exchange(lastCue, story.now()), calmSince);
        calmSince += std::max(0., std::min(story.now(), another + fetched) - since) + cue;
        story.say("he recalls %d (%s for %.0f s)", scene, isSame ? "the same on both sides" : "another there",
                  story.now() - calmSince);
        level = 0;
        mayNotAsk = isSame && story.now() > calmSince + compared;
        isCue = isSame && !corrected.contains(scene);
        const int sounded = mixThere();
        asked.clear();
        his.in100(50) ? pressInMaster("scene_recall_btn", scene) : pressInList("onoffRecall", scene);
        mayNotAsk = isCue = false;
        const bool sounds = api->MAPI_getValue(kBackupLibrary, kLibLast, kSceneLibrary, 0, nullptr) == scene;
        if (sounds) another = isSame ? 0 : story.now();
        toSound.reset();
        if (sounds && asked.isEmpty() && ours.contains(scene))
            toSound = {story.now(), scene, ours.at(scene), sounded, {}};
    }
    void mixHere(int) {
        story.say("he moves fader %d to %d", mixFader + 1, ++count);
        setHere(mixFader, count);
        level = levelHere(mixFader) == count ? count : 0; // or it was refused, and he sees that
        levelSet = story.now();
    }
    void clearHere(int scene) {
        story.say("he clears some scenes from %d on", scene);
        pressInList("onoffClear", scene, 1 + his.below(2));
    }
    void renameHere(int scene) {
        story.say("he renames %d", scene);
        const Scenes before = here();
        const QString title = QString("R%1").arg(++count);
        choose(scene);
        key(Qt::Key_F2);
        type(title);
        // She may have removed it at once.
        if (before.contains(scene)) known[before.at(scene).mix].places.emplace(scene, title);
    }
    void pasteHere(int scene) {
        const int to = 1 + his.below(places);
        story.say("he pastes some scenes from %d on at %d", scene, to);
        choose(scene, 1 + his.below(2));
        key(Qt::Key_C, Qt::ControlModifier);
        choose(to);
        key(Qt::Key_V, Qt::ControlModifier);
    }
    void dragHere(int scene) {
        const int to = 1 + his.below(places);
        const Where where = his.one({Above, Onto, Below});
        story.say("he drags some scenes from %d on %s %d", scene, std::array{"above", "onto", "below"}[where],
                  to);
        drag(scene, 1 + his.below(2), where, to);
    }
    void undoHere(int) {
        story.say("he presses UNDO");
        level = 0;
        undos.push_back(story.now());
        pressInList("onoffUndo");
        undos.push_back(story.now()); // a question may have stood for long
    }
    void synchronize(int) {
        story.say("he opens Re-Synchronize");
        pressInMaster("resync_btn");
    }
    void goOnline(int) {
        story.say("he presses ONLINE");
        pressInMaster("online_offline_btn");
    }

    void saveSession(int) {
        story.say("he saves the session");
        file.clear();
        QDataStream stream(&file, QIODevice::WriteOnly);
        if (api->MAPI_saveViaStream(stream) != S_OK) isBroken("LOST", "the session can't be saved");
    }
    void openSession(int) {
        if (file.isEmpty()) return saveSession(0);
        story.say("he opens the session that he has saved");
        const Scenes before = here();
        QDataStream stream(file);
        if (api->MAPI_loadViaStream(stream) != S_OK) isBroken("LOST", "the session can't be opened");
        forget(before, here(), there());
        level = 0;
        calmSince = story.now();
    }
    // Whoever exchanges a whole memory knows that its scenes go.
    void forget(const Scenes& before, const Scenes& after, const Scenes& others) {
        for (const auto& [number, scene] : before)
            if (!isIn(after, scene.mix) && !isIn(others, scene.mix) && known.erase(scene.mix))
                ++timesGone[scene.mix]; // UNDO may bring it back
    }

    // ---- What he is asked and told

    Answer ask(QWidget*, const QString&, const QString& text) override {
        story.say("   asked: %s", qUtf8Printable(text));
        if (mayNotAsk)
            isBroken("NEEDLESS",
                     QString("after %1 s without a difference: ").arg(int(story.now() - calmSince)) + text);
        if (isCue && mayAsk && *mayAsk <= 0)
            isBroken("NEEDLESS", (corrected.empty() ? "once more after a break without a change: "
                                                    : "once more, as others were corrected in the break: ") +
                                     text);
        asked += text;
        tugAtWires();
        pass(fingers.in100(85) ? fingers.from(.5, 5) : fingers.from(5, 60));
        const bool isYes = !text.startsWith("Save") && fingers.in100(75);
        story.say("   he answers %s", isYes ? "Yes" : "No");
        if (isYes && isCue && mayAsk) --*mayAsk; // after a No the console has heard of no cue
        if (isYes)
            told.push_back({story.now(), text.section("\n\n", 1)}); // before that it only says what he does
        lastHand = story.now();
        return isYes ? Yes : No;
    }
    bool confirm(QWidget* parent, const QString& caption, const QString& text) override {
        return ask(parent, caption, text) == Yes;
    }
    void warn(QWidget*, const QString&, const QString& text) override {
        story.say("   told: %s", qUtf8Printable(text));
        told.push_back({story.now(), text});
        pass(fingers.from(.5, 5));
        lastHand = story.now();
    }
    void fail(QWidget* parent, const QString& caption, const QString& text) override {
        warn(parent, caption, text);
    }
    void hint(const QString& text) override { story.say("   hint: %s", qUtf8Printable(text)); }
    QString fileToSave(QWidget*, const QString&, const QString&, const QString&, QString*) override {
        return {};
    }
    QString fileToOpen(QWidget*, const QString&, const QString&, QString*) override { return {}; }

    void useWindows() {
        QWidget* const modal = QApplication::activeModalWidget();
        auto* const dialog =
            modal && modal->objectName() == "askUser2Sync" ? static_cast<QDialog*>(modal) : nullptr;
        if (sync && !dialog) syncClosed();
        if (dialog && !sync) syncOpened();
        sync = dialog;
        if (sync) return useSync();
        auto* const shown = qobject_cast<QProgressDialog*>(modal);
        if (!shown != !progress) progressChanged(shown);
        progress = shown;
        if (!progress) return;
        for (Told& each : told) // is still being done
            if (each.until > story.now()) each.until = std::max(each.until, story.now() + soon / 2);
        const QString state = QString("%1 %2").arg(progress->labelText()).arg(progress->value());
        if (std::exchange(lastProgress, state) != state) progressAt = story.now();
        auto* const stop = progress->findChild<QAbstractButton*>();
        if (story.now() > progressAt + ages) {
            isBroken("HANGS", "a window only says: " + state);
            stop->click();
        } else if (!isResolute && fingers.below(isWide("stop") ? 40 : 1500) == 0) {
            story.say("   he presses Stop");
            stop->click();
        }
    }
    void progressChanged(bool isShown) {
        story.say("   %s", isShown ? "a window shows how far it is" : "that window is closed");
        progressAt = calmSince = story.now();
        if (isShown && story.now() > lastHand + soon)
            isBroken(
                "LATE",
                QString("a transfer begins %1 s after the last act here").arg(int(story.now() - lastHand)));
        if (!isShown) lastHand = story.now();
    }

    // ---- Re-Synchronize

    void syncOpened() {
        okAt = 0;
        isGivenUp = isCancelled = false;
        moreClicks = 0;
        nextClick = story.now() + fingers.from(.3, 8);
        patience = story.now() + fingers.one({10., 30., 100., 300.});
        syncTexts.clear();
        tugAtWires();
    }
    void syncClosed() {
        story.say("   Re-Synchronize is closed");
        if (isCancelled) return;
        if (isGivenUp) isBroken("LATE", "OK is carried out after the window has said that nothing was done");
        isConfirmed = true;
        told.push_back({.at = story.now() - 1, .text = syncTexts.join('\n'), .atLeast = story.now() + 300});
        if (okAt && (isUnanswered || story.now() > okAt + soon))
            isBroken("LATE",
                     QString("OK is carried out %1 s after it was pressed").arg(int(story.now() - okAt)));
    }
    void useSync() {
        const QString text = partOf<QLabel>(*sync, "replaced_item").text();
        if (syncTexts.isEmpty() || text != syncTexts.back()) {
            syncTexts << text;
            story.say("   it says: %s", qUtf8Printable(text));
            isGivenUp |= text.contains("Nothing was done");
        }
        QAbstractButton& ok = syncButton(QDialogButtonBox::Ok);
        if (ok.isEnabled()) okAt = 0;
        isUnanswered = okAt && (isUnanswered || text.contains("No answer"));
        if (!okAt || text.contains("No answer"))
            lookSince = story.now(); // else he waits for what OK leads to
        if (story.now() > lookSince + soon) {
            isBroken("HANGS", "since OK was pressed the window only says: " + text);
            lookSince = 1e9;
        }
        if (story.now() < nextClick) return;
        nextClick = story.now() + fingers.from(.5, 6);
        if (isResolute) return fetchAll(ok);
        if (ok.isEnabled() && moreClicks > 0) return pressOk(ok, --moreClicks);
        if (!ok.isEnabled()) return story.now() > patience ? cancel() : void();
        const int what = fingers.below(100);
        if (what < 15) return choose("pc2console_item");
        if (what < 25) return choose("console2pc_item");
        if (what < 35) return choose("allLibs_item");
        if (what < 42) return cancel();
        pressOk(ok, fingers.in100(20) ? 2 : 0);
    }
    void fetchAll(QAbstractButton& ok) {
        for (const char* const choice : {"console2pc_item", "allLibs_item"})
            if (!partOf<QAbstractButton>(*sync, choice).isChecked()) return choose(choice);
        if (ok.isEnabled()) pressOk(ok, 0);
    }
    QAbstractButton& syncButton(QDialogButtonBox::StandardButton which) {
        return *sync->findChild<QDialogButtonBox*>()->button(which);
    }
    using Stage::choose;
    void choose(const char* choice) {
        story.say("   he clicks %s", choice);
        lastHand = story.now();
        partOf<QAbstractButton>(*sync, choice).click();
    }
    void cancel() {
        story.say("   he presses Cancel");
        isCancelled = true;
        lastHand = story.now();
        syncButton(QDialogButtonBox::Cancel).click();
    }
    void pressOk(QAbstractButton& ok, int more) {
        story.say("   he presses OK");
        isGivenUp = false;
        syncTexts = {syncTexts.back()}; // what he agrees to
        if ((moreClicks = more)) nextClick = story.now() + .2;
        lastHand = okAt = calmSince = story.now();
        level = 0;
        ok.click();
    }

    // ---- She, at the console

    void actThere() {
        static constexpr std::pair<Act, int> all[] = {
            {&ScenesEvening::storeThere, 35}, {&ScenesEvening::recallThere, 15},
            {&ScenesEvening::clearThere, 8},  {&ScenesEvening::cutThere, 7},
            {&ScenesEvening::insertThere, 7}, {&ScenesEvening::pasteThere, 7},
            {&ScenesEvening::undoThere, 7},   {&ScenesEvening::moveFaderThere, 14},
        };
        const Act act = hers.one(all);
        actThere(act, oneOf(there(), hers));
    }
    void actThere(Act act, int scene) {
        const Scenes before = there(), ours = here();
        (this->*act)(scene);
        const Scenes after = there();
        for (int number = 1; number <= lastPlace; ++number) {
            const auto mixIn = [=](const Scenes& all) {
                const auto found = all.find(number);
                return found == all.end() ? 0 : found->second.mix;
            };
            if (mixIn(before) == mixIn(after)) continue;
            changedThere[number] = story.now();
            if (toKeep && toKeep->number == number) toKeep.reset();
            knownFrom[number] = isConnected() ? story.now() + (isFast ? 2 : 5) : breakKnownFrom;
        }
        Scenes lasting = after; // what he has moved is about to be written over at its old place
        std::erase_if(lasting, [&](const auto& each) {
            const auto& [number, scene] = each;
            return progress && before.contains(number) && before.at(number).mix == scene.mix &&
                   ours.contains(number) && ours.at(number).mix != scene.mix;
        });
        for (const auto& [number, scene] : before) {
            const bool isUntouched = after.contains(number) && after.at(number).mix == scene.mix;
            if (isUntouched || isIn(lasting, scene.mix)) continue;
            Known& taken = known[scene.mix];
            taken.places.emplace(number, scene.title);
            taken.isByHer = true;
            const bool isSameTitle = after.contains(number) && after.at(number).title == scene.title;
            // No line tells of those, nor of a store of hers that she takes back, nor of what she removes
            // once he has agreed to fetch all that there is, or before a new session of his had all that.
            const bool isHerStore = act == &ScenesEvening::undoThere && storedThere.contains(scene.mix);
            taken.isToTell =
                isIn(ours, scene.mix) && !isSameTitle && !isHerStore && !isFetchingAll() && begun <= inStep;
        }
        calmSince = story.now();
        lastState = stateThere();
    }
    bool isFetchingAll() const {
        static const QRegularExpression librariesHere("Replaced here:.* libraries");
        return isConfirmed && syncTexts.back().contains(librariesHere);
    }
    void does(const char* command, std::initializer_list<int> operands) {
        console.command(command, "SCENE___", operands);
    }
    void storeThere(int scene) {
        const Scenes before = there();
        const bool isAgain = hers.in100(25) && before.contains(scene);
        if (!isAgain) scene = 1 + hers.below(places);
        storeThere(scene, isAgain ? before.at(scene).title : QString("T%1").arg(count + 1));
    }
    void storeThere(int scene, const QString& title) {
        const auto set = [this](const wire::Address& at, int v) { console.edit(at, v); };
        story.say("      she stores %d \"%s\" (mix %d)", scene, qUtf8Printable(title), ++count);
        const bool isEmpty = console.value({kBackupLibrary, kLibLast, kSceneLibrary}) == 0;
        if (isEmpty) level = 0; // the mix with which the console came back is a scene of hers from now on
        if (isConnected()) herMix = story.now();
        set({kInputFader, kFader, herFader}, count);
        giveTitle(title, set);
        storedThere.insert(count);
        does("LibStr__", {scene, wholeMix});
    }
    // The rest of it stays as it is.
    void correctThere(int scene) {
        const QString title = there().at(scene).title;
        recallThere(scene);
        for (int turns = 1 + hers.below(5); turns > 0; --turns)
            console.edit({kInputEQ, kEQ3G, hers.below(hisFader)}, hers.below(50));
        storeThere(scene, title);
        corrected.insert(scene);
    }
    void recallThere(int scene) {
        story.say("      she recalls %d", scene);
        herCue = story.now();
        if (isConnected()) herMix = story.now();
        toSound.reset();
        level = 0;
        does("LibRcl__", {scene, wholeMix});
    }
    void clearThere(int scene) {
        story.say("      she clears %d", scene);
        does("LibClr__", {scene, 0, 0});
    }
    void cutThere(int scene) {
        story.say("      she cuts %d", scene);
        does("LibCut__", {scene, 0, 0});
    }
    void insertThere(int scene) {
        const int at = 1 + hers.below(places);
        story.say("      she inserts %d at %d", scene, at);
        does("LibCpy__", {scene, 0, 0});
        does("LibIns__", {0, 0, at});
    }
    void pasteThere(int scene) {
        const int at = 1 + hers.below(places);
        story.say("      she pastes %d at %d", scene, at);
        does("LibCpy__", {scene, 0, 0});
        does("LibPst__", {0, 0, at});
    }
    void undoThere(int) {
        story.say("      she takes her store back");
        does("LibStrUd", {0, 0, 0});
    }
    // Made of the same template: its first scenes are the same.
    void loadThere(int) {
        const Scenes before = there();
        const int first = 2 + hers.below(4),
                  last = std::max(first, before.empty() ? 0 : before.rbegin()->first);
        story.say("      she loads another show, with other scenes from %d on", first);
        console.meanwhile([&] {
            std::map<wire::Address, int> sounding;
            const auto set = [&](const wire::Address& at, int v) {
                sounding.try_emplace(at, store.value(at));
                store.change(at, v);
            };
            for (const int part : {kLibNow, kLibLast}) {
                const wire::Address at{kBackupLibrary, part, kSceneLibrary};
                sounding[at] = store.value(at);
            }
            for (int scene = first; scene <= last; ++scene) {
                set({kInputFader, kFader, herFader}, ++count);
                mixSong(count, set);
                giveTitle(QString("L%1").arg(count), set);
                store.memory().library(kSceneLibrary)->Store(0, 0, scene, Change::None);
            }
            for (const auto& [at, value] : sounding) store.change(at, value);
        });
        parting.isAnother = true;
    }
    void moveFaderThere(int) {
        story.say("      she moves a fader");
        console.edit({kInputFader, kFader, 3}, hers.below(1000));
    }

    // ---- Cables, port and power

    void tugAtWires() { // just while something is asked; no console starts up as quickly
        if (!isShow && isOn && wires.in100(40))
            nextWire = std::min(nextWire, story.now() + wires.from(0, 12));
    }
    void plugAll() {
        if (!isPortIn || !isWhole) story.say("   -- all is plugged in");
        if (!isPortIn) plugPort(true);
        plug(true, true);
        console.setSilent(false);
        if (!isConnected()) pluggedAt = story.now();
        isPortIn = isWhole = isOn = true;
        calmSince = story.now();
        nextWire = story.now() + wires.from(3, 120);
        wiresNow.clear();
    }
    enum Break { Port, To, From, Cables, Power, PowerAndMix, Another };
    void unplug() {
        static constexpr std::pair<Break, int> all[] = {
            {Port, 30}, {To, 17}, {From, 17}, {Cables, 16}, {Power, 10}, {PowerAndMix, 10}, {Another, 4}};
        static constexpr const char* names[] = {"the MIDI port is gone",
                                                "the cable to the console is out",
                                                "the cable from the console is out",
                                                "both cables are out",
                                                "the console is off",
                                                "the console is off, and loses its mix",
                                                "the console is exchanged"};
        const Break what = wires.one(all);
        const double time = what >= Power     ? wires.from(30, 150)
                            : wires.in100(60) ? wires.from(.2, 12)
                                              : wires.from(12, 150);
        story.say("   -- %s for %.1f s", names[what], time);
        wiresNow = QString("; %1 since %2 s").arg(names[what]).arg(int(story.now()));
        begins(what, time);
        if (what == Another) {
            const Scenes before = there();
            fillConsole(8);
            forget(before, there(), here());
        }
        if (isOn && what != To && time > 6 && wires.in100(20)) actThere(&ScenesEvening::loadThere, 0);
        lastState = stateThere();
    }
    void begins(Break what, double time) {
        isPortIn = what != Port;
        isOn = what < Power;
        isWhole = !isPortIn;
        nextWire = story.now() + time;
        misheardOnce.reset();
        if (what >= Power) toSound.reset(); // another mix may sound there
        // Nobody notices a shorter one for sure.
        breakKnownFrom = what == Port || time > 6 ? nextWire : 1e9;
        calmSince = story.now();
        if (!isPortIn) {
            // What is under way breaks off, and the console counts as gone: the plug may be in another one.
            if (!is(Online::InStep)) parting.gone = story.now() + time;
            return plugPort(false);
        }
        plug(what == From, what == To);
        console.setSilent(!isOn);
        if (what == PowerAndMix) // it will come back with scene 000
            console.meanwhile(
                [this] { store.memory().library(kSceneLibrary)->Recall(0, 0, 0, Change::None); });
        parting.isEmptied |= what == PowerAndMix;
        parting.isAnother |= what == Another;
    }
    // She goes on working meanwhile, and nothing of it gets here.
    void sleep(int acts, const std::function<void()>& act) {
        story.say("   -- his laptop sleeps");
        console.setSilent(true);
        for (; acts > 0; --acts) act();
        console.settle();
        console.setSilent(false);
        sleepDeeply(std::chrono::seconds(20 + wires.below(4000)));
        parting.gone = story.now();
        story.say("   -- his laptop is awake");
        nextWire = story.now() + wires.from(3, 120);
    }

    // ---- All but him

    void everybodyElse() {
        if (isBusy) return;
        isBusy = true;
        alive = story.now();
        if (isPlaying && !isShow && isOn && story.now() > nextHers) {
            nextHers = story.now() + pauseOf(hers);
            actThere();
        }
        if (isPlaying && !isShow && story.now() > nextWire)
            !(isWhole && isPortIn) ? plugAll()
            : wires.in100(8)       ? sleep(wires.below(4), [this] { actThere(); })
                                   : unplug();
        if (isPlaying && story.now() > nextOddity) misbehave();
        followCue();
        followStore();
        if (++ticks % 3 == 0) look();
        isBusy = false;
        useWindows(); // time may go on in there
    }
    void look() {
        if (const QString text = line(); std::exchange(lastLine, text) != text && !text.isEmpty()) {
            told.push_back({story.now(), text, true});
            story.say("  line: %s", qUtf8Printable(text));
        }
        parting.look(story.now(), isOn && isPortIn && isWhole && story.now() > stalledUntil,
                     api->MAPI_online());
        if (is(Online::InStep)) inStep = story.now();
        const Scenes ours = here(), theirs = there();
        lookForCommon(ours, theirs);
        if (const QString text = lamp(); std::exchange(lastLamp, text) != text) {
            story.say("  lamp: %s", qUtf8Printable(text));
            if (is(Online::Apart) && !parting.allows(api->MAPI_xtnd(nullptr)->MAPI_whyApart(), story.now()))
                isBroken("REASON", "it isn't true that " + difference());
        }
        if (!is(Online::Wanted) || !is(Online::Answers) || is(Online::Apart)) calmSince = story.now();
        lookForScenes(ours, theirs);
        lookForMix();
        if (isPlaying) lookForChanges();
    }
    static bool holds(const Scenes& all, const Scene& scene) {
        return std::ranges::any_of(all, [&](const auto& each) { return each.second.record == scene.record; });
    }
    // Scenes that are on both sides, under whatever numbers
    void lookForCommon(const Scenes& ours, const Scenes& theirs) {
        const auto isOfBoth = [&](const auto& each) {
            return holds(ours, each.second) && holds(theirs, each.second);
        };
        if (isConnected() && is(Online::InStep | Online::MixAgrees)) {
            common = ours;
            std::erase_if(common, std::not_fn(isOfBoth));
        }
        parting.sharesScene = std::ranges::any_of(common, isOfBoth);
    }
    void waitForRest() {
        for (const double end = story.now() + 400; !isSettled() && story.now() < end;) pass(1);
        if (!isSettled()) isBroken("HANGS", "all is plugged in, but for ever the lamp says: " + lamp());
    }
    void comeToRest() {
        isPlaying = false;
        story.say("the end");
        for (Cable* const way : {&toConsole, &fromConsole}) way->garble(0);
        console.setDelay(std::chrono::milliseconds(0));
        if (!isOn) pass(15); // no console starts up sooner
        plugAll();
        waitForRest();
        pass(20);
        judgeRest();
        judgeScenes(0);
        bringTogether();
        if (!is(Online::InStep)) isBroken("HANGS", "the two can't be brought together any more: " + lamp());
        judgeRest();
    }
    // All that the console has can be fetched, whatever was before.
    void bringTogether() {
        isResolute = true;
        for (int tries = 0; tries < 4 && !is(Online::InStep); ++tries) {
            run(&ScenesEvening::synchronize, 0);
            waitForRest();
            for (const double end = story.now() + 400; is(Online::MixAgrees) && story.now() < end;) pass(1);
        }
        isResolute = false;
    }
    void judgeRest() {
        auto& ours = dynamic_cast<CorvanIMemAPI&>(*api);
        QStringList hidden;
        QString open;
        for (const double end = story.now() + 1800; story.now() < end; pass(5)) {
            hidden = hiddenDifferences(ours, store);
            open = openEntries(ours, store);
            if (hidden.isEmpty() && open.isEmpty()) return;
        }
        isBroken("REST", "it doesn't end that " + (hidden.isEmpty() ? open : hidden.join("; ")));
    }

    Story& story;
    Chance his{4 * story.seed + 1}, hers{4 * story.seed + 2}, wires{4 * story.seed + 3},
        fingers{4 * story.seed + 4}, odd{story.seed};
    std::atomic<double> alive = 0; // when the windows last reacted
    std::atomic<bool> isOver = false;
    bool isPlaying = false, isShow = false, isBusy = false, isResolute = false;
    int ticks = 0;

    std::vector<Told> told;
    QString lastLine, lastLamp, lastState, lastProgress, lastLists, wiresNow;
    std::map<int, Known> known; // by mix
    std::map<int, int> timesGone;
    std::map<int, int> stored; // by him: mixes, and where
    std::set<int> storedThere; // by her
    std::vector<double> undos;
    QByteArray file;          // as he has saved the session last
    int count = 0, level = 0; // of mixFader
    double levelSet = 0, levelGone = 0;
    double lastHand = 0, calmSince = 0; // his last act, and the last difference between the two
    double herCue = -1000;
    double lastCue = 0, another = 0; // when he has recalled the last one, and one that is another there
    bool mayNotAsk = false;

    struct Misheard {
        double at;
        QString sounding, what;
    };
    std::optional<Order> toSound, toKeep;
    std::optional<Misheard> misheard;
    std::optional<double> misheardOnce; // since the last break
    std::optional<int> mayAsk;          // so often, until the show is over
    bool isCue = false;                 // of a scene that is the same on both sides
    std::set<int> corrected;            // by her, in the last break
    QString asked;                      // by what he does
    std::map<int, double> changedThere; // by her: when each number was
    std::map<int, double> knownFrom;    // and when the editor may know it
    double herMix = -1000;              // when she has last recalled or stored what gets here by itself
    double pluggedAt = -1000, breakKnownFrom = 0;

    QDialog* sync = nullptr;
    QProgressDialog* progress = nullptr;
    QStringList syncTexts;
    double okAt = 0, lookSince = 0, nextClick = 0, patience = 0, progressAt = 0;
    int moreClicks = 0;
    bool isCancelled = false, isUnanswered = false, isGivenUp = false; // what OK was to do
    bool isConfirmed = false; // Re-Synchronize, and what that leads to isn't over

    bool isWhole = true, isPortIn = true, isOn = true;
    bool isFast = false, isGarbled = false; // the line
    Parting parting;
    Scenes common;           // when the two agreed last
    double begun = 0;        // a new session
    double inStep = 0;       // both sides last, with all their scenes
    double stalledUntil = 0; // the line
    double nextHers = 0, nextWire = 0, nextOddity = 30;
    DialogsReplaced inPlace{*this};
};

} // namespace

void playScenes(Story& story) { (new ScenesEvening(story))->play(); }
