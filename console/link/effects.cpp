#include "console/link/corvanimemapi.h"

#include "console/link/display/numberlaws.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "utilities/images.h"
#include "utilities/numberformat.h"

#include <algorithm>
#include <cmath>
#include <limits>

// Everything that windows ask about the effect units.

namespace {

// The types that a console offers for choice, in the order of their presets. Behind them, the library has
// reserved ones.
constexpr int kSelectableTypes = 54;

// Notes are numbered from the shortest to the longest; these of frequencies have pictures of their own.
constexpr int kFrequencyNotePictures = 100;

QString noteName(int note) {
    constexpr const char* names[] = {"----", "1/32T", "1/16T", "1/16", "1/8T", "1/16.", "1/8", "1/4T",
                                     "1/8.", "1/4",   "1/4.",  "1/2",  "1/2.", "1/1",   "2/1"};
    return QString::fromLatin1(names[std::clamp(note, 0, int(std::size(names)) - 1)]);
}

} // namespace

std::optional<EffectParamInfo> CorvanIMemAPI::effectValue(short element, short parameter,
                                                          short channel) const {
    if (element != kEffect) return {};
    const auto number = memory->effects.NumberOf(paramAddress(kEffect, parameter, channel));
    return number ? memory->effects.GetParamInfo(channel, *number) : std::nullopt;
}

QString CorvanIMemAPI::effectText(short parameter, short channel, QPixmap* image,
                                  std::optional<int> other) const {
    const ApiLocker lock(const_cast<CorvanIMemAPI*>(this)->mutex());
    const auto number = memory->effects.NumberOf(paramAddress(kEffect, parameter, channel));
    if (!number) return {};
    const auto shown = memory->effects.GetParamText(channel, *number, other);
    if (!shown) return NS_Utilities::infinitySign;
    if (shown->symbol != EffectText::Plain) {
        const int value = other.value_or(memory->effects.GetParamInfo(channel, *number)->value);
        const bool ofFrequency = shown->symbol == EffectText::FrequencyNote;
        const QString name =
            QString::asprintf("talvo_%03d.png", value + ofFrequency * kFrequencyNotePictures);
        if (image) *image = NS_Utilities::loadPixmap(name);
        // A control that can't show a picture can still show which note it is.
        return image && !image->isNull() ? name : noteName(value + 2 * ofFrequency);
    }
    const std::string_view characters = shown->view();
    QString text = QString::fromLatin1(characters.data(), int(characters.size())).simplified();
    if (parameter == kEffectBPM) text += QLatin1String(" BPM");
    return text.replace(QLatin1String("\x10\x11"), NS_Utilities::infinitySign);
}

int CorvanIMemAPI::MAPI_parameterFromDisplay(short element, short parameter, short channel, int kind,
                                             float shown) {
    const ApiLocker lock(mutex());
    const auto effect = effectValue(element, parameter, channel);
    if (!effect) return MAPI_valueFromDisplay(kind, shown, 0);
    const auto textOf = [&](int value) { return effectText(parameter, channel, nullptr, value); };
    const auto numberOf = [&](int value) { return NS_Utilities::readNumber(textOf(value)); };
    const double wanted = shown;

    // A parameter may have very many values, in order: search them from coarse to fine.
    constexpr int many = 500;
    int first = effect->min, last = effect->max, best = effect->value;
    for (int step = 0; step != 1;) {
        step = std::max((last - first) / many, 1);
        double least = std::numeric_limits<double>::infinity();
        for (int value = first; value <= last; value += step) {
            const auto number = numberOf(value);
            if (!number) continue;
            constexpr double far = 1e9; // an infinite one has no distance
            const double distance = *number == wanted ? 0 : std::abs(*number - std::clamp(wanted, -far, far));
            if (distance < least) {
                least = distance;
                best = value;
            }
        }
        first = std::max(first, best - step);
        last = std::min(last, best + step);
    }
    return best;
}

std::optional<QString> CorvanIMemAPI::MAPI_effectValueText(short element, short parameter, short channel,
                                                           int value) {
    const ApiLocker lock(mutex());
    if (!effectValue(element, parameter, channel)) return {};
    return effectText(parameter, channel, nullptr, value);
}

int CorvanIMemAPI::MAPI_effectTypeIndex(const char* name, unsigned* type, Result* err) {
    report(err, type ? S_OK : E_FAIL);
    if (!type) return -1;
    if (name) {
        *type = unsigned(findEffectTypeByName(name));
    } else {
        const int preset = presetOfEffectType(int(*type));
        *type = unsigned(preset && preset <= kSelectableTypes ? preset - 1 : kSelectableTypes);
    }
    return int(*type);
}

Result CorvanIMemAPI::MAPI_effectTypeName(QString* out, int type) {
    const EffectType* const known = effectType(type);
    if (out && known) *out = QString::fromLatin1(known->name);
    return S_OK;
}

Result CorvanIMemAPI::MAPI_rackEffectName(int rack, QString* out) {
    const ApiLocker lock(mutex());
    if (out) *out = QString::fromStdString(rackEffectName(*memory, std::clamp(rack, 0, kEffectUnits - 1)));
    return S_OK;
}

Result CorvanIMemAPI::MAPI_effectIOText(QString* out, int type) {
    if (!out) return E_FAIL;
    const ApiLocker lock(mutex());
    *out = QString::fromStdString(effectIOText(*memory, type));
    return S_OK;
}

Result CorvanIMemAPI::MAPI_effectParameterInfo(int* part, int* number, QString* name, short* element,
                                               short* parameter, int rack, bool* flagged) {
    if (!number) return E_FAIL;
    const ApiLocker lock(mutex());
    const int type = (*memory)[kEffect].GetRawValue(rack, kEffectType), asked = *number & 0xFF;
    const auto info = memory->effects.GetParamInfo(rack, asked);
    const auto [exists, where] = effectAddressOfNumber(type, asked);
    if (name) *name = info ? QString::fromLatin1(info->label).simplified() : QString();
    if (flagged) *flagged = exists;
    if (where) {
        const auto& [module, at] = *where;
        if (part) *part = effectNumberOfAddress(type, module, at) == asked;
        if (element) *element = short(module);
        if (parameter) *parameter = short(at);
    }
    if (asked < kFirstSpecialNumber) {
        const int index = effectParameterOfNumber(type, asked);
        *number = index < 0 ? kNoEffectNumber : index;
    }
    return where ? S_OK : E_FAIL;
}

Result CorvanIMemAPI::MAPI_freeze(int rack, Freeze action) {
    SysExMessage message;
    putCommandHeader(message, "ModFxTrg", action == Freeze::Record ? "FRZREC__" : "FRZPLAY_",
                     midiCommunicationChannel());
    message.append(std::uint8_t(rack));
    message.append(action != Freeze::Stop);
    message.append(kSysExEnd);
    return send(message);
}
