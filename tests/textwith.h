#pragma once

#include <gmock/gmock.h>

#include <QString>

// A question or message with these words. Compare whole lists of them, as in
//   EXPECT_THAT(user.said, testing::ElementsAre(textWith("Store?")));
// A failure then shows what has come instead, and one too few doesn't end the program.
MATCHER_P(textWith, words, "") { return arg.contains(words); }
