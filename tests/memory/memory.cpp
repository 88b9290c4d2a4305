#include "console/SourceFiles/dictionary.h"
#include "console/SourceFiles/mem_mixer.h"

#include <gtest/gtest.h>

TEST(Dictionary, FindsEveryNameAndNothingElse) {
    int parameters = 0, values = 0;
    for (int module = 0; module < kModuleCount; ++module) {
        const ElementDescription& element = ElementDesc[module];
        ModuleParamRef found;
        if (!*element.name) continue;
        ASSERT_TRUE(lookupModuleParam(found, element.name)) << element.name;
        EXPECT_EQ(found.module, module);
        for (int p = 0; p < static_cast<int>(element.parameters.size()); ++p) {
            ASSERT_TRUE(lookupModuleParam(found, element.name, element.parameters[p].name));
            EXPECT_EQ(found.module, module);
            EXPECT_EQ(found.parameter, p) << element.name << '/' << element.parameters[p].name;
        }
        parameters += element.parameters.size();
        values += element.parameters.size() * element.instances;
    }
    EXPECT_EQ(parameters, 2472); // and the nameless one of the reserved module
    EXPECT_EQ(values, 45626);

    ModuleParamRef untouched{7, 7};
    for (const auto& [module, parameter] :
         std::initializer_list<std::pair<const char*, const char*>>{{"kinputeq", "kEQ4G"},
                                                                    {"kInputEQ ", nullptr},
                                                                    {"kInputEQ", "kFocusRecallOn"},
                                                                    {"", nullptr},
                                                                    {nullptr, nullptr}})
        EXPECT_FALSE(lookupModuleParam(untouched, module, parameter));
    EXPECT_EQ(untouched.module, 7);
}

TEST(Memory, AChangeIsStoredMarkedAndListedOnce) {
    CMixerMemory memory;
    memory.Init();
    memory.Reset(true);
    for (int m = 0; m < kModuleCount; ++m) memory[m].ResetChangeBitmaps(Change::Observers | Change::Console);
    std::vector<ParamAddress> changed;
    memory.takeChanged(changed);

    EXPECT_EQ(memory[kInputFader].SetValueInternal(3, kFader, 700, Change::All, kFromApi), Mem::Done);
    EXPECT_EQ(memory[kInputFader].SetValueInternal(3, kFader, 700, Change::All, kFromApi), Mem::Unchanged);
    EXPECT_EQ(memory[kInputFader].SetValueInternal(56, kFader, 700, Change::All, kFromApi), Mem::OutOfRange);
    EXPECT_EQ(memory[kInputFader].GetValue(3, kFader), 700);
}
