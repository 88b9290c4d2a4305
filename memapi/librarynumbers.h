#pragma once

// The libraries by number, and collections that rules ask for.
enum LibraryNumber {
    kSceneLibrary,
    kInputPatchLibrary,
    kOutputPatchLibrary,
    kInputChannelLibrary,
    kOutputChannelLibrary,
    kInputEQLibrary,
    kOutputEQLibrary,
    kDynamicsLibrary,
    kGEQLibrary,
    kEffectLibrary,
    kHeadAmpLibrary
};
enum CollectionNumber { kGEQCollection = 16, kEffectCollection = 19 };
