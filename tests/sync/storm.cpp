/*
 * Draws a random but repeatable mix of actions for two users of one desk, one acting on the editor
 * through its API and one on the console, so that their changes collide. Each action is packed as
 * a step whose closure holds the values already drawn; take() performs it and then records it.
 * Editor work runs under the memory lock, and the entries it leaves pending are sent once the lock
 * is released. replay() performs recorded steps on a fresh desk and compares both memories, and
 * reduced() calls it again and again to find a short list of steps that still ends in a
 * difference.
 */
#include "tests/sync/storm.h"

#include "console/link/libraries/libraryaccessors.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/synchronizer.h"
#include "console/SourceFiles/dictionary.h"

namespace {

constexpr int kUsedEntries = 6; // few, so that they meet

// Values that would end the work: another console, another user, a console that says it is starting up.
bool isLeftAlone(int module) {
    // The user-level modules are tested as one range, so this relies on their enumerators lying
    // side by side.
    return module == kNumModules || module == kBackupModelName || module == kCodec ||
           module == kConsoleInfo || (module >= kUK_UserLevel && module <= kUK_Password_Admin) ||
           module == kBackupLibrary;
}

// Place::library is an index into the table below, not the kind: INCHNNL_ has index 1 but kind 3.
// The name goes into console messages, while the kind selects the LibraryDesc row and the editor's
// library object.
struct Library {
    const char* name;
    int kind;
    // Place::part selects a pair and Place::channel counts from its first number. With {256, 16},
    // channel 5 is console target 261; the editor's calls get part and channel as they are.
    std::vector<std::pair<int, int>> targets; // first, and how many
};
const Library libraries[] = {
    {"SCENE___", 0, {{512, 1}}},
    {"INCHNNL_", 3, {{0, 56}}},
    {"OUTCHNNL", 4, {{256, 16}, {512, 8}, {1024, 3}}},
    {"INEQ____", 5, {{0, 56}}},
    {"OUTEQ___", 6, {{256, 16}, {512, 8}, {1024, 3}}},
    {"DYNA____", 7, {{0, 56}, {1280, 56}, {256, 16}, {512, 8}, {1024, 3}}},
    {"GEQ_____", 8, {{0, 8}}},
    {"EFFECT__", 9, {{0, 4}}},
};

// An act of the editor's user on a library's entry. The number decides about all that can be chosen.
struct Operation {
    const char* name;
    // Whatever is not 0 ends up in the step's text, so the functions that wrap a bool turn success
    // into 0 and failure into -1.
    int (*act)(Desk&, CLibraryBase&, const TwoUsers::Place&, unsigned number);
    Step::Deed deed = Step::Other;
};
using Place = TwoUsers::Place;
constexpr ChangeKinds kinds = Change::All;

int store(Desk&, CLibraryBase& library, const Place& place, unsigned) {
    return library.Store(place.part, place.channel, place.entry, kinds, kFromApi);
}
int recall(Desk& desk, CLibraryBase& library, const Place& place, unsigned) {
    return desk.api->recall(library.number(), {place.part, place.channel}, place.entry);
}
int stepBack(Desk& desk, CLibraryBase&, const Place&, unsigned number) {
    return desk.api->MAPI_performUndoRedo(number % 3);
}
// Scenes, library number 0, are cleared through EditClear, the others through Clear.
int clear(Desk&, CLibraryBase& library, const Place& place, unsigned) {
    return library.number() == 0 ? library.EditClear(place.entry, false, kinds, kFromApi)
                                 : library.Clear(place.entry, kinds, kFromApi);
}
int rename(Desk&, CLibraryBase& library, const Place& place, unsigned number) {
    return library.SetEntryTitle(place.entry, std::to_string(number), kinds, kFromApi);
}
int protect(Desk&, CLibraryBase& library, const Place& place, unsigned number) {
    return library.SetAttribute(place.entry, number % 2, kinds, kFromApi);
}
// As from a file.
int load(Desk&, CLibraryBase& library, const Place& place, unsigned number) {
    // The source lies past the last number the library gives. For number 8, 8 % 6 is 2, so the
    // record is read from that last number plus 3.
    const int from = library.GetLastNumber() + 1 + int(number % kUsedEntries);
    const auto record = library.GetEntryRecord(from);
    return library.LoadEntry(place.entry, std::vector(record.begin(), record.end()), kinds, true, kFromApi);
}
// Storing and recalling stand here twice to be drawn twice as often: 2 of 9 draws each, or 2 of 14
// for scenes, where sceneOperations joins in. The last row keeps the default deed, Step::Other.
constexpr Operation operations[] = {{"stores", store, Step::Stores},
                                    {"stores", store, Step::Stores},
                                    {"recalls", recall, Step::Recalls},
                                    {"recalls", recall, Step::Recalls},
                                    {"clears", clear, Step::Replaces},
                                    {"renames", rename, Step::Edits},
                                    {"loads", load, Step::Replaces},
                                    {"protects", protect, Step::Edits},
                                    {"steps back", stepBack}};

int takeBackStore(Desk&, CLibraryBase& scenes, const Place&, unsigned) {
    return scenes.StoreUndo(kinds, kFromApi);
}
int takeBackRecall(Desk&, CLibraryBase& scenes, const Place&, unsigned) {
    return scenes.RecallUndo(kinds, false, kFromApi);
}
int copy(Desk&, CLibraryBase& scenes, const Place& place, unsigned) {
    return scenes.EditCopy(place.entry, kinds, kFromApi);
}
int storeWithPatches(Desk& desk, CLibraryBase&, const Place& place, unsigned) {
    return CLibAccessMapi(*desk.api, 0).StoreEntry(place.entry, 0) ? 0 : -1;
}
// One number decides both the item, by its remainder by 8, and the value from 0 to 63, by the bits
// above. Number 88 gives item 0 and value 11, so the in-patch link becomes {6, true}; number 85
// gives item 5 and value 10, so the fade time is set to 0.
int changeItem(Desk& desk, CLibraryBase&, const Place& place, unsigned number) {
    CLibAccessMapi scene(*desk.api, 0);
    const int value = int(number / 8 % 64);
    const ILibAccessor::Link link{1 + value / 2, value % 2 != 0};
    // The && keeps the seven setters that were not chosen from being called, so at most one
    // element is true, and it is true only if its setter succeeded.
    const bool done[] = {
        number % 8 == 0 && scene.SetInPatchLink(place.entry, link),
        number % 8 == 1 && scene.SetOutPatchLink(place.entry, link),
        number % 8 == 2 && scene.SetHALink(place.entry, link),
        number % 8 == 3 && scene.SetComment(place.entry, QByteArray::number(number)),
        number % 8 == 4 && scene.SetFocusRecall(place.entry, value),
        number % 8 == 5 && scene.SetFadeTimeOn(place.entry, value % 2),
        number % 8 == 6 && scene.SetGPIOut(place.entry, value % 12, value % 3),
        number % 8 == 7 && scene.SetRemoteTransport(place.entry, {value % 3, value / 3 % 3}),
    };
    return std::ranges::count(done, true) ? 0 : -1;
}

// These work on the scene library alone. actAtTheEditor() numbers them on from the end of
// operations and draws them only when the place is in a scene library.
constexpr Operation sceneOperations[] = {{"takes back a store", takeBackStore, Step::Replaces},
                                         {"takes back a recall", takeBackRecall},
                                         {"copies", copy},
                                         {"stores with patches", storeWithPatches, Step::Stores},
                                         {"changes an item", changeItem, Step::Edits}};

QString describe(int module, int parameter, int instance, int value) {
    return QStringLiteral("%1/%2[%3] to %4")
        .arg(moduleName(module), parameterName(module, parameter))
        .arg(instance)
        .arg(value);
}

} // namespace

