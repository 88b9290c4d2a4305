#include "console/SourceFiles/dictionary.h"
#include "console/SourceFiles/memorydescription.h"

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
    // The records pin two thirds of them. One too many among the others would move its neighbours on the
    // wire.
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
