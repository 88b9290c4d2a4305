#pragma once

#include "memapi/memproxy.h"
#include "memapi/parameternamed.h"
#include "memapi/vocabulary.h"

#include <map>
#include <memory>
#include <optional>
#include <QObject>
#include <span>

// A run of patch parameters, each of which holds the number of the source that feeds it: `parameters` of them
// on each of `channels` channels.
struct PatchRun {
    ParameterNamed first;
    int parameters = 1;
    int channels = 1;
    constexpr int size() const { return parameters * channels; }
};

// What can be patched in the console. Patches are kept at their destinations, of which there are two sorts:
// ports that outputs leave by, and points where signals enter channels. Each sort has its own numbers for
// sources, with 0 for none.
namespace patches {

// Ports; their sources have the texts of valuetable::Sources.
inline constexpr PatchRun omniOutputs{"kPatchOutOmniOutSrc/kOmniOut", 1, 16};
inline constexpr PatchRun slotOutputs{"kPatchOutSlotOutSrc/kSlotOut1", 16, 3};
inline constexpr PatchRun rackInputs{"kPatchOutRackSrc/kRackIn1", 2, 8};
inline constexpr PatchRun digitalOutputs{"kPatchOutD2trSrc/kD2trOut", 1, 2};

// Entries into channels; their sources have the texts of valuetable::InputPorts.
inline constexpr PatchRun inputs{"kPatchInInput/kPatchIn", 1, 56};
inline constexpr PatchRun inputInserts{"kPatchInInsertInput/kPatchIn", 1, 48};
inline constexpr PatchRun mixInserts{"kPatchInInsertMix/kPatchIn", 1, 16};
inline constexpr PatchRun matrixInserts{"kPatchInInsertMatrix/kPatchIn", 1, 8};
inline constexpr PatchRun stereoInserts{"kPatchInInsertStereo/kPatchIn", 1, 3};

// In the order of valuetable::OutputPorts and valuetable::RackDestinations, which both begin with "NONE".
inline constexpr PatchRun outputPorts[] = {omniOutputs, slotOutputs, rackInputs, digitalOutputs};
inline constexpr PatchRun channelEntries[] = {inputs, inputInserts, mixInserts, matrixInserts, stereoInserts};
// The ports that direct outputs and inserts can leave by.
inline constexpr PatchRun directPorts[] = {omniOutputs, slotOutputs};
inline constexpr PatchRun insertPorts[] = {slotOutputs, rackInputs};

// The channel, counted as in memapi/channels.h, whose output or insert a port's source is, and the one
// that an entry of the racks' destinations belongs to; -1 for the others.
constexpr int channelOfSource(int source) {
    return source >= BusOuts && source < MonitorOuts             ? source - BusOuts + kFirstMix
           : source >= InputInsertOuts && source < BusInsertOuts ? source - InputInsertOuts
           : source >= BusInsertOuts && source < CascadeIns      ? source - BusInsertOuts + kFirstMix
                                                                 : -1;
}
constexpr int channelOfEntry(int entry) {
    return entry < 1 || entry > 131 ? -1 : entry <= 56 ? entry - 1 : entry <= 104 ? entry - 57 : entry - 49;
}

// One destination of several runs in a row, counted from 0: its parameter, or nothing behind the last.
std::optional<IMemAPI::TSingleBaseAddress> destination(std::span<const PatchRun> runs, int number);

} // namespace patches

// Tells where a source is patched to. All windows share one index; it reads the console's patches once after
// a change, however many of them show patches.
class PatchIndex : public QObject, private TMemProxyBasic {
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
    void process(const Q_UINT8*, int, Q_UINT32) override;

    IMemAPI& api;
    // Numbers within the run by element and source.
    std::map<std::pair<short, int>, std::vector<int>> destinations;
};