// Sends just the entries that were pending at the start. Gives nothing back if none are pending, a
// synchronisation is running or the editor is not fully online. The caller must have released the
// memory lock, and meanwhile must hold a function, since calling an empty std::function throws.
std::optional<Result> sendEntriesToFollow(Desk& desk, const std::function<void()>& meanwhile) {
    SharedSyncSelection selection;
    {
        // Checks and selection share one lock, so the selection belongs to the state that was
        // checked. The lock ends with this block, leaving meanwhile() and the transfer to run
        // without it.
        const MemLocker lock(*desk.api);
        if (!desk.hasPending() || desk.api->synchronizer().running() || !desk.api->fullyOnline()) return {};
        selection = desk.pendingEntries();
    }
    meanwhile();
    const Result result = desk.synchronise(true, 0, selection.get());
    const MemLocker lock(*desk.api);
    desk.api->libraryLink().forgetPending();
    return result;
}

// The same seed and the same names give the same draws. The seed also places the four neighbours
// that anyOf() prefers: seed 17 gives 17 % 14 * 4 = 12, so they are 12 to 15.
TwoUsers::TwoUsers(Desk& desk, unsigned seed, const QStringList& only)
    : desk(desk)
    , firstNeighbour(int(seed % 14) * 4)
    , random(seed) {
    for (int i = 0; i < int(std::size(libraries)); ++i)
        if (only.contains(QLatin1String(libraries[i].name))) usedLibraries.push_back(i);
    // True if each name was that of a library, and also for an empty list. Then the modules are
    // not narrowed down. {"GEQ_____"} leaves it true, while adding part of a module's name makes
    // it false.
    everywhere = only.size() == int(usedLibraries.size());
    // With libraries named, half of the remaining actions go to them. Otherwise the default share
    // stays and the next line takes in all libraries; it recognises that case by the share, so the
    // default must not be 2.
    if (!usedLibraries.empty()) libraryActionIn = 2;
    for (int i = 0; libraryActionIn != 2 && i < int(std::size(libraries)); ++i) usedLibraries.push_back(i);
    for (int module = 1; module < kModuleCount; ++module) {
        // Part of a module's name is enough, in matching case. At least one module must be left at
        // the end, as anyParameter() draws from the list without looking whether it is empty.
        const auto isIn = [&](const QString& text) { return QString(moduleName(module)).contains(text); };
        if (!(ElementDesc[std::size_t(module)].trackedKinds & Change::Console) || isLeftAlone(module))
            continue;
        if (everywhere || std::ranges::any_of(only, isIn)) modules.push_back(module);
    }
}

