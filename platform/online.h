#pragma once

// How editor and console stand to each other: the bits of MAPI_online. At most one of InStep, Comparing,
// MixAgrees and Apart is set; without any of them the two may differ.
namespace Online {
enum Bit : unsigned {
    Wanted = 1,  // the user's switch
    Answers = 2, // the console is there
    InStep = 4,  // both hold the same, which has been proven since either was last changed
    Comparing = 8,
    MixAgrees = 16,    // but the libraries don't, or are still being compared
    Apart = 32,        // and offline until there is one mix again
    Shared = 64,       // the console has held this very session, without a break since
    Unsure = 128,      // another mix may sound there since a break
    OtherDevice = 256, // a console is there, but has another device number
    Fading = 512,      // its faders are on their way after a recall
};
inline constexpr unsigned Connected = Wanted | Answers;
} // namespace Online
