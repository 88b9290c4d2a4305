#include "console/SourceFiles/libraries/initialscene.h"
#include "console/SourceFiles/rules/channelkind.h"

std::int32_t initialSceneValue(const CElement& element, int index, int parameter) {
    constexpr int panModeOfStereoInputs = 3;
    if (isStereoInput(index)) {
        if (element.module() == kInputPair) return 1;
        if (element.module() == kGroupID_Input) return ownGroupOf(index);
        if (element.module() == kInputPan && parameter == kPanMode) return panModeOfStereoInputs;
    }
    return element.GetInstanceDefault(index, parameter);
}