// The step is performed first, so that its result can still be added to the text before it is
// recorded. Random choices must be made before this call and captured by value: the closure runs
// again in replay(), on another desk, and may use only the Desk it is given.
void TwoUsers::take(Step step) {
    const int result = perform(step);
    if (result) step.text += QStringLiteral(": %1").arg(result);
    steps.push_back(std::move(step));
}

TwoUsers::Place TwoUsers::anyPlace() {
    const int library = usedLibraries[std::size_t(below(int(usedLibraries.size())))];
    const Library& chosen = libraries[library];
    const int part = below(int(chosen.targets.size()));
    const auto& description = LibraryDesc[std::size_t(chosen.kind)];
    const int first = description.firstEntry, own = description.lastPreset + 1;
    // One time in four a preset, if the library has any. With firstEntry 1 and lastPreset 2, that
    // is entry 1 or 2, otherwise one of 3 to 8.
    const bool preset = own > first && !below(4);
    // Braces fix the order of the two draws, channel before entry. As function arguments they
    // could be evaluated in either order, and a seed would no longer mean the same steps
    // everywhere.
    return {library, part, anyOf(chosen.targets[std::size_t(part)].second),
            preset ? first + below(own - first) : own + below(kUsedEntries)};
}

wire::Address TwoUsers::anyParameter() {
    const int module = modules[std::size_t(below(int(modules.size())))];
    const ElementDescription& element = ElementDesc[std::size_t(module)];
    const wire::Address any{module, below(int(element.parameters.size())), anyOf(element.instances)};
    // No user sets which effect units run: that follows from their racks.
    return module == kEffect && any.parameter == kEffectUtility ? anyParameter() : any;
}

int TwoUsers::anyOf(int instances) {
    // Every other time one of a few neighbours, so that they meet.
    constexpr int neighbours = 4;
    // Unless everywhere is set, only neighbours are drawn. The remainder brings them into range:
    // with firstNeighbour 52, 16 instances give 4 to 7, and a single instance gives 0. instances
    // must be above 0.
    return everywhere && below(2) ? below(instances) : (firstNeighbour + below(neighbours)) % instances;
}

// Much depends on whether a value stands at the end of its range, or at 0.
int TwoUsers::between(int lowest, int highest) {
    switch (below(8)) {
    case 0:
        return lowest;
    case 1:
        return highest;
    case 2:
        // std::clamp is undefined if its upper bound is below the lower one, hence the std::max.
        return std::clamp(0, lowest, std::max(lowest, highest));
    }
    // A range may take all that an int can hold.
    const unsigned count = unsigned(highest) - unsigned(lowest) + 1;
    return int(unsigned(lowest) + unsigned(count ? random() % count : random()));
}

