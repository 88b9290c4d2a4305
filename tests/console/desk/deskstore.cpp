/*
 * Answers for a console out of one mixer memory: single values, whole records and commands all
 * read and write the same model. Blocks and library commands are first traced to a run and from
 * there to a kind and part, which choose the library or the record layout. What an editor must be
 * told besides its own change gathers in toTell, until the next change or command clears it.
 * Changes, record writes and commands end with a look at the fades, so that a fader moved by other
 * means stops travelling.
 */
#include "tests/console/desk/deskstore.h"

#include "console/SourceFiles/effects/effectrules.h"
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/rules/channelcopypaste.h"
#include "tests/console/desk/ownpresets.h"
#include "tests/console/desk/records.h"

#include <iterator>

namespace {

constexpr int Entries = 0x200; // block numbers below are library entries

// A view, not a copy: `data` has to outlive it. asArray below copies.
std::span<const std::byte> asBytes(const QByteArray& data) {
    return std::as_bytes(std::span(data.constData(), std::size_t(data.size())));
}

QByteArray asArray(std::span<const std::byte> data) {
    return {reinterpret_cast<const char*>(data.data()), qsizetype(data.size())};
}

struct NamedKind {
    const char* name;
    int kind;
};
// Libraries count from 0, collections below it: -23 is collection 22. A run needs its exact name
// here, since kindOfRun answers kind 0, the scene's, for any other.
constexpr NamedKind kinds[] = {
    {"MIXERSET", -23}, {"OUT_PORT", -24}, {"MONITOR_", -25}, {"MIDI_SET", -26}, {"LIB_NUM_", -29},
    {"SCENE___", 0},   {"PRGMCHG_", -5},  {"CTRLCHG_", -6},  {"UKEY_CUR", -30}, {"UKEY_GST", -32},
    {"PREF_ADM", -33}, {"PREF_GST", -34}, {"PREFEREN", -27}, {"UDEF_ADM", -35}, {"UDEF_GST", -36},
    {"USERDEF_", -2},  {"INEQ____", 5},   {"DYNA____", 7},   {"EFFECT__", 9},   {"GEQ_____", 8},
    {"OUTEQ___", 6},   {"INCHNNL_", 3},   {"OUTCHNNL", 4},
};

// The parts of a library by the hundreds of its block numbers.
int partOf(int kind, int block) {
    const int hundred = block >> 8;
    // Blocks 0x200, 0x600, 0x300, 0x400 and 0x500 are parts 0 to 4, in this order.
    if (kind == 7) return hundred == 2 ? 0 : hundred == 6 ? 1 : hundred - 1;
    // Channels and their equalizers start at 0x300, so 0x400 is part 1.
    return kind == 4 || kind == 6 ? hundred - 3 : 0;
}

} // namespace

RunKind kindOfRun(const wire::BlockRun& run) {
    for (const NamedKind& each : kinds)
        if (QByteArrayView(run.name) == each.name) return {each.kind, partOf(each.kind, run.first)};
    return {};
}

DeskStore::DeskStore()
    : model(std::make_unique<CMixerMemory>()) {
    model->Init();
    startEffectRules(*model);
    model->Reset(true);
    // These presets are written through the live memory, so they are built once Reset is done.
    OwnPresets presets(*model);
    for (int kind = kInputChannelLibrary; kind <= kEffectLibrary; ++kind)
        model->library(kind)->BuildPresets(presets);
}

bool DeskStore::has(const wire::Address& a) const {
    const CElement* const element = model->element(a.element);
    return element && element->has(a.channel, a.parameter);
}

std::int32_t DeskStore::value(const wire::Address& a) const {
    // Called before the value is read, and for addresses that don't exist too. Those answer 0,
    // which only has() tells from a real 0.
    if (asked) asked(a);
    return has(a) ? (*model)[a.element].GetValue(a.channel, a.parameter) : 0;
}

void DeskStore::change(const wire::Address& a, std::int32_t v) {
    CElement* const element = model->element(a.element);
    if (!element || !element->has(a.channel, a.parameter)) return;
    toTell.clear();
    // Effect parameters go their own way and skip the fader steps below.
    if (const auto effect = effects.NumberOf(
            {std::uint16_t(a.element), std::uint16_t(a.parameter), std::uint16_t(a.channel)}))
        return changeEffect(a, *effect, v);
    element->SetValueInternal(a.channel, a.parameter, v, Change::FromConsole, kFromRule);
    // stopMoved finds a fader only if its level has changed, so this is needed for one that is set
    // to just where it stands.
    fades.touched(a);
    fades.stopMoved();
    element->ClearChanged(a.channel, a.parameter, Change::Console); // a command has arrived here
}

