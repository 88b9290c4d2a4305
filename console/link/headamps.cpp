#include "console/SourceFiles/rules/headamps.h"

#include "console/link/corvanimemapi.h"

// Controls show the head amp that feeds an input channel, wherever the patch leads. They name the parameter
// as it is called on an external unit: kVESKAGain1 or kVESKAPhantom1.
IMemAPI::TSingleBaseAddress CorvanIMemAPI::headAmpAddress(short element, short parameter, short inputChannel,
                                                          bool* noHeadAmp) {
    const int patch = MAPI_getValue(kPatchInInput, kPatchIn, inputChannel, 0, nullptr);
    const auto headAmp = inpatchToHeadAmp(*memory, patch);
    if (noHeadAmp) *noHeadAmp = !headAmp;
    if (!headAmp) return {};
    if (headAmp->unit != HeadAmp::Console)
        return {element, short(headAmp->unit), short(parameter + headAmp->channel)};
    if (parameter == kVESKAGain1) return {kInputHA, short(headAmp->channel), kHAGain};
    if (parameter == kVESKAPhantom1) return {kInputHA, short(headAmp->channel), kHAPhantom};
    return {};
}

int CorvanIMemAPI::MAPI_getVESKAFromInpatch(short element, short parameter, short inputChannel,
                                            bool* noHeadAmp, TSingleBaseAddress* address, Result* err) {
    const ApiLocker lock(mutex());
    const TSingleBaseAddress found = headAmpAddress(element, parameter, inputChannel, noHeadAmp);
    if (address) *address = found;
    report(err, S_OK);
    return MAPI_getValue(found.element, found.parameter, found.channel, 0, nullptr);
}

Result CorvanIMemAPI::MAPI_setVESKAFromInpatch(short element, short parameter, short inputChannel,
                                               int value) {
    const ApiLocker lock(mutex());
    const TSingleBaseAddress found = headAmpAddress(element, parameter, inputChannel, nullptr);
    if (found.element < 0) return S_OK;
    return MAPI_setValue(found.element, found.parameter, found.channel, value, Change::All, 1);
}