void TwoUsers::pairAtTheEditor() {
    const Module module = std::array{kInputPair, kMixPair, kMatrixPair}[std::size_t(below(3))];
    // Clearing the lowest bit makes the first channel even, so 5 becomes 4 and the pair is 4 and
    // 5. Modes 0 and 1 are handed to the pairing call, while mode 2 is a call of its own.
    const int first = anyOf(8) & ~1, mode = below(3);
    constexpr const char* modes[] = {"copy", "reset", "release"};
    take({false,
          QStringLiteral("editor pairs %1 from %2: %3").arg(moduleName(module)).arg(first).arg(modes[mode]),
          [=](Desk& d) {
              return mode == 2 ? d.api->MAPI_unpairChannels(module, first, first + 1)
                               : d.api->MAPI_pairChannels(module, first, first + 1, mode);
          }});
}

void TwoUsers::copyChannelAtTheConsole() {
    constexpr const char* commands[] = {"CHCOPY__", "CHPASTE_", "CHMOVE__", "CHCLEAR_"};
    const char* const command = commands[below(4)];
    const int kind = below(4), first = below(4), second = below(4);
    take({true,
          QStringLiteral("console says %1, kind %2, %3, %4").arg(command).arg(kind).arg(first).arg(second),
          [=](Desk& d) {
              d.console.command("ChCPMvCl", command, {kind, first, second, 0});
              return 0;
          }});
}

// One time in three the console's whole set-up is replaced, otherwise a single library entry. In
// both cases the console's data changes before the message goes out, so that an editor fetching in
// response finds the new data.
void TwoUsers::replaceAtTheConsole() {
    const int format = below(2);
    if (!below(3))
        return take(
            {true, QStringLiteral("console replaces its set-up, format %1").arg(format), [=](Desk& d) {
                 d.console.setValue({kSetupDateTimeFormat, 0, 0}, format);
                 d.console.say(wire::command(0, "ColUnStr", "MIXERSET").word(0).end());
                 return 0;
             }});
    const Place place = anyPlace();
    const Library& library = libraries[place.library];
    // The entry written is always one of the six after the presets, while the source, place.entry,
    // may be a preset. The step names the entry written, not the source.
    const int replaced = LibraryDesc[std::size_t(library.kind)].lastPreset + 1 + below(kUsedEntries);
    take({true,
          QStringLiteral("console replaces %1 %2 by %3").arg(library.name).arg(replaced).arg(place.entry),
          [=, name = library.name](Desk& d) {
              // The result is used without a check, so each name in libraries must be one that
              // wire::libraryNamed() knows.
              const int type = wire::libraryNamed(name)->type;
              d.console.setBlock(type, replaced, d.console.block(type, place.entry));
              d.console.say(wire::command(0, "LibUnStr", name).word(replaced).end());
              return 0;
          },
          Step::Replaces, library.kind, replaced});
}

// The whole batch runs under one lock, so the entries it touches become pending together. The
// inner block must end before sending, which takes the lock itself.
void TwoUsers::workAtTheEditor(int actions) {
    {
        const MemLocker lock(*desk.api);
        actAtTheEditor(actions);
    }
    if (const auto result = sendEntriesToFollow(desk)) entriesSent.push_back(*result);
}

