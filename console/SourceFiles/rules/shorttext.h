#pragma once

#include <cstdint>
#include <string_view>

// Texts are kept in words of four characters, the first one in the most significant byte.
constexpr std::int32_t textWord(std::string_view text) {
    std::uint32_t word = 0;
    for (std::size_t i = 0; i < 4; ++i)
        word = word << 8 | static_cast<std::uint8_t>(i < text.size() ? text[i] : ' ');
    return static_cast<std::int32_t>(word);
}

// No word of a text is higher. Where one would be, only the letters that the console lacks are limited.
inline constexpr std::int32_t kHighestText = textWord("~~~~");
constexpr std::int32_t limitedLetters(std::int32_t word) {
    std::int32_t limited = 0;
    for (int shift = 24; shift >= 0; shift -= 8) {
        const int letter = word >> shift & 0xFF;
        limited |= (letter > '~' ? '~' : letter) << shift;
    }
    return limited;
}

// Two letters and a number of up to two digits: "ch 9", "ch10".
constexpr std::int32_t numberedName(std::string_view letters, int number) {
    const char text[] = {letters[0], letters[1], number < 10 ? ' ' : static_cast<char>('0' + number / 10),
                         static_cast<char>('0' + number % 10)};
    return textWord({text, 4});
}

// The sides of numbered stereo channels: "ST1L", "ST1R", "ST2L".
constexpr std::int32_t sideName(std::string_view letters, int index) {
    const char text[] = {letters[0], letters[1], static_cast<char>('1' + index / 2), index & 1 ? 'R' : 'L'};
    return textWord({text, 4});
}
