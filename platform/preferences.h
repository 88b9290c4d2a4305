#pragma once

// The editor's numbered preferences, as IPrefsQuery and the settings know them.
namespace preference {

enum Id : int {
    DeviceNumber = 0, // the console's, in its messages
    SendSelection = 1,
    TakeSelection = 2,
    ConfirmEveryPatch = 5,
    ConfirmStore = 6,
    ConfirmRecall = 7,
    InputPort = 8, // identities as texts
    OutputPort = 9,
    ConsoleOpensWindows = 10,
    ConfirmPatchLoss = 13, // a patch change that replaces or removes another
    FastSync = 15,         // the last choices of a synchronisation
    SyncLibraries = 16,
    SyncToConsole = 17,
    Meters = 22,
    DialsTurn = 100,    // they follow circles, not straight movements
    ConsoleMaker = 101, // the byte in its messages, as it was heard last; 0 for none
    Password1 = 512,    // the administrator's password, packed in two numbers
    Password2 = 513,
    With48Inputs = 514,
};

} // namespace preference
