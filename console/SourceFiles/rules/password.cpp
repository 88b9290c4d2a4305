#include "console/SourceFiles/rules/password.h"

#include <bit>
#include <utility>

namespace {
constexpr int kRotations[kPasswordLength] = {3, 6, 1, 5, 2, 7, 4, 1};
constexpr int kOrder[kPasswordLength] = {5, 0, 3, 6,
                                         1, 7, 4, 2}; // character held by each byte, first word first
constexpr int kFirstRotation = 11, kSecondRotation = 19;
constexpr std::uint32_t kExchangedBits = 0x5A3C96E1;

constexpr std::uint8_t permutePasswordByte(std::uint8_t byte, int count) { return std::rotl(byte, count); }

void exchangeBits(PackedPassword& packed) {
    const std::uint32_t different = (packed.first ^ packed.second) & kExchangedBits;
    packed.first ^= different;
    packed.second ^= different;
}

bool isPasswordModule(int module) {
    return module == kUK_Password_Admin || module == kUK_Password_Current || module == kUK_Password_Create;
}
} // namespace

PackedPassword packPassword(std::string_view characters) {
    std::uint32_t words[2] = {};
    for (int i = 0; i < kPasswordLength; ++i) {
        const std::size_t from = kOrder[i];
        const std::uint8_t byte = from < characters.size() ? characters[from] : 0;
        words[i / 4] = words[i / 4] << 8 | permutePasswordByte(byte, kRotations[from]);
    }
    PackedPassword packed{std::rotl(words[0], kFirstRotation), std::rotl(words[1], kSecondRotation)};
    exchangeBits(packed);
    return packed;
}

std::string unpackPassword(PackedPassword packed) {
    exchangeBits(packed);
    const std::uint32_t words[2] = {std::rotr(packed.first, kFirstRotation),
                                    std::rotr(packed.second, kSecondRotation)};
    std::string characters(kPasswordLength, '\0');
    for (int i = 0; i < kPasswordLength; ++i)
        characters[kOrder[i]] = permutePasswordByte(words[i / 4] >> 8 * (3 - i % 4), -kRotations[kOrder[i]]);
    characters.erase(characters.find_last_not_of('\0') + 1);
    return characters;
}

int setPackedPassword(CMixerMemory& memory, int module, std::string_view characters, ChangeKinds kinds) {
    if (!isPasswordModule(module)) return Mem::NotAvailable;
    const PackedPassword packed = packPassword(characters);
    memory[module].SetValueInternal(0, kPassword1, packed.first, kinds, kFromApi);
    memory[module].SetValueInternal(0, kPassword2, packed.second, kinds, kFromApi);
    return Mem::Done;
}

int getPackedPassword(CMixerMemory& memory, int module, std::string& characters) {
    characters.assign(kPasswordLength, ' ');
    if (!isPasswordModule(module)) return Mem::NotAvailable;
    characters = unpackPassword({static_cast<std::uint32_t>(memory[module].GetRawValue(0, kPassword1)),
                                 static_cast<std::uint32_t>(memory[module].GetRawValue(0, kPassword2))});
    return Mem::Done;
}