void DeskStore::hold(const wire::Address& a, std::int32_t v) {
    CElement& element = (*model)[a.element];
    // Not named again, but has to live until the value is written. Unlike a change, this leaves
    // toTell and the fades as they are.
    const auto unchecked = element.UncheckedAccess();
    model->SetValueOf(a.element, a.channel, a.parameter, v, Change::None);
}

// Notes, times and whatever else belongs together in an effect. An editor takes what it is told as it is, and
// so has to be told of each.
void DeskStore::changeEffect(const wire::Address& a, int number, std::int32_t v) {
    const CElement& effect = (*model)[kEffect];
    const auto values = [&] {
        std::vector<std::int32_t> all;
        for (int p = 0; p < effect.parameters(); ++p) all.push_back(effect.GetRawValue(a.channel, p));
        return all;
    };
    std::vector<std::int32_t> before = values();
    // Counts as if v had been taken. If the effect makes 40 of a written 50, `before` holds 50 and
    // `after` 40, and the parameter itself is told too. If it takes the 50, only others that moved
    // are.
    before[std::size_t(a.parameter)] = v;
    effects.SetParam(a.channel, number, v, Change::FromConsole, kFromRule);
    const std::vector<std::int32_t> after = values();
    for (int p = 0; p < effect.parameters(); ++p)
        if (before[std::size_t(p)] != after[std::size_t(p)]) toTell.push_back({kEffect, p, a.channel});
}

QByteArray DeskStore::block(int type, int number) const {
    const wire::BlockRun* const run = wire::runOf(type, number);
    if (!run) return {};
    const auto [kind, part] = kindOfRun(*run);
    const auto whole = [=](QByteArray record) {
        return wire::fits(type, number, record.size()) ? record : QByteArray();
    };
    if (number < Entries) return whole(asArray(model->library(kind)->GetEntryRecord(number)));
    // The memory is written even in this const method, since only the pointer to it is const.
    if (kind == 0) {
        // The head amps' places are kept in the set-up, and join the mix when it is taken down.
        for (int unit = 0; unit < (*model)[kVESKASetup].instances(); ++unit)
            for (int p = 0; p < (*model)[kVESKASetup].parameters(); ++p)
                model->SetValueOf(kVESKASetup, unit, p, (*model)[kSetupVESKA].GetValue(unit, p),
                                  Change::None);
    }
    // A collection with a single record answers with it for every block of the run. Otherwise, in
    // a run from 0x200, block 0x203 is record 3.
    const bool shared = kind < 0 && model->collection(-kind - 1)->GetNumRecords() == 1;
    const auto read = [this](int module, int instance, int parameter) {
        return (*model)[module].GetRawValue(instance, parameter);
    };
    return whole(records::build(kind, part, shared ? 0 : number - run->first, read));
}

std::int32_t DeskStore::setBlock(int type, int number, const QByteArray& data) {
    const wire::BlockRun* const run = wire::runOf(type, number);
    if (!run) return Mem::NotAvailable;
    const auto [kind, part] = kindOfRun(*run);
    // Size and checksum are checked before anything is written, so a block refused here leaves the
    // memory as it was.
    if (!wire::fits(type, number, data.size())) return Mem::WrongSize;
    if (!records::isWhole(data)) return Mem::BadChecksum;
    if (number < Entries) return model->library(kind)->LoadEntry(number, asBytes(data), Change::None, true);
    const bool shared = kind < 0 && model->collection(-kind - 1)->GetNumRecords() == 1;
    return setRecord(kind, part, shared ? 0 : number - run->first, data);
}

std::int32_t DeskStore::setRecord(int kind, int part, int record, const QByteArray& data) {
    const std::vector<records::Place> places = records::placesOf(kind, part, record);
    if (data.size() != places.back().offset + places.back().width) return Mem::WrongSize;
    constexpr int header = 28;
    // Bytes 16 to 27 describe the record and the last place is its checksum, so none of these go
    // into the memory. A place at offset 15 is still written, and so is one at 28.
    for (const records::Place& place : places)
        if ((place.offset < 16 || place.offset >= header) && &place != &places.back())
            model->SetValueOf(place.module, place.instance, place.parameter, records::valueAt(data, place),
                              Change::None);
    // Only after the last value, so that the patchers don't take over half a record.
    model->inputPatcher().SyncFromMemory(*model);
    model->outputPatcher().SyncFromMemory(*model);
    fades.stopMoved();
    return Mem::Done;
}

// ---- Commands

std::int32_t DeskStore::command(const QByteArray& name, const QByteArray& block, wire::Reader operands) {
    // For these, fades.recall has to wrap the act, because it needs the levels from before and
    // after.
    const bool recalls = block == "SCENE___" && (name == "LibRcl__" || name == "LibRclUd");
    const auto act = [&] { return obey(name, block, operands); };
    const std::int32_t result = recalls ? fades.recall(act) : act();
    fades.stopMoved();
    return result;
}

