#include "console/link/sync/parameterlists.h"

#include "console/SourceFiles/memorydescription.h"

namespace SyncLists {

namespace {

std::vector<ParamAddress> addresses(std::span<const ParameterRun> runs) {
    std::vector<ParamAddress> all;
    for (const auto& [module, first, last] : runs)
        for (int parameter = first; parameter <= last; ++parameter)
            for (int instance = 0; instance < ElementDesc[module].instances; ++instance)
                all.push_back(paramAddress(module, parameter, instance));
    return all;
}
std::vector<ParamAddress> addresses(std::initializer_list<ParameterRun> runs) {
    return addresses(std::span(runs.begin(), runs.size()));
}

std::vector<ParameterRun> houseRuns() {
    std::vector<ParameterRun> all;
    for (std::uint16_t module = 0; module < kModuleCount; ++module)
        for (std::uint16_t p = 0; p < ElementDesc[module].parameters.size(); ++p)
            if (valueTypeOf(module, p).house) all.push_back({module, p, p});
    return all;
}

} // namespace

const std::vector<ParamAddress> consoleInformation = addresses({
    {kCodec, kCodecType, kCodecActive},
    {kConsoleInfo, kStartupSyncStatus, kLoadingStatus},
});
const std::vector<ParamAddress> identity = addresses({
    {kBackupModelName, kModelName1, kModelName2},
    {kUK_Password_Admin, kPassword1, kPassword2},
});
const std::vector<ParamAddress> cards = addresses({{kBackupDIOSlot, kSlotCardID, kSlotCardID}});
const std::vector<ParamAddress> partialPrologue = addresses({{kUK_UserLevel, kUserLevel, kUserLevel}});

const std::vector<ParamAddress> initialPrologue = addresses(InitialPrologue);
const std::vector<ParamAddress> prologue = addresses(Prologue);
const std::vector<ParamAddress> epilogue = addresses(Epilogue);
const std::vector<ParamAddress> ofTheHouse = addresses(houseRuns());

} // namespace SyncLists
