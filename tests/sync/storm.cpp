#include "tests/sync/storm.h"

#include "console/SourceFiles/dictionary.h"

namespace {

// What would end the work: another console, another user, a console that says it is starting up.
bool isLeftAlone(int module) {
    return module == kNumModules || module == kBackupModelName || module == kCodec ||
           module == kConsoleInfo || (module >= kUK_UserLevel && module <= kUK_Password_Admin) ||
           module == kBackupLibrary;
}

struct Library {
    const char* name;
    int kind;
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
constexpr int kUsedEntries = 6; // few, so that they meet

} // namespace

TwoUsers::TwoUsers(Desk& desk, unsigned seed, const QStringList& only)
    : desk(desk)
    , random(seed) {
    for (int module = 1; module < kModuleCount; ++module) {
        const auto isIn = [&](const QString& text) { return QString(moduleName(module)).contains(text); };
        if (!(ElementDesc[std::size_t(module)].trackedKinds & Change::Console) || isLeftAlone(module))
            continue;
        if (only.isEmpty() || std::ranges::any_of(only, isIn)) modules.push_back(module);
    }
}

void TwoUsers::note(const QString& what) {
    log += what;
    if (log.size() > 400) log.removeFirst();
}

TwoUsers::Place TwoUsers::anyPlace() {
    const int library = below(int(std::size(libraries)));
    const Library& chosen = libraries[library];
    const int part = below(int(chosen.targets.size()));
    const int first = LibraryDesc[std::size_t(chosen.kind)].lastPreset + 1;
    return {library, part, below(chosen.targets[std::size_t(part)].second), first + below(kUsedEntries)};
}

wire::Address TwoUsers::anyParameter() {
    const int module = modules[std::size_t(below(int(modules.size())))];
    const ElementDescription& element = ElementDesc[std::size_t(module)];
    return {module, below(int(element.parameters.size())), below(element.instances)};
}

// Some ranges take all that an int can hold.
int TwoUsers::between(int lowest, int highest) {
    const unsigned count = unsigned(highest) - unsigned(lowest) + 1;
    return int(unsigned(lowest) + unsigned(count ? random() % count : random()));
}

void TwoUsers::workAtTheEditor(int actions) {
    const MemLocker lock(*desk.api);
    for (int i = 0; i < actions; ++i) {
        if (below(4)) {
            const auto [module, parameter, instance] = anyParameter();
            const auto number = [](int n) { return short(n); };
            const int lowest =
                desk.api->MAPI_minValue(number(module), number(parameter), number(instance), nullptr);
            const int highest =
                desk.api->MAPI_maxValue(number(module), number(parameter), number(instance), nullptr);
            const int value = between(lowest, highest);
            note(QStringLiteral("editor sets %1/%2[%3] to %4")
                     .arg(moduleName(module), parameterName(module, parameter))
                     .arg(instance)
                     .arg(value));
            desk.set(module, parameter, instance, value);
            continue;
        }
        const Place place = anyPlace();
        CLibraryBase& library = desk.library(libraries[place.library].kind);
        const int what = below(9);
        int result = 0;
        switch (what) {
        case 0:
        case 1:
            result = library.Store(place.part, place.channel, place.entry, Change::All, kFromApi);
            break;
        case 2:
        case 3:
            result = library.Recall(place.part, place.channel, place.entry, Change::All, false, kFromApi);
            break;
        case 4:
            result = library.number() == 0 ? library.EditClear(place.entry, false, Change::All, kFromApi)
                                           : library.Clear(place.entry, Change::All, kFromApi);
            break;
        case 5:
            result = library.SetEntryTitle(place.entry, std::to_string(random()), Change::All, kFromApi);
            break;
        case 6:
            result = library.SetAttribute(place.entry, below(2), Change::All, kFromApi);
            break;
        case 7:
            if (library.number() == 0) result = library.StoreUndo(Change::All, kFromApi);
            break;
        case 8:
            if (library.number() == 0) result = library.RecallUndo(Change::All, false, kFromApi);
            break;
        }
        note(QStringLiteral("editor does %1 in %2: part %3, channel %4, entry %5: %6")
                 .arg(what)
                 .arg(libraries[place.library].name)
                 .arg(place.part)
                 .arg(place.channel)
                 .arg(place.entry)
                 .arg(result));
        desk.api->distributeSoon();
    }
}

void TwoUsers::workAtTheConsole(int actions) {
    for (int i = 0; i < actions; ++i) {
        if (below(4)) {
            const wire::Address address = anyParameter();
            const CElement& element = desk.store.memory()[address.element];
            const int value = between(element.GetMinValue(address.parameter, address.channel),
                                      element.GetMaxValue(address.parameter, address.channel));
            note(QStringLiteral("console sets %1/%2[%3] to %4")
                     .arg(moduleName(address.element), parameterName(address.element, address.parameter))
                     .arg(address.channel)
                     .arg(value));
            desk.console.edit(address, value);
            continue;
        }
        constexpr const char* commands[] = {"LibStr__", "LibStr__", "LibRcl__", "LibRcl__",
                                            "LibClr__", "LibStrUd", "LibRclUd", "LibCpy__",
                                            "LibPst__", "LibCut__", "LibIns__", "LibEdtUd"};
        const Place place = anyPlace();
        const Library& library = libraries[place.library];
        const char* const command = commands[below(library.kind == 0 ? 12 : 5)];
        const int target = library.targets[std::size_t(place.part)].first + place.channel;
        note(QStringLiteral("console says %1 %2, entry %3, target %4")
                 .arg(command, library.name)
                 .arg(place.entry)
                 .arg(target));
        desk.console.command(command, library.name, {place.entry, target, place.entry});
    }
}
