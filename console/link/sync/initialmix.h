#pragma once

#include "console/link/sync/sharedmix.h"

#include <functional>

inline constexpr int kInitialScene = 0;

// Whether live values are, one by one, those of a new console or of its initial scene: of the mix, or of a
// short record that holds a part of it.
bool isInitial(const RecordNumber& live, std::span<const std::byte> data);
// Or a single one of them. What no mix holds proves none.
bool isInitial(const ParamValue& value);
// Whether the console still has most of what was made of an initial mix here. What a hand has touched since
// proves nothing.
using IsTouched = std::function<bool(const ParamAddress&)>;
bool keepsWork(std::span<const std::byte> theirs, std::span<const std::byte> ours,
               const IsTouched& isTouched);
// Whether the console's scene keeps most of what was made of an initial mix in ours, or of the scene that it
// was begun with. Otherwise it is another one.
bool keepsMost(std::span<const std::byte> theirs, std::span<const std::byte> ours,
               std::span<const std::byte> begunWith = {});
// Works out the initial mixes, once. That takes longer than anybody may hold the API lock.
void prepareInitialMixes();
