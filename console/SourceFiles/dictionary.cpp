/*
 * Translates between the names of modules and parameters and their numbers, using the table
 * ElementDesc. Names of modules are found by binary search in an order sorted by name, those of
 * parameters by going through the module's list.
 */
#include "console/SourceFiles/dictionary.h"

#include "console/SourceFiles/memorydescription.h"

#include <algorithm>
#include <string_view>

namespace {

using ModuleOrder = std::array<std::uint16_t, kModuleCount>;

const ModuleOrder& modulesByName() {
    // Sorted once, at the first call. It holds module numbers, so ElementDesc itself keeps its
    // order, in which the index is the number.
    static const ModuleOrder order = [] {
        ModuleOrder modules;
        for (int i = 0; i < kModuleCount; ++i) modules[i] = i;
        std::ranges::sort(modules, {}, [](int module) { return std::string_view(ElementDesc[module].name); });
        return modules;
    }();
    return order;
}

} // namespace

bool lookupModuleParam(ModuleParamRef& out, const char* module, const char* parameter) {
    const std::string_view name = module ? module : "";
    // Compares exactly as the sort in modulesByName does; with another order the binary search
    // would miss names.
    const auto found = std::ranges::lower_bound(
        modulesByName(), name, {}, [](int number) { return std::string_view(ElementDesc[number].name); });
    // lower_bound gives the first name that is not smaller, which may be a different one or the
    // end, so the end is checked before the name is compared.
    if (name.empty() || found == modulesByName().end() || ElementDesc[*found].name != name) return false;
    if (!parameter) {
        out = {*found, 0};
        return true;
    }
    const auto parameters = ElementDesc[*found].parameters;
    const auto match = std::ranges::find(parameters, std::string_view(parameter),
                                         [](const auto& p) { return std::string_view(p.name); });
    if (match == parameters.end()) return false;
    // The position in the module's list is the parameter's number.
    out = {*found, static_cast<std::uint8_t>(match - parameters.begin())};
    return true;
}

const char* moduleName(int module) {
    return module >= 0 && module < kModuleCount ? ElementDesc[module].name : "";
}

const char* parameterName(int module, int parameter) {
    if (module < 0 || module >= kModuleCount || parameter < 0) return "";
    const auto parameters = ElementDesc[module].parameters;
    return parameter < static_cast<int>(parameters.size()) ? parameters[parameter].name : "";
}