// The caller holds the memory lock, as replay() does when it performs these steps again.
void TwoUsers::actAtTheEditor(int actions) {
    for (int i = 0; i < actions; ++i) {
        if (!below(20)) {
            pairAtTheEditor();
            continue;
        }
        // Anything but 0 means a parameter: with libraryActionIn at 2 that is half of the draws,
        // and a larger number makes library actions rarer.
        if (below(libraryActionIn)) {
            const auto [module, parameter, instance] = anyParameter();
            const auto number = [](int n) { return short(n); };
            const int lowest =
                desk.api->MAPI_minValue(number(module), number(parameter), number(instance), nullptr);
            const int highest =
                desk.api->MAPI_maxValue(number(module), number(parameter), number(instance), nullptr);
            const int value = between(lowest, highest);
            take({false, QStringLiteral("editor sets ") + describe(module, parameter, instance, value),
                  [=](Desk& d) {
                      d.set(module, parameter, instance, value);
                      return 0;
                  }});
            continue;
        }
        const Place place = anyPlace();
        const bool scenes = libraries[place.library].kind == 0;
        // Scenes draw from 9 + 5 = 14 operations, other libraries from 9. A draw of 11 gives
        // further = 2, which is "copies"; below 9, further is negative and the common table is
        // used.
        const int what = below(int(std::size(operations) + (scenes ? std::size(sceneOperations) : 0)));
        const int further = what - int(std::size(operations));
        const Operation& operation = further < 0 ? operations[what] : sceneOperations[further];
        const unsigned number = unsigned(random());
        // The closure keeps its own copy of the operation. Taking back a store ignores the place,
        // so its step names entry 0 instead of one it did not choose.
        take({false,
              QStringLiteral("editor %1 in %2: part %3, channel %4, entry %5, number %6")
                  .arg(operation.name)
                  .arg(libraries[place.library].name)
                  .arg(place.part)
                  .arg(place.channel)
                  .arg(place.entry)
                  .arg(number),
              [=, kind = libraries[place.library].kind](Desk& d) {
                  const int result = operation.act(d, d.library(kind), place, number);
                  d.api->distributeSoon();
                  return result;
              },
              operation.deed, libraries[place.library].kind,
              operation.act == takeBackStore ? 0 : place.entry});
    }
}

// Runs without the memory lock, unlike the editor's work, and replay() keeps to that.
void TwoUsers::workAtTheConsole(int actions) {
    for (int i = 0; i < actions; ++i) {
        if (!below(20)) {
            copyChannelAtTheConsole();
            continue;
        }
        if (below(libraryActionIn)) {
            const wire::Address address = anyParameter();
            // The limits come from the console's own memory, where the editor's actions ask the
            // API for theirs.
            const CElement& element = desk.store.memory()[address.element];
            const int value = between(element.GetMinValue(address.parameter, address.channel),
                                      element.GetMaxValue(address.parameter, address.channel));
            take({true,
                  QStringLiteral("console sets ") +
                      describe(address.element, address.parameter, address.channel, value),
                  [=](Desk& d) {
                      d.console.edit(address, value);
                      return 0;
                  }});
            continue;
        }
        // Order matters: the first five are drawn for any library, the other seven for scenes
        // only. Stores and recalls stand twice to come up more often.
        constexpr std::pair<const char*, Step::Deed> commands[] = {
            {"LibStr__", Step::Stores},  {"LibStr__", Step::Stores},   {"LibRcl__", Step::Recalls},
            {"LibRcl__", Step::Recalls}, {"LibClr__", Step::Replaces}, {"LibStrUd", Step::Other},
            {"LibRclUd", Step::Other},   {"LibCpy__", Step::Other},    {"LibPst__", Step::Replaces},
            {"LibCut__", Step::Shifts},  {"LibIns__", Step::Shifts},   {"LibEdtUd", Step::Shifts}};
        const Place place = anyPlace();
        const Library& library = libraries[place.library];
        if (!below(6)) {
            const int at = below(5); // four parts of the title, or the protection
            const wire::Address address = at < 4 ? wire::Address{kBackupLibraryTitle, kTitle1 + at, 0}
                                                 : wire::Address{kBackupLibraryAttribute, 0, 0};
            // Four bytes of 0x41, the letter A in ASCII. Adding 0 to 19 changes only the lowest
            // byte, up to 0x54 or T, so the title stays printable.
            constexpr int letters = 0x41414141;
            const int value = at < 4 ? letters + below(20) : below(2);
            take({true,
                  QStringLiteral("console changes %1, entry %2: ").arg(library.name).arg(place.entry) +
                      describe(address.element, address.parameter, address.channel, value),
                  [=, name = library.name](Desk& d) {
                      d.console.command("LibAtrbt", name,
                                        {place.entry, address.element, address.parameter, address.channel},
                                        value);
                      return 0;
                  }});
            continue;
        }
        const auto [command, deed] = commands[below(library.kind == 0 ? 12 : 5)];
        const int target = library.targets[std::size_t(place.part)].first + place.channel;
        // LibEdtUd is recorded with entry 0, as the drawn entry does not tell what it changes.
        // Comparing with a string_view compares the text; two plain pointers would compare
        // addresses.
        take({true,
              QStringLiteral("console says %1 %2, entry %3, target %4")
                  .arg(command, library.name)
                  .arg(place.entry)
                  .arg(target),
              [=, command = command, name = library.name](Desk& d) {
                  d.console.command(command, name, {place.entry, target, place.entry});
                  return 0;
              },
              deed, library.kind, command == std::string_view("LibEdtUd") ? 0 : place.entry});
    }
}

