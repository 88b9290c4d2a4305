/*
 * Fills modules of the mixer memory with start values that are listed or computed here, such as
 * port names, preferences and key functions. runDefaultProcedures1() goes through DefaultProcList1
 * in order, and its procedures write directly into the memory they are handed.
 * runDefaultProcedures2() does the same with DefaultProcList2, whose procedures largely derive
 * values from others, so the memory must be filled before. Both look after the edit flags of the
 * libraries: the first run ends with them cleared, the second leaves them as it found them.
 */
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/shorttext.h"
#include "console/SourceFiles/rules/surface.h"

namespace {

// While the memory is reset, no rules run and nothing is marked.
void set(CMixerMemory& memory, At at, std::int32_t value) {
    memory[at.module].SetValue(at.index, at.parameter, value, Change::All, kFromApi);
}

// Only the pan mode and the channel pan are copied here, instance by instance; DefaultProcList2
// has a copy of its own for this pair of modules.
void inputPans(CMixerMemory& memory) {
    for (int i = 0; i < memory[kInputPan].instances(); ++i)
        for (const int p : {kPanMode, kChannelPan})
            memory[kBackupInputPan].PutValue(i, p, memory[kInputPan].GetRawValue(i, p), Change::All);
}

void channelStrips(CMixerMemory& memory) {
    // The strips follow the navigation key that the memory holds at this moment, and Change::None
    // keeps the assignment unmarked.
    assignOvalbarStrips({memory, Change::None},
                        memory[kBackupKeySelect].GetRawValue(0, kKeySelectNavigationKey));
}

void libraries(CMixerMemory& memory) {
    CElement& library = memory[kBackupLibrary];
    for (int i = 0; i < library.instances(); ++i) {
        // The minimum is asked for each library, since it may differ between instances.
        // GetMinValue() takes the parameter first, whereas the address names the instance first.
        for (const int p :
             {kLibNow, kLibLast, kLibStoreUndoNum, kLibRecallUndoNum, kLibClearUndoNum, kLibEditUndoNum})
            set(memory, {kBackupLibrary, i, p}, library.GetMinValue(p, i));
        for (const int p : {kLibEditFlag, kLibEditTitleFlag}) set(memory, {kBackupLibrary, i, p}, 0);
    }
}

void navigation(CMixerMemory& memory) {
    constexpr int keys = 11, channels = 8;
    // Each key starts eight channels after the one before: key 0 at 0, key 1 at 8, key 10 at 80.
    for (int i = 0; i < keys; ++i) set(memory, {kBackupNavigationSel, i}, i * channels);
}

void pasteFilters(CMixerMemory& memory) {
    for (const Module filter :
         {kSetupPasteFilterIn, kSetupPasteFilterOut, kSetupGlobalPasteFilterIn, kSetupGlobalPasteFilterOut})
        set(memory, {filter}, 1);
}

void portNames(CMixerMemory& memory) {
    // Names every instance of a module: nameOf gives the first word from the instance, and the
    // second word is left empty.
    const auto nameAll = [&memory](Module ports, auto nameOf) {
        for (int i = 0; i < memory[ports].instances(); ++i) {
            set(memory, {ports, i, kNameShort1}, nameOf(i));
            set(memory, {ports, i, kNameShort2}, textWord(""));
        }
    };
    nameAll(kSetupPortNameAD, [](int i) {
        // Instance 47 is the last single port and becomes number 48; instance 48 is side 0 of the
        // stereo ports.
        constexpr int single = 48;
        return i < single ? numberedName("AD", i + 1) : sideName("ST", i - single);
    });
    for (const Module slots : {kSetupPortNameSlotIn, kSetupPortNameSlotOut})
        nameAll(slots, [](int i) {
            constexpr int ports = 16;
            // Instance 17 gives slot 2, port 2. The slot has one digit, which holds for up to nine
            // slots or 144 ports. The array has no terminating zero, so its length is passed
            // along.
            const char slot[] = {'S', static_cast<char>('1' + i / ports)};
            return numberedName({slot, 2}, i % ports + 1);
        });
    nameAll(kSetupPortNameD2TrOut, [](int i) { return sideName("2D", i); });
}

// The administrator and the guest begin with the same preferences.
template <std::size_t N>
void preferences(CMixerMemory& memory, const std::uint8_t (&values)[N],
                 std::initializer_list<Module> modules) {
    // The position in the list is the instance, so a value inserted in the middle shifts all that
    // follow. N comes from the list, and nothing compares it with the size of the modules.
    for (const Module module : modules)
        for (std::size_t i = 0; i < N; ++i) set(memory, {module, static_cast<int>(i)}, values[i]);
}

void preferenceChoices(CMixerMemory& memory) {
    preferences(memory, {1, 1, 5, 2, 2, 0, 0, 0},
                {kSetupPreferenceByte, kBackupPreferenceByteAdmin, kBackupPreferenceByteGuest});
}

void preferenceSwitches(CMixerMemory& memory) {
    preferences(memory, {1, 1, 1, 1, 1, 0, 0, 0, 0, 1, 0, 0, 1, 0, 0, 1, 1, 1, 1, 0, 0, 0, 0, 1,
                         1, 0, 1, 0, 1, 0, 1, 1, 1, 0, 0, 1, 0, 1, 0, 0, 0, 1, 1, 0, 0, 0, 1, 1},
                {kSetupPreference, kBackupPreferenceAdmin, kBackupPreferenceGuest});
}

void headAmpPorts(CMixerMemory& memory) {
    constexpr int connected = 4;
    // The first four units get ports 1 to 4, the others 0.
    for (int i = 0; i < memory[kSetupVESKA].instances(); ++i)
        set(memory, {kSetupVESKA, i, kVESKAPort}, i < connected ? i + 1 : 0);
}

void brightness(CMixerMemory& memory) {
    const CElement& element = memory[kSetupBrightness];
    for (const int p : {kLCDBrightness, kPanelBrightness, kLampBrightness}) {
        // Instance 0 gets the maximum of each brightness, instance 1 the minimum, except that its
        // lamp stays 7 above it.
        constexpr int dimmedLamp = 7;
        set(memory, {kSetupBrightness, 0, p}, element.GetMaxValue(p, 0));
        set(memory, {kSetupBrightness, 1, p},
            element.GetMinValue(p, 1) + (p == kLampBrightness ? dimmedLamp : 0));
    }
}

void dcaChannels(CMixerMemory& memory) {
    // One start for each instance, so the module may have six at most. Eight channels follow in a
    // row: instance 0 gets 25 to 32, instance 3 gets 65 to 72.
    constexpr int firstChannels[] = {25, 33, 41, 65, 73, 81};
    for (int i = 0; i < memory[kSetupDCAAssign].instances(); ++i)
        for (int p = kDCAAssign1; p <= kDCAAssign8; ++p)
            set(memory, {kSetupDCAAssign, i, p}, firstChannels[i] + p - kDCAAssign1);
}

void cascadeSources(CMixerMemory& memory) {
    for (const int i : {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 24, 25, 28})
        set(memory, {kSetupDIOCascadeIO, i, kDIOCascadeInSource}, 1);
}

void surroundBuses(CMixerMemory& memory) {
    // The parameter also serves as index into kSurroundChannels, so the three must be numbered 0
    // to 2 in this order. Instance 5 gets 0 for 3-1, which has four channels, and 5 for both 5.1
    // and 6.1.
    for (int i = 0; i < memory[kSetupSurrBusAssign].instances(); ++i)
        for (const int p : {kSurr31BusAssign, kSurr51BusAssign, kSurr61BusAssign})
            set(memory, {kSetupSurrBusAssign, i, p}, i < kSurroundChannels[p] ? i : 0);
}

void touchPanel(CMixerMemory& memory) {
    constexpr int limits[][2] = {{75, 955}, {108, 905}};
    for (int axis = 0; axis < 2; ++axis) {
        set(memory, {kBackupTouchPanelCalib, axis, kTouchPanelCalibMin}, limits[axis][0]);
        set(memory, {kBackupTouchPanelCalib, axis, kTouchPanelCalibMax}, limits[axis][1]);
        set(memory, {kBackupTouchPanelCalib, axis, kTouchPanelCalibTilt}, 0);
    }
}

void userDefinedKeys(CMixerMemory& memory) {
    // Pairs of function and first parameter, one for each key from the first on. Keys past the
    // twelfth are not written.
    constexpr int functions[][2] = {{17, 0}, {17, 1}, {17, 2}, {17, 3}, {17, 4}, {17, 5},
                                    {17, 6}, {17, 7}, {8, 0},  {8, 1},  {4, 0},  {2, 0}};
    for (const Module keys : {kSetupUserDefine, kBackupUserDefineAdmin, kBackupUserDefineGuest})
        for (int i = 0; const auto& [function, parameter] : functions) {
            set(memory, {keys, i, kUdefFunc}, function);
            set(memory, {keys, i, kUdefParam1}, parameter);
            set(memory, {keys, i, kUdefParam2}, 0);
            // Counts the keys alongside the list. It starts again at 0 for each of the three
            // modules, since it is declared in the inner loop.
            ++i;
        }
}

} // namespace

