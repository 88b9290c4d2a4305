// Faders, dials, keys and sends: he turns them here at the editor, she at the console. Both recall, store and
// take back. The cable between them isn't the best, his laptop sleeps, and now and then another session or
// another console comes. What they may expect:
//
// - LEAP: Nothing leaps at the console. What is done here moves a value there by no more than the hand has
//   turned it, or to what was typed, recalled or taken back. Two who meet on a value don't count.
// - LOST: No work is lost without a word. What was set here, and by nobody since, gets to the console, or it
//   stays here and the two have parted, or the status line has named it.
// - NAME: The status line doesn't name another loss of that moment instead.
// - LAMP: It isn't green for long, nor says that the mix agrees, while a value differs.
// - SHOWN: Within half a minute after all is plugged in, faders, keys and equalizers show here what sounds,
//   whoever goes on working.
// - CHOICE: What he has chosen in Re-Synchronize comes, as long as the console hears him.
// - REASON: What the two are said to have parted for is true.
// - REST: Once all is plugged in and nobody works, both sides soon hold the same, or have parted with a
//   reason. Where library entries differ, the line beside the lamp says so.
//
// WIDE=... plays more of one kind, or all of them: she pairs channels (pairs), both link them in groups
// (groups) and store presets (presets), names, patches and gains change, too (patch), many cues follow each
// other (burst), he begins new sessions (sessions), messages lose bytes (bytes) or stand still (stall), the
// console has other manners (manners), and the line another speed (speed).
#include "memapi/livemark.h"
#include "platform/host.h"
#include "tests/equality/hurry.h"
#include "tests/evenings/evening.h"
#include "tests/sync/desk.h"

#include <QIODevice>
#include <QtEndian>

#include <ranges>
#include <set>

using namespace std::chrono_literals;

namespace {

constexpr double longAgo = -1000; // in seconds, as all times here
constexpr int scenes = 4, presets = 3, wholeMix = 512;
constexpr int equalizerLibrary = 5;

constexpr int channels = 6;
// What each of them has in this order. Groups link the first three.
enum Part { Fader, On, Equalizer, Send, Pan, parts };

struct Hand : TMemProxy {
    void process(const Q_UINT8*, int, Q_UINT32) override {}
    void connectMemAPI() override {}
};

struct Control {
    QString name; // as the status line calls it
    wire::Address at;
    int notch; // 0: a key
    bool isWork = true;
    std::vector<int> choices{}; // or all between the lowest and the highest

    Hand hand{};
    int lowest = 0, highest = 0;
    int here = 0, there = 0;  // as seen last
    std::set<int> before{};   // what it has been on either side
    double touched = longAgo; // by anybody
    double movedThere = longAgo, undone = longAgo;
    double arrives = longAgo; // if it travels there after a recall

    // What was done here and may still move the console's value
    struct Wish {
        double at;
        int turned; // what is left of it
        std::optional<int> to{};
    };
    std::deque<Wish> wishes{};
    // What was done here last and isn't at the console yet
    struct Work {
        double at;
        int value;
        int held = 0;           // what waits for the console's value: it is to move by so much
        bool isInBreak = false; // nobody can have heard of it
        std::optional<double> gone{};
    };
    std::optional<Work> work{};
    double untrue = 0; // so long it has differed while the lamp said otherwise
};

class LiveEvening {
public:
    explicit LiveEvening(Story& story)
        : story(story)
        , random{story.seed} {
        for (int i = 0; i < channels; ++i) {
            const QString channel = QString("CH %1 ").arg(i + 1);
            controls.emplace_back(channel + "Fader", wire::Address{kInputFader, kFader, i}, 3);
            controls.emplace_back(channel + "ON", wire::Address{kInputOn, kChannelOn, i}, 0);
            controls.emplace_back(channel + "EQ", wire::Address{kInputEQ, kEQ2G, i}, 5);
            controls.emplace_back(channel + "Send to MIX 1", wire::Address{kInputToMix, kMix1Level, i}, 3);
            controls.emplace_back(channel + "Pan", wire::Address{kInputPan, kChannelPan, i}, 1);
        }
        controls.emplace_back("MIX 1 Fader", wire::Address{kMixFader, kFader, 0}, 3);
        controls.emplace_back("DCA 1 Fader", wire::Address{kDCAFader, kFader, 0}, 3);
        controls.emplace_back("CH 1 DCA Groups", wire::Address{kInputDCA, kDCAAssign1, 0}, 0);
        controls.emplace_back("SEL", wire::Address{kBackupKeySelect, kKeySelectSelCh, 0}, 0, false);
        if (isWide("patch")) addPatch();
        for (Control& each : controls) {
            const auto [module, parameter, channel] = each.at;
            each.lowest = api.MAPI_minValue(short(module), short(parameter), short(channel), nullptr);
            each.highest = api.MAPI_maxValue(short(module), short(parameter), short(channel), nullptr);
            each.hand.memAPI = &api;
        }
    }

    void play() {
        begin();
        for (const double end = story.now() + 60 + below(300); story.now() < end;) {
            chapter();
            if (isPlain || below(4)) calm();
            if (!below(3) && isGreen()) knock();
        }
        comeToRest();
    }

private:
    void addPatch() {
        std::vector<int> names;
        for (const char* const name : {"Voc ", "Git ", "Bass", "Drum", "Keys"})
            names.push_back(qFromBigEndian<qint32>(name));
        for (int i = 0; i < 3; ++i) {
            const QString channel = QString("CH %1 ").arg(i + 1);
            controls.emplace_back(channel + "Name", wire::Address{kNameInputChannel, 0, i}, 0, true, names);
            controls.emplace_back(channel + "Input Patch", wire::Address{kPatchInInput, 0, i}, 0, true,
                                  std::vector{0, 1, 2, 3, 4, 5});
            controls.emplace_back(channel + "Mute Groups", wire::Address{kInputMute, kMuteAssign1, i}, 0);
            controls.emplace_back("Gain", wire::Address{kInputHA, kHAGain, i}, 1);
        }
        controls.emplace_back("Mute", wire::Address{kSceneMuteMaster, kMuteMaster, 0}, 0);
    }
    Control& strip(int channel, Part part) { return controls[std::size_t(parts * channel + part)]; }

