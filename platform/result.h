#pragma once

#include <cstdint>
#include <type_traits>

// What an operation across an interface returns: 0 or above is success, negative is a failure. 32 bits on
// every machine, because the codes are compared by sign and shown to users.
using Result = std::int32_t;
using HRESULT = Result;

inline constexpr Result S_OK = 0;
inline constexpr Result S_FALSE = 1;
inline constexpr Result E_NOTIMPL = static_cast<Result>(0x80004001u);
inline constexpr Result E_NOINTERFACE = static_cast<Result>(0x80004002u);
inline constexpr Result E_ABORT = static_cast<Result>(0x80004004u);
inline constexpr Result E_FAIL = static_cast<Result>(0x80004005u);
inline constexpr Result E_UNEXPECTED = static_cast<Result>(0x8000FFFFu);
inline constexpr Result E_OUTOFMEMORY = static_cast<Result>(0x8007000Eu);
inline constexpr Result E_INVALIDARG = static_cast<Result>(0x80070057u);
inline constexpr Result CLASS_E_NOAGGREGATION = static_cast<Result>(0x80040110u);
inline constexpr Result CLASS_E_CLASSNOTAVAILABLE = static_cast<Result>(0x80040111u);

// Two answers that are neither success nor one of the codes above.
inline constexpr Result kTimedOut = 1460;
inline constexpr Result kCancelledByUser = 1223;

// Why console and editor can't be synchronised now.
inline constexpr Result kConsoleStartsUp = -666;
inline constexpr Result kConsoleLoads = -665;
inline constexpr Result kPasswordsDiffer = -664; // of the administrators

inline constexpr bool succeeded(Result r) { return r >= 0; }
inline constexpr bool failed(Result r) { return r < 0; }

// Stores a result through an optional output argument.
inline void report(Result* out, Result r) {
    if (out) *out = r;
}

// Hands a value out through an argument. The code is for a caller that gave none.
template <class T> Result give(T* out, const std::type_identity_t<T>& value, Result otherwise = E_FAIL) {
    if (!out) return otherwise;
    *out = value;
    return S_OK;
}
