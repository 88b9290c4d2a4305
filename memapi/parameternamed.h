#pragma once

#include "memapi/imemapi.h"
#include "schema/names.h"

#include <algorithm>

// A parameter by the name that addresses use, "kModule/kParameter". The compiler looks it up, and stops at a
// name that the console doesn't have.
struct ParameterNamed {
    constexpr ParameterNamed(int element, int parameter)
        : element(short(element))
        , parameter(short(parameter)) {}
    consteval ParameterNamed(const char* name)
        : name(name) {
        const auto* const found =
            std::ranges::find(ParameterNames, name, [](auto& known) { return known.name; });
        if (found == std::end(ParameterNames)) throw "the console has no such parameter";
        element = found->module;
        parameter = found->parameter;
    }

    constexpr IMemAPI::TSingleBaseAddress on(int channel) const {
        return {element, short(channel), parameter};
    }

    // The one so many places behind it in the same module.
    constexpr ParameterNamed next(int places) const { return {element, parameter + places}; }

    short element = -1;
    short parameter = -1;
    const char* name = ""; // as it was given
};

int valueAt(IMemAPI& api, const IMemAPI::TSingleBaseAddress& at);
inline int valueAt(IMemAPI& api, ParameterNamed parameter, int channel = 0) {
    return valueAt(api, parameter.on(channel));
}

// As the user does it.
Result setValueAt(IMemAPI& api, const IMemAPI::TSingleBaseAddress& at, int value);
inline Result setValueAt(IMemAPI& api, ParameterNamed parameter, int channel, int value) {
    return setValueAt(api, parameter.on(channel), value);
}
