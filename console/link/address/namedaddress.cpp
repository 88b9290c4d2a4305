#include "console/link/address/namedaddress.h"

#include "console/link/selections.h"
#include "console/SourceFiles/dictionary.h"

#include <algorithm>
#include <charconv>

namespace {

// Parameters of stepping variants are kept as negative numbers: ~p, or ~(p + 1000) for one that also takes
// every channel that the variants before it left over.
constexpr int kCatchAll = 1000;
constexpr int kParametersPerStep = 3;

// What to add to the window's channel, counted from the variant's first; nothing for a fixed channel.
std::optional<int> channelOffset(int code) {
    constexpr struct {
        int code, offset;
    } offsets[] = {{-2, 0}, {-3, 1}, {-8, 2}, {-4, 48}, {-5, 49}, {-6, 56}, {-7, 57}};
    const auto* const found = std::ranges::find(offsets, code, [](const auto& row) { return row.code; });
    return found == std::end(offsets) ? std::nullopt : std::optional(found->offset);
}

class Scanner {
public:
    explicit Scanner(const QString& text)
        : text(text.toStdString()) {}

    bool atEnd() const { return at >= text.size(); }

    // Two digits; nothing when they aren't.
    std::optional<int> number() {
        if (at + 2 > text.size()) return std::nullopt;
        const char* const first = text.data() + at;
        unsigned value = 0;
        if (std::from_chars(first, first + 2, value, 16).ptr != first + 2) return std::nullopt;
        at += 2;
        return int(value);
    }

    // Up to the end of the part, which is taken as well.
    std::string name() {
        const std::size_t end = std::min(text.find(';', at), text.size());
        std::string taken = text.substr(at, end - at);
        at = end + 1;
        return taken;
    }

private:
    const std::string text;
    std::size_t at = 0;
};

short markedParameter(const std::string& name, short parameter) {
    if (name.find("/@") != std::string::npos) return short(~parameter);
    if (name.find("/#") != std::string::npos) return short(~(parameter + kCatchAll));
    return parameter;
}

} // namespace

FoundParameter findParameter(const std::string& name) {
    const std::size_t slash = name.find('/');
    const std::string module = name.substr(0, slash);
    std::string parameter = slash == std::string::npos ? std::string() : name.substr(slash + 1);
    if (!parameter.empty() && (parameter[0] == '@' || parameter[0] == '#')) parameter.erase(0, 1);

    ModuleParamRef found;
    if (module.empty() ||
        !lookupModuleParam(found, module.c_str(), parameter.empty() ? nullptr : parameter.c_str()))
        return {};
    return {short(found.module), short(found.parameter)};
}

TAddressResolution resolveNamedAddress(const QString& text, const ChannelCounter& channelCount) {
    TAddressResolution variants;
    Scanner scanner(text);
    int firstChannel = 0;
    while (!scanner.atEnd()) {
        const std::optional<int> covered = variants.empty() ? 0 : scanner.number();
        std::optional<int> code = scanner.number();
        if (!covered || !code) return {};
        const std::string name = scanner.name();
        const FoundParameter found = findParameter(name);
        const bool first = variants.empty();
        const int count = first ? channelCount(found.element, found.parameter) : *covered;
        // Selections are followed channel by channel, whatever the negative code says.
        if (first && *code == 0xF6 && isChannelSelection(found.element, found.parameter)) code = 0xFE;
        variants.push_back({found.element, short(*code < 0xF0 ? *code : *code - 0x100),
                            markedParameter(name, found.parameter), short(firstChannel), short(count)});
        firstChannel += count;
    }
    return variants;
}

std::optional<IMemAPI::TSingleAddress> addressOnChannel(const TAddressResolution& resolution, int channel) {
    const auto covers = [&](const TAddressVariant& variant) {
        return variant.parameter < -kCatchAll ||
               (channel >= variant.firstChannel && channel < variant.firstChannel + variant.channelCount);
    };
    if (resolution.empty()) return std::nullopt;
    const TAddressVariant* taken = &resolution.front();
    if (channelOffset(taken->channelCode) || taken->parameter < 0) {
        const auto found = std::ranges::find_if(resolution, covers);
        if (found == resolution.end()) return std::nullopt;
        taken = &*found;
    }

    const int step = channel - taken->firstChannel;
    IMemAPI::TSingleAddress address;
    address.element = taken->element;
    address.firstChannel = taken->firstChannel;
    address.channelCount = taken->channelCount;
    const std::optional<int> offset = channelOffset(taken->channelCode);
    address.channel = short(offset ? step + *offset : taken->channelCode);
    int parameter = taken->parameter;
    if (parameter < 0) {
        parameter = ~parameter;
        if (parameter >= kCatchAll) parameter -= kCatchAll;
        parameter += kParametersPerStep * step;
    }
    address.parameter = short(parameter);
    return address;
}
