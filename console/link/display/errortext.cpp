#include "console/link/display/errortext.h"

#include <algorithm>

namespace {

struct ErrorText {
    Result code;
    const char* text;
};

// Spelt so on purpose.
constexpr ErrorText texts[] = {
    {-1, "Parameter out of range error."},
    {-2, "Checksum error."},
    {-3, "Not available error."},
    {-4, "Same parameter error."},
    {-5, "Read only error."},
    {-6, "Data size error."},
    {-7, "Different Kinds of Data!"},
    {-8, "Cancel error."},
    {-9, "Version error."},
    {-10, "Edit flag error."},
    {-11, "Protected error."},
    {-12, "Effect not available error."},
    {-13, "Effect not installed error."},
    {-14, "Effect disappeared error."},
    {-15, "Not enough memory error."},
    {-16, "Not enough buffer error."},
    {-17, "Farmat error."},
    {-18, "Parameter locked error."},
    {-19, "Processed by exception error."},
    {-20, "Replaced same time error."},
    {-21, "Event number overflow error."},
    {-22, "Redirect to another CPU error."},
    {static_cast<Result>(0x80004003u), "NULL pointer error."},
    {9, "Invalid data length error."},
    {1413, "Invalid index error."},
    {23, "Checksum error."},
    {E_FAIL, "Failure error."},
    {kTimedOut, "Timeout error."},
    {kConsoleStartsUp, "Initializaton (power up) sequence."},
    {kConsoleLoads, "Data load operation from external source."},
    {kPasswordsDiffer, "Admin password error."},
};

} // namespace

QString errorText(Result code) {
    const auto found = std::ranges::find(texts, code, &ErrorText::code);
    const char* text = found == std::end(texts) ? "unknown error" : found->text;
    return QStringLiteral("%1 (%2)").arg(QLatin1String(text)).arg(code);
}