    // ---- The evening

    static int gainOf(int preset) { return 10 * (preset - firstPreset()); }
    static int firstPreset() { return LibraryDesc[equalizerLibrary].lastPreset + 1; }
    void begin() {
        console.meanwhile([this] {
            desk.store.change({kGroupSelectorMask, kSelectorMask, 0}, 0x38); // Fader, ON and EQ
            for (const int channel : {4, 5}) desk.store.change({kGroupID_Input, kGroupID, channel}, 1);
            for (int scene = 1; scene <= scenes; ++scene) {
                for (const Control& each : controls)
                    if (each.isWork) desk.store.change(each.at, valueIn(scene, each));
                desk.store.change({kSceneFadeTimeEnable, kFadeLevelOn, 0}, 1);
                for (const int channel : {0, 1, 2}) {
                    desk.store.change({kInputFadeTime, kFadeLevelOn, channel}, 1);
                    desk.store.change({kInputFadeTime, kFadeTime, channel}, fadeSeconds * 100);
                }
                desk.store.memory().library(kSceneLibrary)->Store(0, 0, scene, Change::None);
            }
            for (int preset = 0; preset < presets; ++preset) {
                desk.store.change(controls[2].at, gainOf(firstPreset() + preset));
                desk.store.memory()
                    .library(equalizerLibrary)
                    ->Store(0, 0, firstPreset() + preset, Change::None);
            }
        });
        console.setFades(fades, 10ms);
        if (isWide("speed")) secondsPerByte = 1. / Chance{story.seed + 7}.one({31250, 12000, 1800});
        for (Cable* const each : {&desk.fromConsole, &desk.toConsole})
            each->become({.secondsPerByte = secondsPerByte});
        console.setAliveEvery(1s);
        if (Chance{story.seed + 2}.below(5) == 0) return beginWithoutPort();
        while (!is(Online::Answers)) turnEvents();
        desk.synchronise(false);
        while (!is(Online::InStep) && story.now() < 1200) turnEvents();
        if (!is(Online::InStep)) isBroken("REST", "never in step at the beginning");
        lookAtAll();
    }
    void lookAtAll() {
        looked = story.now();
        for (Control& each : controls) {
            each.here = valueHere(each);
            each.there = console.value(each.at);
        }
    }
    // The program is started, and the MIDI interface plugged in only later. Hands don't wait for that.
    void beginWithoutPort() {
        story.say("-- he starts the program, and there is no MIDI port yet");
        isPortIn = false;
        cut(Both, tillFurtherNotice);
        api.document().DSL_clearDocument(0);
        console.meanwhile([this] { // nobody turns every knob in a mix
            for (const Control& each : controls)
                if (below(2)) desk.store.change(each.at, valueHere(each));
        });
        switchOnline(true);
        lookAtAll();
        wait(below(20000));
        isFetching = true;
        plugPort(true);
        while (!is(Online::Answers)) wait(100);
        wait(below(3000));
        for (const double end = story.now() + 8; story.now() < end; wait(below(3000)))
            below(2) ? pressHere() : typeHere();
        for (const double end = story.now() + 400; !isGreen() && !is(Online::Apart) && story.now() < end;)
            wait(500);
        if (!isGreen() && !is(Online::Apart)) isBroken("REST", "never in step at the beginning");
    }
    static int valueIn(int scene, const Control& control) {
        if (!control.choices.empty()) return control.choices[std::size_t(scene) % control.choices.size()];
        if (!control.notch) return scene % 2;
        const int steps = (control.highest - control.lowest) / control.notch;
        return control.lowest + steps * (scene + 2) / 9 * control.notch;
    }

    // No two are alike: what is common in one is rare in another, and often one of the two only looks.
    void chapter() {
        if (!isPlain) who = Who(below(3));
        const bool takesPart[] = {who != Who::She, who != Who::He, below(4) > 0};
        often = {1}; // nothing
        for (const Event& each : events()) {
            if (each.kind) {
                often.push_back(isWide(each.kind) ? each.often : 0);
                continue;
            }
            const bool isRare = each.often < 4;
            const int many = isPlain ? isRare ? 0 : 1 + below(3) : below(4);
            often.push_back(takesPart[each.side] * std::array{0., 0.3, 1., 3.}[std::size_t(many)] *
                            each.often);
        }
        const int pace = isPlain ? 400 << below(2) : 200 << below(4); // ms between two acts
        breaks = isPlain ? Hiccup : std::array{Hiccup, Unnoticed, Long, Long}[std::size_t(below(4))];
        story.say("-- %s, an act in %d ms",
                  std::array{"he works here", "she works there", "both work"}[std::size_t(who)], pace);
        if (breaks == Long) pullOut(Both, breakTime());
        chapterBegan = story.now();
        for (const double end = story.now() + 3 + below(40); story.now() < end;) {
            happen();
            wait(below(15) ? below(pace) : below(8 * pace));
        }
    }
    // Soon after a cue a plug is knocked. Who notices that late has done something in vain. When it is back,
    // hands are busy with one thing, and don't rest.
    void knock() {
        story.say("-- a cue, and soon a break");
        below(4) ? recallHere() : recallThere();
        wait(below(15000));
        const int ms = 1000 + below(14000);
        const double back = story.now() + ms / 1000.;
        below(2) ? pullOut(Both, ms) : plugPort(false);
        const bool isNoticed = !isPortIn || ms > 8000;
        for (; story.now() < back; wait(below(3000))) isNoticed || below(2) ? editThere() : pressHere();
        plugPort(true);
        Control& busy = strip(below(channels), Send);
        const bool isHere = !below(3);
        for (const double end = story.now() + 35; story.now() < end; wait(below(1000)))
            isHere ? turn(busy, 1) : setThere(busy, anyValue(busy));
    }
    // Both rest. Then he takes hold of what she has moved.
    void calm() {
        story.say("-- calm");
        wait(3000 + below(60000));
        for (Control& each : controls) {
            if (!each.notch || each.movedThere <= chapterBegan || below(3)) continue;
            turn(each, 1);
            wait(below(3000));
        }
    }
    void happen() {
        if (is(Online::Apart) && !below(4)) return choose();
        const int which = std::discrete_distribution<int>(often.begin(), often.end())(random);
        if (!which) return;
        const Event& event = events()[std::size_t(which - 1)];
        if (event.side == Here) drags[Here] = {}; // there is but one mouse
        (this->*event.happens)();
    }
    void comeToRest() {
        story.say("-- nobody works any more, and all is plugged in");
        console.setManner(SimConsole::Manner::Loads, false);
        for (Drag& each : drags) each = {};
        power(true, true);
        plugPort(true);
        cut(Both, 0);
        console.setDelay(0ms);
        if (!is(Online::Wanted | Online::Apart)) switchOnline(true);
        const double since = story.now();
        const auto isEqual = [this] {
            return std::ranges::all_of(controls, [](const Control& each) { return each.here == each.there; });
        };
        // What differs is found by itself, even long after.
        for (double rested = 0; !is(Online::Apart) && rested < 600; rested = story.now() - since) {
            if (rested > 45 && isEqual() && isGreen() && hiddenDifferences(api, desk.store).isEmpty()) break;
            wait(1000);
        }
        QString open; // over a slow cable the libraries take much longer
        while (!(open = openEntries(api, desk.store)).isEmpty() && story.now() < since + 1800) wait(2000);
        if (!open.isEmpty()) isBroken("REST", "it doesn't end that " + open);
        const bool isApart = is(Online::Apart);
        if (isApart && textOf("difference").isEmpty()) isBroken("REST", "apart without a reason");
        if (!isApart && !isGreen()) isBroken("REST", "the lamp doesn't say that both agree");
        if (const QStringList all = hiddenDifferences(api, desk.store); !all.isEmpty())
            isBroken("REST", "it doesn't end that " + all.join("; "));
        for (Control& each : controls) {
            if (!isApart && each.here != each.there) isBroken("REST", "it doesn't end that " + text(each));
            judgeWork(each, true);
        }
    }

