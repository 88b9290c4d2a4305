#pragma once

#include "addons/common/followedvalues.h"

#include <map>
#include <memory>
#include <QObject>
#include <span>

// A run of patch parameters, each of which holds the number of the source that feeds it: `parameters` of them
// on each of `channels` channels. The name is that of the first.
struct PatchRun {
    const char* first;
    int parameters = 1;
    int channels = 1;
    constexpr int size() const { return parameters * channels; }
};

namespace patches {

inline constexpr PatchRun omniOutputs{"kPatchOutOmniOutSrc/kOmniOut", 1, 16};
inline constexpr PatchRun slotOutputs{"kPatchOutSlotOutSrc/kSlotOut1", 16, 3};
inline constexpr PatchRun rackInputs{"kPatchOutRackSrc/kRackIn1", 2, 8};
inline constexpr PatchRun digitalOutputs{"kPatchOutD2trSrc/kD2trOut", 1, 2};
inline constexpr PatchRun inputs{"kPatchInInput/kPatchIn", 1, 56};
inline constexpr PatchRun inputInserts{"kPatchInInsertInput/kPatchIn", 1, 48};
inline constexpr PatchRun mixInserts{"kPatchInInsertMix/kPatchIn", 1, 16};
inline constexpr PatchRun matrixInserts{"kPatchInInsertMatrix/kPatchIn", 1, 8};
inline constexpr PatchRun stereoInserts{"kPatchInInsertStereo/kPatchIn", 1, 3};

// One destination of several runs in a row, counted from 0: its parameter, or nothing behind the last.
std::optional<IMemAPI::TSingleBaseAddress> destination(IMemAPI& api, std::span<const PatchRun> runs,
                                                       int number);

} // namespace patches

// Tells where a source is patched to. All windows of a plug-in share one index; it reads the console's
// patches once after a change, however many popups show them.
class PatchIndex : public QObject {
    Q_OBJECT

public:
    // The index lives while somebody holds it.
    static std::shared_ptr<PatchIndex> of(IMemAPI& api);

    // The destinations in the runs that the source feeds, numbered as above, in ascending order.
    std::vector<int> fedBy(int source, std::span<const PatchRun> runs) const;
    // Reads the patches again, for one who has just changed them.
    void refresh();

Q_SIGNALS:
    void changed();

private:
    explicit PatchIndex(IMemAPI& api);

    IMemAPI& api;
    FollowedValues values;
    // Numbers within the run by element and source.
    std::map<std::pair<short, int>, std::vector<int>> destinations;
};