// Empty places are allowed and skipped when the list is run.
constexpr std::array<DefaultProcedure, 16> DefaultProcList1 = {
    nullptr,        inputPans,         channelStrips,      libraries,      navigation, pasteFilters,
    portNames,      preferenceChoices, preferenceSwitches, headAmpPorts,   brightness, dcaChannels,
    cascadeSources, surroundBuses,     touchPanel,         userDefinedKeys};

void runDefaultProcedures1(CMixerMemory& memory) {
    for (const DefaultProcedure run : DefaultProcList1)
        if (run) run(memory);
    // Cleared once more, whatever the procedures that ran after libraries() have done to the
    // flags.
    for (int i = 0; i < kLibraryCount; ++i) set(memory, {kBackupLibrary, i, kLibEditFlag}, 0);
}

void runDefaultProcedures2(CMixerMemory& memory) {
    CElement& library = memory[kBackupLibrary];
    std::array<bool, kLibraryCount> edited;
    // Noted before the procedures run, so that the values they write do not make a library look
    // edited, nor hide that it was.
    for (int i = 0; i < kLibraryCount; ++i) edited[i] = library.GetRawValue(i, kLibEditFlag) != 0;
    for (const DefaultProcedure run : DefaultProcList2)
        if (run) run(memory);
    for (int i = 0; i < kLibraryCount; ++i) set(memory, {kBackupLibrary, i, kLibEditFlag}, edited[i]);
}
