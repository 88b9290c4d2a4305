#pragma once

// What CUserLevelLock calls the rights that libraries ask for: those of the list of scenes and those of the
// other libraries.
inline constexpr int kCurrentScene = 6;
inline constexpr int kSceneLoad = 7, kSceneRecall = 8, kSceneStore = 9;
inline constexpr int kLibraryLoad = 10, kLibraryRecall = 11, kLibraryStore = 12;