    // ---- He, here

    Control& any() { return controls[std::size_t(below(below(4) ? int(controls.size()) : 6))]; } // they meet
    int valueHere(const Control& control) {
        return desk.value(control.at.element, control.at.parameter, control.at.channel);
    }
    int anyValue(const Control& control) {
        if (!control.choices.empty()) return control.choices[std::size_t(below(int(control.choices.size())))];
        const int step = std::max(1, control.notch);
        return control.lowest + step * below((control.highest - control.lowest) / step + 1);
    }
    // Channels are linked by pairs and groups, on either side. What is done to one is done to the others,
    // also by messages that are still under way.
    void lookForLinks() {
        const auto lookAt = [&, until = story.now() + 15](auto valueOf) {
            int groups[channels];
            for (int i = 0; i < channels; ++i) groups[i] = valueOf(kGroupID_Input, kGroupID, i);
            for (int one = 0; one < channels; ++one) {
                if (valueOf(kInputPair, kPair, one))
                    for (auto& ofPart : linkedUntil) ofPart[one][one ^ 1] = ofPart[one ^ 1][one] = until;
                for (int other = 0; other < channels; ++other)
                    if (groups[one] && groups[one] == groups[other])
                        for (const Part part : {Fader, On, Equalizer}) linkedUntil[part][one][other] = until;
            }
        };
        lookAt([this](int module, int parameter, int i) { return desk.value(module, parameter, i); });
        lookAt([this](int module, int parameter, int i) { return console.value({module, parameter, i}); });
    }
    std::vector<Control*> linkedWith(const Control& control) {
        std::vector<Control*> all;
        const int channel = control.at.channel;
        for (const Part part : {Fader, On, Equalizer, Send, Pan})
            for (int other = 0; other < channels && &control == &strip(channel, part); ++other)
                if (other != channel && story.now() < linkedUntil[part][channel][other])
                    all.push_back(&strip(other, part));
        // Until a new patch has got there, a channel's gain may be that of another head amp.
        for (Control& each : controls)
            if (control.at.element == kInputHA && each.at.element == kInputHA && &each != &control)
                all.push_back(&each);
        return all;
    }
    template <class Act> void withLinked(Control& control, Act act) {
        act(control);
        for (Control* const each : linkedWith(control)) act(*each);
    }