std::int32_t DeskStore::obey(const QByteArray& name, const QByteArray& block, wire::Reader operands) {
    // Cleared before any branch, so that followers() doesn't name what an earlier command moved.
    toTell.clear();
    if (name == "ChlPirCp") {
        changeChannels(block, operands);
        return Mem::Done;
    }
    if (name == "ChCPMvCl") return copyChannels(block, operands);
    const wire::BlockRun* const run = wire::libraryNamed(block);
    if (!run) return Mem::NotAvailable;
    CLibraryBase& library = *model->library(kindOfRun(*run).kind);
    const int entry = operands.word();
    constexpr ChangeKinds kinds = Change::FromConsole;
    if (name == "LibAtrbt") {
        // Separate initialisers run from left to right. As arguments of one call, the words could
        // be read in any order.
        const int module = operands.word(), parameter = operands.word(), instance = operands.word();
        const ParamAddress address{std::uint16_t(module), std::uint16_t(parameter), std::uint16_t(instance)};
        return library.SetEntryParam(entry, address, operands.value(), kinds, true);
    }
    // Read only now, because the second word of LibAtrbt is a module and not a target.
    const int target = operands.word();
    // There is one mix. In other libraries the target tells the kind of channel and its number.
    int part = 0, channel = 0;
    if (library.number() != 0) {
        part = partOf(library.number(), wire::blockOfTarget(*run, target));
        // The low byte is the channel: target 0x0102 is channel 2.
        channel = target & 0xFF;
    }
    if (name == "LibStr__") {
        const int result = library.Store(part, channel, entry, kinds);
        // Told only of scenes, and only once the store has succeeded.
        if (result == Mem::Done && library.number() == 0 && sceneStored) sceneStored(entry);
        return result;
    }
    if (name == "LibRcl__") {
        const int result = library.Recall(part, channel, entry, kinds);
        // Nothing was recalled, but the entry counts as the last one.
        if (result == Mem::EffectNotAllowed)
            toTell = {{kBackupLibrary, kLibNow, library.number()},
                      {kBackupLibrary, kLibLast, library.number()}};
        return result;
    }
    if (name == "LibClr__")
        return library.number() == 0 ? library.EditClear(entry, true, kinds) : library.Clear(entry, kinds);
    if (name == "LibStrUd") return library.StoreUndo(kinds);
    if (name == "LibRclUd") return library.RecallUndo(kinds);
    if (name == "LibCpy__") return library.EditCopy(entry, kinds);
    // Paste and insert pass on a third word, not `entry`.
    if (name == "LibPst__") return library.EditPaste(operands.word(), kinds);
    if (name == "LibCut__") return library.EditCut(entry, false, kinds);
    if (name == "LibIns__") return library.EditInsert(operands.word(), kinds);
    if (name == "LibEdtUd") return library.EditUndo(kinds);
    return Mem::NotAvailable;
}

std::int32_t DeskStore::copyChannels(const QByteArray& what, wire::Reader operands) {
    const int kind = operands.word(), first = operands.word(), second = operands.word();
    CChannelCopyPaste& channels = model->channelCopyPaste();
    if (what == "CHCOPY__") return channels.Copy(kind, first);
    if (what == "CHPASTE_") return channels.Paste(kind, first, second, Change::FromConsole);
    if (what == "CHMOVE__") return channels.Move(kind, first, second, Change::FromConsole);
    if (what == "CHCLEAR_") return channels.Clear(kind, first, second, Change::FromConsole);
    return Mem::NotAvailable;
}

void DeskStore::changeChannels(const QByteArray& what, wire::Reader operands) {
    const int first = operands.word(), second = operands.word();
    constexpr int modules[] = {kInputPair, kMixPair, kMatrixPair};
    // The high byte of `first` picks the module: 0x0103 is channel 3 of kMixPair, while 0x0300 is
    // past the table and ignored, as is a command with operands left over. obey answers Done all
    // the same.
    if (!operands.atEnd() || first >> 8 >= int(std::size(modules))) return;
    CElement& channels = (*model)[modules[first >> 8]];
    if (what == "PAIROFF_") {
        channels.SetPairOff(first & 0xFF, second & 0xFF, Change::FromConsole);
        return;
    }
    // Any name but PAIROFF_ makes a pair, and all of those but PAIRONRS copy.
    const auto mode = what == "PAIRONRS" ? CElement::PairMode::Reset : CElement::PairMode::Copy;
    channels.SetPairOn(first & 0xFF, second & 0xFF, mode, Change::FromConsole);
}
