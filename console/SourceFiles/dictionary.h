#pragma once

#include <cstdint>

struct ModuleParamRef {
    std::uint16_t module = 0;
    std::uint8_t parameter = 0;
};

// Finds a module by its name, and a parameter within it; without a parameter name it is parameter 0. Names
// are compared byte for byte. False, and out untouched, when there is no such name.
bool lookupModuleParam(ModuleParamRef& out, const char* module, const char* parameter = nullptr);

// The names of an address; empty texts for numbers out of range.
const char* moduleName(int module);
const char* parameterName(int module, int parameter);