// Recorded as a console step so that replay() runs it without the memory lock, just as
// sendEntriesToFollow() synchronises unlocked. Waiting before and after keeps earlier traffic out
// of the transfer and lets its effects settle before the messages are forgotten. take() returns
// nothing, so the result is read from the listener.
Result TwoUsers::synchronise(bool upload) {
    take({true, upload ? "everything is sent" : "everything is fetched", [upload](Desk& d) {
              d.quiet();
              const Result result = d.synchronise(upload);
              d.quiet();
              d.console.forget(); // no answers to its user
              return result;
          }});
    return desk.listener.status;
}

// ---- Doing it again

QStringList sentBack(const Desk& desk) {
    QStringList messages;
    for (const QByteArray& message : desk.console.messages())
        if (const wire::Class kind = wire::kindOf(message);
            kind != wire::Request && kind != wire::DumpRequest)
            messages += QStringLiteral("sent back: ") + message.toHex(' ');
    return messages;
}

// Starts from a new desk that has fetched everything, so the outcome depends on the steps alone.
// Steps in a row by the same user form one batch, even if they were recorded in separate rounds.
Comparison replay(std::span<const Step> steps) {
    Desk desk;
    QStringList answers;
    desk.goOnline();
    desk.synchronise(false);
    for (auto step = steps.begin(); step != steps.end();) {
        const auto end =
            std::find_if(step, steps.end(), [&](const Step& s) { return s.atConsole != step->atConsole; });
        if (step->atConsole) {
            // Forgetting first means that sentBack() sees only what this batch caused.
            desk.console.forget();
            for (; step != end; ++step) step->act(desk);
            desk.quiet();
            answers += sentBack(desk);
        } else {
            {
                const MemLocker lock(*desk.api);
                for (; step != end; ++step) step->act(desk);
            }
            sendEntriesToFollow(desk);
        }
        desk.quiet();
    }
    // A run that ends out of step yields an empty comparison. To reduced() that counts as no
    // difference, so it never settles on such a list.
    if (!(desk.api->MAPI_online() & Online::InStep)) return {};
    Comparison result = compareMemories(*desk.api, desk.store, false);
    result.differences += answers;
    return result;
}

// Returns an empty list if even the full one shows no difference. Each trial is a complete replay,
// so the number of trials decides how long this takes.
std::vector<Step> reduced(std::vector<Step> steps) {
    const auto differs = [](const std::vector<Step>& some) { return !replay(some).differences.isEmpty(); };
    // The cause mostly lies in the last rounds.
    std::size_t last = 40;
    // Tries the last 40 steps, then 120, 360 and so on. With 100 steps the second trial already
    // takes them all, and if that shows nothing either, the search ends.
    while (!differs({steps.end() - std::ptrdiff_t(std::min(last, steps.size())), steps.end()})) {
        if (last >= steps.size()) return {};
        last *= 3;
    }
    if (last < steps.size()) steps.erase(steps.begin(), steps.end() - std::ptrdiff_t(last));
    // Removes ever smaller parts, for 40 steps 20, 10, 5, 3, 2 and 1. Rounding up keeps the size
    // at 1 once there, and passes repeat until one of them can drop no single step.
    for (std::size_t part = std::max<std::size_t>(1, steps.size() / 2);; part = (part + 1) / 2) {
        bool shorter = false;
        // Going from the back keeps the positions valid: a removal leaves the steps before first
        // where they were, and the search goes on from there. With 7 steps and parts of 3, it
        // tries 4 to 6, 1 to 3, then 0 alone.
        for (std::size_t end = steps.size(); end > 0;) {
            const std::size_t first = end > part ? end - part : 0;
            std::vector<Step> fewer(steps.begin(), steps.begin() + std::ptrdiff_t(first));
            fewer.insert(fewer.end(), steps.begin() + std::ptrdiff_t(end), steps.end());
            // Only a list that still differs replaces steps, so what is returned has itself been
            // seen to fail.
            if (differs(fewer)) {
                steps.swap(fewer);
                shorter = true;
            }
            end = first;
        }
        if (part == 1 && !shorter) return steps;
    }
}