    // A head amp's gain is turned at a channel that it feeds, if there is any.
    std::optional<wire::Address> handleOf(const Control& control) {
        if (control.at.element != kInputHA) return control.at;
        for (int channel = 0; channel < channels; ++channel)
            if (desk.value(kPatchInInput, 0, channel) == control.at.channel + 1)
                return wire::Address{kBackupInputHA, kHAGain, channel};
        return {};
    }
    void setHere(Control& control, std::optional<int> typed, int turned = 0) {
        look();
        int to;
        bool isNew, isDone;
        {
            const MemLocker lock(api); // nobody else moves it meanwhile
            to = std::clamp(typed.value_or(valueHere(control) + turned), control.lowest, control.highest);
            isNew = to != valueHere(control);
            const UserAct act(control.hand, turned ? UserAct::Turn : UserAct::Alone);
            const auto at = handleOf(control);
            if (!at) return;
            isDone = desk.set(at->element, at->parameter, at->channel, to) == S_OK;
        }
        const double time = story.now();
        const int now = valueHere(control);
        const int heldBefore = control.work && turned ? control.work->held : 0; // they go on together
        withLinked(control, [&](Control& each) {
            // A turn must not bring the console's value to the one here, but for a linked one. If it has to
            // wait, it goes on from there.
            if (!turned || &each != &control) each.wishes.push_back({time, 0, turned ? now : to});
            if (turned) each.wishes.push_back({time, std::abs(turned)});
            each.here = valueHere(each);
            each.touched = time;
            each.work.reset();
        });
        const int waits = turned ? heldBefore + turned : to - now;
        const bool isLeft = isDone || waits; // or it was turned back before it was done
        if (control.isWork && isNew && isLeft && !isFetching)
            control.work = {time, now, isDone ? 0 : waits, !is(Online::Answers)};
    }
    void turn(Control& control, int notches) {
        const int by = below(2) ? control.notch : -control.notch;
        story.say("he turns %s by %d notches of %d from %d (there %d)", qUtf8Printable(control.name), notches,
                  by, valueHere(control), console.value(control.at));
        for (int i = 0; i < notches; ++i) {
            setHere(control, {}, by);
            wait(30 + below(90));
        }
    }
    void turnHere() {
        Control& control = any();
        control.notch ? turn(control, 1 + below(6)) : pressHere();
    }
    void pressHere() {
        Control& key = strip(below(channels), On);
        story.say("he presses %s, so it is %d", qUtf8Printable(key.name), !valueHere(key));
        setHere(key, !valueHere(key));
    }
    void typeHere() {
        Control& control = any();
        const int to = anyValue(control);
        story.say("he types %d at %s", to, qUtf8Printable(control.name));
        setHere(control, to);
    }
    void dragHere() { drag(Here); }
    void recallHere() {
        const int scene = 1 + below(scenes);
        story.say("he recalls %d", scene);
        look();
        const QByteArray theirs = console.block('M', scene);
        const MemLocker lock(api);
        CLibraryBase& library = desk.library(kSceneLibrary);
        if (library.Recall(0, 0, scene, Change::All) != Mem::Done) return;
        for (Control& each : controls) {
            const auto [module, parameter, channel] = each.at;
            const auto place = paramAddress(module, parameter, channel);
            if (const auto value = library.GetRecordField(place, std::as_bytes(std::span(theirs))))
                each.wishes.push_back({story.now(), 0, *value});
            isNewHere(each);
        }
        fadersTravel();
    }
    void fadersTravel() {
        for (Control& each : controls)
            if (recallDelay) each.arrives = story.now() + recallDelay / 1000. + 1;
        if (fades == SimConsole::Fades::Jump) return;
        // The simulated console moves no fader while it sends a whole mix.
        const double late = std::max(8., 30'000 * secondsPerByte);
        for (const int channel : {0, 1, 2}) strip(channel, Fader).arrives = story.now() + fadeSeconds + late;
    }
    void storeHere() {
        const int scene = 1 + below(scenes);
        story.say("he stores %d", scene);
        const MemLocker lock(api);
        desk.library(kSceneLibrary).Store(0, 0, scene, Change::All);
    }
    void recallPresetHere() {
        const int channel = below(channels), preset = firstPreset() + below(presets);
        story.say("he recalls preset %d for the EQ of channel %d", preset, channel + 1);
        look();
        const MemLocker lock(api);
        if (api.recall(equalizerLibrary, {0, channel}, preset) != Mem::Done) return;
        withLinked(strip(channel, Equalizer), [&](Control& each) {
            isNewHere(each);
            each.wishes.push_back({story.now(), 0, gainOf(preset)});
        });
    }
    void isNewHere(Control& control) {
        control.touched = story.now();
        control.here = valueHere(control);
        control.wishes.push_back({story.now(), 0, control.here});
        control.work.reset();
    }
    void saveSession() {
        story.say("he saves the session");
        file.clear();
        QDataStream stream(&file, QIODevice::WriteOnly);
        if (api.MAPI_saveViaStream(stream) != S_OK) isBroken("LOST", "the session can't be saved");
    }
    void openSession() {
        if (file.isEmpty()) return saveSession();
        story.say("he opens the session that he has saved");
        look();
        QDataStream stream(file);
        if (api.MAPI_loadViaStream(stream) != S_OK) isBroken("LOST", "the session can't be opened");
        for (Control& each : controls) isNewHere(each);
    }
    void undoHere() {
        const bool isUndo = below(3);
        look();
        const bool isDone = api.MAPI_performUndoRedo(isUndo) == S_OK;
        story.say("he presses Ctrl+%s%s", isUndo ? "Z" : "Y", isDone ? "" : ", which does nothing now");
        for (Control& each : controls) {
            each.undone = story.now();
            if (each.work && each.work->held) each.work.reset();
            if (valueHere(each) != each.here) isNewHere(each);
        }
    }

    // ---- She, at the console

    void isHers(Control& control) {
        control.touched = control.movedThere = story.now();
        control.there = console.value(control.at);
        control.before.insert(control.there);
    }
    void replaces(Control& control) { // what was done here
        control.work.reset();
        isHers(control);
    }
    void setThere(Control& control, int to) {
        look();
        console.edit(control.at, std::clamp(to, control.lowest, control.highest));
        withLinked(control, [this](Control& each) { replaces(each); });
    }
    void editThere() {
        if (!isOn) return;
        Control& control = any();
        const int to = anyValue(control);
        story.say("she sets %s to %d", qUtf8Printable(control.name), to);
        setThere(control, to);
    }
    void dragThere() {
        if (isOn) drag(There);
    }
    void recallThere() {
        if (!isOn) return;
        const int scene = 1 + below(scenes);
        story.say("she recalls %d", scene);
        look();
        console.command("LibRcl__", "SCENE___", {scene, wholeMix});
        recalledThere = story.now();
        for (Control& each : controls) {
            // What was done here amid a long break is no less work because of that.
            const bool stays = each.work && each.work->isInBreak && !is(Online::Answers);
            if (!stays) each.work.reset();
            isHers(each);
        }
        fadersTravel();
    }
    void storeThere() {
        if (!isOn) return;
        const int scene = 1 + below(scenes + 2);
        story.say("she stores %d", scene);
        look();
        console.command("LibStr__", "SCENE___", {scene, wholeMix});
        // Who stores an empty mix has chosen it.
        for (Control& each : controls)
            if (each.work && each.work->at == emptySince) each.work.reset();
    }

    void recallPresetThere() {
        if (!isOn) return;
        const int channel = below(channels), preset = firstPreset() + below(presets);
        story.say("she recalls preset %d for the EQ of channel %d", preset, channel + 1);
        look();
        console.command("LibRcl__", "INEQ____", {preset, channel});
        withLinked(strip(channel, Equalizer), [this](Control& each) { replaces(each); });
    }

    // Both store and remove presets of other numbers than those that are recalled.
    void presetHere() {
        const int channel = below(channels), preset = firstPreset() + presets + below(5);
        const bool clears = !below(3);
        story.say("he %s preset %d (EQ of channel %d)", clears ? "removes" : "stores", preset, channel + 1);
        const MemLocker lock(api);
        CLibraryBase& library = desk.library(equalizerLibrary);
        clears ? library.Clear(preset, Change::All) : library.Store(0, channel, preset, Change::All);
    }
    void presetThere() {
        if (!isOn) return;
        const int channel = below(channels), preset = firstPreset() + presets + below(5);
        const bool clears = !below(3);
        story.say("she %s preset %d (EQ of channel %d)", clears ? "removes" : "stores", preset, channel + 1);
        clears ? console.command("LibClr__", "INEQ____", {preset, 0, 0})
               : console.command("LibStr__", "INEQ____", {preset, channel});
    }

    // ---- What is played with WIDE only

    void pairThere() {
        if (!isOn) return;
        const int first = 2 * below(channels / 2);
        const char* const how = std::array{"PAIRONCP", "PAIRONRS", "PAIROFF_"}[std::size_t(below(3))];
        story.say("she pairs channels %d and %d: %s", first + 1, first + 2, how);
        look();
        console.command("ChlPirCp", how, {first, first + 1});
        for (const int channel : {first, first + 1}) // and others follow by their groups
            for (const Part part : {Fader, On, Equalizer, Send, Pan})
                withLinked(strip(channel, part), [this](Control& each) { replaces(each); });
    }
    // Whoever joins a group takes its values.
    void groupThere() {
        if (!isOn) return;
        const int channel = below(channels), group = below(3);
        story.say("she links channel %d in group %d", channel + 1, group);
        look();
        console.edit({kGroupID_Input, kGroupID, channel}, group);
        for (const Part part : {Fader, On, Equalizer}) replaces(strip(channel, part));
    }
    void groupHere() {
        const int channel = below(channels), group = below(3);
        story.say("he links channel %d in group %d", channel + 1, group);
        look();
        desk.set(kGroupID_Input, kGroupID, channel, group);
        lookForLinks();
        for (const Part part : {Fader, On, Equalizer}) {
            Control& each = strip(channel, part);
            isNewHere(each);
            for (const Control* const other : linkedWith(each))
                each.wishes.push_back({story.now(), 0, console.value(other->at)});
        }
    }
    void burst() {
        const int whose = below(3);
        story.say("-- 20 cues in 10 s by %s", std::array{"him", "her", "both"}[std::size_t(whose)]);
        for (int i = 0; i < 20; ++i) {
            whose == 0 || (whose == 2 && below(2)) ? recallHere() : recallThere();
            wait(200 + below(600));
            if (!below(5)) turn(any(), 1);
        }
    }
    void garble() {
        const double part = below(2) ? .02 : .2;
        const int ways = 1 + below(3);
        story.say("-- %.0f %% of the messages lose bytes, ways %d", 100 * part, ways);
        if (ways & ToConsole) desk.toConsole.garble(part);
        if (ways & FromConsole) desk.fromConsole.garble(part);
        wait(500 + below(8000));
        desk.toConsole.garble(0);
        desk.fromConsole.garble(0);
        unsettled = story.now();
        story.say("-- no more bytes are lost");
    }
    void stall() {
        const int ms = 1000 + below(2500);
        story.say("-- the console stands still for %d ms", ms);
        desk.fromConsole.stall(std::chrono::milliseconds(ms));
        desk.toConsole.stall(std::chrono::milliseconds(ms));
        stalledUntil = story.now() + ms / 1000.;
        // What was done before comes out later, and all at once.
        for (Control& each : controls) each.arrives = std::max(each.arrives, stalledUntil + 1);
    }
    void behave() {
        const auto which = std::size_t(below(std::size(manners) + 2));
        const bool on = below(2);
        if (which >= std::size(manners)) {
            recallDelay = on ? 100 + below(1500) : 0;
            story.say("-- the console does recalls after %d ms", recallDelay);
            return console.setRecallDelay(std::chrono::milliseconds(recallDelay));
        }
        const auto [manner, name] = manners[which];
        story.say("-- the console %s %s", on ? "begins to" : "doesn't", name);
        console.setManner(manner, on);
        if (manner != SimConsole::Manner::Loads || !on) return;
        wait(2000 + below(10000));
        console.setManner(manner, false);
    }
    void newSession() {
        if (!below(3)) return openSession();
        story.say("he begins a new session, lamp %s", qUtf8Printable(lamp));
        look();
        for (Drag& each : drags) each = {};
        api.document().DSL_clearDocument(0);
        for (Control& each : controls) isNewHere(each);
        isFetching = true;
        wait(below(3000));
        if (below(4)) {
            switchOnline(true);
            isFetching = true;
            wait(below(below(2) ? 4000 : 40000));
            if (!below(3)) openSession();
        }
    }

    // ---- Both

    enum Side { Here, There, Between };
    struct Drag {
        Control* control = nullptr;
        int by = 0;
        double next = 0, end = 0;
    };
    void drag(Side side) {
        Control& control = any();
        if (!control.notch) return;
        const int ms = 300 + below(below(4) ? 1500 : 9000);
        const int by = (below(2) ? control.notch : -control.notch) * (1 + below(4));
        drags[side] = {&control, by, story.now(), story.now() + ms / 1000.};
        story.say("%s drags %s for %d ms, by %d each time", side == Here ? "he" : "she",
                  qUtf8Printable(control.name), ms, by);
    }
    void moveHands() {
        for (const Side side : {Here, There}) {
            Drag& drag = drags[side];
            if (!drag.control || story.now() < drag.next) continue;
            drag.next = story.now() + 0.04;
            if (side == Here) setHere(*drag.control, {}, drag.by);
            if (side == There && isOn) setThere(*drag.control, console.value(drag.control->at) + drag.by);
            if (story.now() > drag.end) drag = {};
        }
    }

    // ---- What lies between them

    enum Breaks { Hiccup, Unnoticed, Long };
    int breakTime() {
        constexpr int bounds[] = {300, 2000, 12000, 60000};
        return bounds[breaks] + below(bounds[breaks + 1] - bounds[breaks]);
    }
    enum Ways { ToConsole = 1, FromConsole, Both };
    void cut(int ways, int ms) {
        if (ways & ToConsole) desk.toConsole.cut(std::chrono::milliseconds(ms));
        if (ways & FromConsole) desk.fromConsole.cut(std::chrono::milliseconds(ms));
        outUntil = story.now() + ms / 1000.;
    }
    void pullOut(int ways, int ms) {
        if (!isOn || story.now() < outUntil) return;
        static constexpr const char* names[] = {"", "the cable to the console is",
                                                "the cable from the console is", "both cables are"};
        story.say("-- %s out for %d ms", names[ways], ms);
        cut(ways, ms);
    }
    void pullOut() {
        const int time = breakTime();
        pullOut(below(3) ? Both : 1 + below(2), time);
    }
    void flicker() {
        if (!isOn || story.now() < outUntil) return;
        story.say("-- the cable flickers");
        for (int i = 3 + below(10); i > 0; --i) {
            cut(Both, 300 + below(600));
            wait(100 + below(1500));
        }
    }
    void answerLate() {
        answerDelay = below(2) ? 0 : 50 << below(5);
        story.say("-- the console answers after %d ms", answerDelay);
        console.setDelay(std::chrono::milliseconds(answerDelay));
    }
    static constexpr int tillFurtherNotice = 1 << 30; // ms
    void plugPort(bool in) {
        if (isPortIn == in) return;
        story.say("-- the MIDI port is %s", in ? "back" : "gone");
        isPortIn = in;
        cut(Both, in ? 0 : tillFurtherNotice);
        api.MAPI_MPNotify({kPortsChanged}); // as a real port does
    }
    void losePort() {
        if (!isOn) return;
        plugPort(false);
        const int half = breakTime() / 2;
        wait(half);
        if (below(2)) below(2) ? pressHere() : typeHere(); // who hasn't noticed yet
        wait(half);
        plugPort(true);
    }
    void power(bool on, bool hasMix) {
        if (on == isOn) return;
        story.say("-- the console is %s", !on ? "off" : hasMix ? "on again" : "on again, without its mix");
        look();
        if (on && !hasMix) {
            console.meanwhile(
                [this] { desk.store.memory().library(kSceneLibrary)->Recall(0, 0, 0, Change::None); });
            standsAlone();
            parting.isEmptied = true;
        }
        isOn = on;
        drags[There] = {};
        console.setAliveEvery(on ? 1s : 0s);
        cut(Both, on ? 0 : tillFurtherNotice);
    }
    // Nothing that she does meanwhile gets here, and but for its clock he can't know how long it was.
    void sleep() {
        if (!isOn) return;
        story.say("-- his laptop sleeps");
        look();
        const bool losesPort = below(2);
        if (losesPort) plugPort(false);
        console.setSilent(true);
        for (int acts = below(5); acts > 0; --acts) below(3) ? editThere() : recallThere();
        console.settle();
        console.setSilent(false);
        sleepDeeply(std::chrono::seconds(20 + below(4000)));
        parting.gone = story.now();
        story.say("-- his laptop is awake");
        if (losesPort) wait(below(4000));
        plugPort(true);
    }
    // The cable was in one console and is in another.
    void exchangeConsole() {
        if (!isOn) return;
        power(false, true);
        wait(12000 + below(10000));
        story.say("-- it is another console");
        parting.isAnother = true;
        console.meanwhile([this] {
            CLibraryBase& theirs = *desk.store.memory().library(kSceneLibrary);
            theirs.ClearUserEntries();
            for (int scene = 1; scene <= scenes; ++scene) {
                for (const Control& each : controls)
                    if (each.isWork) desk.store.change(each.at, each.notch ? anyValue(each) : below(2));
                for (int channel = 0; channel < 56; ++channel)
                    for (const int gain : {kEQ1G, kEQ3G, kEQ4G})
                        desk.store.change({kInputEQ, gain, channel}, below(50));
                theirs.Store(0, 0, scene, Change::None);
            }
        });
        // Unless he has asked for what sounds there
        isFetching ? isAllHers() : standsAlone();
        power(true, true);
    }
    // What is here must not go because of what sounds there.
    void standsAlone() {
        emptySince = story.now();
        for (Control& each : controls)
            if (each.isWork && !each.work) each.work = {emptySince, valueHere(each)};
        isAllHers();
    }
    void isAllHers() {
        for (Control& each : controls) isHers(each);
    }
    void switchOff() {
        power(false, true);
        wait(12000 + below(30000));
        power(true, below(2));
    }
    void switchOnline(bool on) {
        story.say("he presses ONLINE, so it is %s", on ? "on" : "off");
        api.MAPI_setOnline(on ? api.MAPI_online() | Online::Wanted : api.MAPI_online() & ~Online::Wanted);
    }
    void pressOnline() {
        if (is(Online::Apart)) return choose();
        switchOnline(!is(Online::Wanted));
        if (!below(4)) return;
        wait(below(15000));
        is(Online::Apart) ? choose() : switchOnline(true);
    }
    // As Re-Synchronize does, as long as it is open
    std::optional<bool> lookAtConsole() {
        QObject question;
        std::optional<bool> hasMix;
        api.MAPI_lookAtConsole(&question, IMemAPIxtnd::ItsMix,
                               [&](const ConsoleContents& seen) { hasMix = seen.hasMix; });
        for (const double asked = story.now(); !hasMix && story.now() < asked + 60;) wait(100);
        return hasMix;
    }
    // He decides which of the two mixes is to count, once the console answers.
    void choose() {
        if (!isOn || !is(Online::Answers)) return;
        const std::optional<bool> hasMix = lookAtConsole();
        if (!hasMix || !is(Online::Apart)) return;
        const bool upload = below(2);
        const char* const choice = upload ? "PC -> Console" : "Console -> PC";
        story.say("he chooses %s in Re-Synchronize, which says that there is %s", choice,
                  *hasMix ? "a mix at the console" : "none");
        for (Drag& each : drags) each = {};
        if (!upload)
            switchOnline(true);
        else if (desk.synchronise(true, IMemAPIxtnd::WithoutLibraries) != S_OK)
            story.say("   it ends with: %s", qUtf8Printable(desk.listener.texts.last(2).join(", ")));
        isFetching = !upload;
        for (Control& each : controls) {
            each.work.reset();
            each.here = valueHere(each);
            each.there = console.value(each.at);
            each.wishes = {{story.now(), 0, each.here}};
        }
        if (story.now() < outUntil) return;
        // Nobody does anything else meanwhile. It takes some hundred answers.
        const double since = story.now(), enough = 150 + 1.2 * answerDelay;
        while (story.now() < since + enough && !is(Online::Apart) && !isGreen()) wait(500);
        if (is(Online::Apart) || !isGreen())
            isBroken("CHOICE", QString("%1 has led to \"%2\" after %3 s")
                                   .arg(choice, textOf("difference"))
                                   .arg(int(story.now() - since)));
    }

    // ---- What is seen

    bool is(unsigned bits) const { return api.MAPI_online() & bits; }
    bool isGreen() const { return is(Online::InStep | Online::MixAgrees); }
    QString textOf(const char* part) const { return api.document().property(part).toString(); }
    static void turnEvents() {
        QCoreApplication::processEvents();
        std::this_thread::sleep_for(10ms);
    }
    void wait(int ms) {
        for (const double end = story.now() + ms / 1000.; story.now() < end;) {
            turnEvents();
            look();
            if (std::exchange(isMoving, true)) continue;
            moveHands();
            isMoving = false;
        }
    }
    void look() {
        const double time = story.now(), passed = time - std::exchange(looked, time);
        lookForLinks();
        if (const QString notice = textOf("notice"); notice != line) {
            line = notice;
            lines.push_back({line, time, time});
            story.say("   line: %s", qUtf8Printable(line));
        }
        if (!line.isEmpty()) lines.back().until = time;
        lookAtLamp();
        isFetching &= !isGreen() && !is(Online::Apart);
        const bool isOneMix = is(Online::Wanted) && !is(Online::Apart) && !isFetching && !parting.isAnother;
        if (!isOneMix || answerDelay || parting.cut >= time) unsettled = time;
        // Hers has replaced what was done here before it came, though she had pressed the key earlier.
        const Marks::Mark mix = [this] {
            const MemLocker lock(api);
            return desk.api->image().marks.at(Marks::ofEntries(kSceneLibrary), kLiveMark);
        }();
        const bool isRecalled = std::exchange(lastMix, mix) != mix && time < recalledThere + 10;
        for (Control& each : controls) {
            if (isRecalled && each.work && !each.work->isInBreak) each.work.reset();
            const int here = valueHere(each), there = console.value(each.at);
            if (there != each.there) judgeMove(each, there, time - passed); // or soon after the last look
            each.here = here;
            each.before.insert(here);
            judgeLamp(each, passed);
            judgeShown(each);
            judgeWork(each, false);
        }
    }

    void lookAtLamp() {
        parting.look(story.now(), isOn && isPortIn && story.now() > std::max(outUntil, stalledUntil),
                     api.MAPI_online());
        const QString text = lampText(api.MAPI_online());
        if (std::exchange(lamp, text) == text) return;
        const auto why = is(Online::Apart) ? api.MAPI_whyApart() : std::nullopt;
        const QString reason = why ? lineFor(*why) : QString();
        story.say("   lamp: %s %s", qUtf8Printable(text), qUtf8Printable(reason));
        if (!parting.allows(why, story.now())) isBroken("REASON", "it isn't true that " + reason);
    }

    // ---- The rules

    static QString text(const Control& control) {
        return QString("%1 is %2 here and %3 there").arg(control.name).arg(control.here).arg(control.there);
    }
    void isBroken(const char* rule, const QString& what) {
        story.isBroken(
            rule, QString("%1 (%2, %3)").arg(what, lamp, secondsPerByte > 0 ? "MIDI cable" : "fast line"));
    }

    // Its user hasn't moved it: so it was something that was done here.
    void judgeMove(Control& control, int to, double time) {
        const int from = std::exchange(control.there, to);
        std::deque<Control::Wish>& wishes = control.wishes;
        while (!wishes.empty() && time > wishes.front().at + 8) wishes.pop_front();
        bool isMeant = time < control.arrives || (time < control.undone + 8 && control.before.contains(to));
        int since = 0; // turned on from what was typed or recalled
        for (const auto& [at, turned, value] : wishes | std::views::reverse) {
            since += turned;
            isMeant |= value && std::abs(*value - to) <= since;
        }
        control.before.insert(to);
        // The turn went on from the console's value.
        if (control.work && (control.work->held || control.work->isInBreak)) control.work.reset();
        if (isMeant) return;
        int left = std::abs(to - from);
        for (auto& [at, turned, value] : wishes) {
            const int used = std::min(turned, left);
            turned -= used;
            left -= used;
        }
        // One that takes its time for a recall does that behind all that it has to tell.
        const bool haveMet = time < control.movedThere + (recallDelay ? 12 : 6);
        if (left <= 0 || haveMet) return;
        for (const auto& [at, message] : console.heard())
            if (at > std::chrono::steady_clock::now() - 1s && wire::kindOf(message) != wire::Request)
                story.say("   the console has heard %s", message.left(40).toHex(' ').constData());
        isBroken("LEAP", QString("%1 went from %2 to %3 there").arg(control.name).arg(from).arg(to));
    }
    void judgeLamp(Control& control, double passed) {
        constexpr double limit = 20;
        if (control.here == control.there) {
            control.untrue = 0;
        } else if (isGreen()) {
            const double before = std::exchange(control.untrue, control.untrue + passed);
            if (before <= limit && control.untrue > limit) isBroken("LAMP", text(control));
        }
    }
    void judgeShown(Control& control) {
        static const std::set<int> seenFirst{kInputFader, kMixFader, kDCAFader, kInputOn, kInputEQ};
        const double limit = 30 * std::max(1., 3125 * secondsPerByte); // a slower line takes longer
        const bool isDue = story.now() > std::max(control.touched, unsettled) + limit;
        if (!isDue || control.here == control.there || !seenFirst.contains(control.at.element)) return;
        isBroken("SHOWN", text(control));
        control.touched = story.now(); // it is told once
    }
    void judgeWork(Control& control, bool isEnd) {
        if (!control.work) return;
        auto& [at, value, held, isInBreak, gone] = *control.work;
        const double time = story.now();
        const bool hadNoEffect =
            std::clamp(control.there + held, control.lowest, control.highest) == control.there;
        const bool isThere = held ? !is(Online::Answers) || hadNoEffect : control.there == value;
        if (isThere || isNamed(control)) return control.work.reset();
        if (control.here == value && is(Online::Apart)) return;
        if (control.here == value && !held && !isEnd) return gone.reset();
        // It was done here when the two parted, be it from the value that the console had told by then.
        const auto isTurnedFrom = [&](int from) {
            return control.here == std::clamp(from + held, control.lowest, control.highest);
        };
        if (held && is(Online::Apart) && (isTurnedFrom(value) || isTurnedFrom(control.there)))
            return control.work.reset();
        if (!gone) {
            gone = time;
            if (!held) story.say("   %s is no longer %d here", qUtf8Printable(control.name), value);
        }
        if (!isEnd && time < *gone + 15) return; // the line may be late
        const bool isOtherNamed = std::ranges::any_of(lines, [&](const Line& each) {
            return !each.text.isEmpty() && std::abs(each.since - *gone) < 1;
        });
        isBroken(isOtherNamed ? "NAME" : "LOST",
                 QString("%1, after it was set to %2 here %3 s ago%4%5")
                     .arg(text(control))
                     .arg(value)
                     .arg(int(time - at))
                     .arg(isInBreak ? " under No answer" : "", held ? " and had to wait" : ""));
        control.work.reset();
    }
    // For what had to wait, any reason will do.
    bool isNamed(Control& control) {
        std::vector<Control*> meant = linkedWith(control);
        meant.push_back(&control);
        return std::ranges::any_of(lines, [&](const Line& each) {
            if (each.text.isEmpty() || each.until < control.work->at) return false;
            return control.work->held || std::ranges::any_of(meant, [&](const Control* one) {
                       return each.text.contains(one->name);
                   });
        });
    }

    int below(int end) { return random.below(end); }

    struct Event {
        Side side;
        double often;
        void (LiveEvening::*happens)();
        const char* kind = nullptr; // only with this WIDE
    };
    static std::span<const Event> events();

    Story& story;
    Chance random;
    double secondsPerByte = below(3) > 0 ? 1 / 3125. : 0; // a MIDI cable, or a fast line
    // Other times than the usual ones: those are left out for tests that aren't about breaks.
    Desk desk{{.consoleSilence = 5001ms, .fadeUnit = 10001us, .recall = 2001ms}};
    SimConsole& console = desk.console;
    CorvanIMemAPI& api = *desk.api;
    std::deque<Control> controls;

    static constexpr int fadeSeconds = 3;
    const SimConsole::Fades fades = SimConsole::Fades(Chance{story.seed + 1}.below(3));
    QByteArray file; // as he has saved the session last
    // Nothing but hands on values and hiccups of the cable
    const bool isPlain = below(2) && qEnvironmentVariableIsEmpty("WIDE");
    enum class Who { He, She, Both } who = Who(below(2));
    Breaks breaks = Hiccup;
    std::vector<double> often; // each event happens in this chapter
    Drag drags[2];
    bool isOn = true, isPortIn = true, isMoving = false;
    bool isFetching = false; // the console's mix, by his choice: what is done meanwhile goes
    double chapterBegan = 0, looked = 0, outUntil = 0, emptySince = longAgo, recalledThere = longAgo;
    double stalledUntil = longAgo;
    double unsettled = 0; // when they were parted last, the line was cut, or the console was late
    Parting parting;
    int answerDelay = 0, recallDelay = 0; // of the console, in ms
    double linkedUntil[parts][channels][channels]{};
    Marks::Mark lastMix = 0;

    struct Line {
        QString text;
        double since, until;
    };
    std::vector<Line> lines; // of the status, in their order
    QString line, lamp;
};

std::span<const LiveEvening::Event> LiveEvening::events() {
    static constexpr Event all[] = {{Here, 30, &LiveEvening::turnHere},
                                    {Here, 8, &LiveEvening::pressHere},
                                    {Here, 6, &LiveEvening::typeHere},
                                    {Here, 8, &LiveEvening::dragHere},
                                    {Here, 2, &LiveEvening::recallHere},
                                    {Here, 2, &LiveEvening::storeHere},
                                    {Here, 3, &LiveEvening::undoHere},
                                    {There, 30, &LiveEvening::editThere},
                                    {There, 8, &LiveEvening::dragThere},
                                    {There, 3, &LiveEvening::recallThere},
                                    {There, 3.5, &LiveEvening::storeThere},
                                    {Between, 4, &LiveEvening::pullOut},
                                    {Between, 0.5, &LiveEvening::flicker},
                                    {Between, 0.3, &LiveEvening::answerLate},
                                    {Between, 0.2, &LiveEvening::losePort},
                                    {Between, 0.2, &LiveEvening::switchOff},
                                    {Here, 0.2, &LiveEvening::pressOnline},
                                    {Here, 2, &LiveEvening::recallPresetHere},
                                    {There, 2, &LiveEvening::recallPresetThere},
                                    {Here, 0.3, &LiveEvening::saveSession},
                                    {Here, 0.2, &LiveEvening::openSession},
                                    {Between, 0.3, &LiveEvening::sleep},
                                    {Between, 0.1, &LiveEvening::exchangeConsole},
                                    {Here, 0.5, &LiveEvening::presetHere},
                                    {There, 0.5, &LiveEvening::presetThere},
                                    {Here, 5, &LiveEvening::presetHere, "presets"},
                                    {There, 5, &LiveEvening::presetThere, "presets"},
                                    {There, 4, &LiveEvening::pairThere, "pairs"},
                                    {There, 4, &LiveEvening::groupThere, "groups"},
                                    {Here, 1.3, &LiveEvening::groupHere, "groups"},
                                    {Between, 3, &LiveEvening::burst, "burst"},
                                    {Between, 6, &LiveEvening::garble, "bytes"},
                                    {Between, 6, &LiveEvening::stall, "stall"},
                                    {Between, 6, &LiveEvening::behave, "manners"},
                                    {Here, 3, &LiveEvening::newSession, "sessions"}};
    return all;
}

} // namespace

void playLive(Story& story) { (new LiveEvening(story))->play(); }
