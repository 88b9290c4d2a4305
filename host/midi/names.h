#pragma once

// By this name other programs see the editor among the MIDI ports.
inline constexpr char kOwnClient[] = "TALVO V2";
