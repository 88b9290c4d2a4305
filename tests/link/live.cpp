#include <gtest/gtest.h>

#include "memapi/simplenotifier.h"
#include "tests/link/fixture.h"

namespace {
QByteArray bytes(const char* hex) { return QByteArray::fromHex(hex); }
} // namespace

TEST(Live, AUsersChangeIsSentOnce) {
    Link link;
    link.goOnline();
    EXPECT_EQ(link.set(kInputEQ, kEQ4G, 5, 120), S_OK);
    EXPECT_EQ(link.set(kInputEQ, kEQ4G, 5, 120), S_OK);
    EXPECT_EQ(link.set(kInputEQ, kEQ4G, 6, 90, 0), S_OK); // not to be transmitted
    link.quiet();
    EXPECT_EQ(link.console.messages(), QList{bytes("F07D103E1101 003C 0016 0005 0000000078 F7")});
}

TEST(Live, AChangeOfTheConsoleIsShownAndNotSentBack) {
    Link link;
    link.goOnline();
    QObject window;
    auto* const dial =
        CSimpleNotifier::Create(*link.api, &window, "FEkInputEQ/kEQ4G;10FEkMixEQ/kEQ4G", 5, nullptr);
    std::vector<int> shown;
    QObject::connect(dial, &CSimpleNotifier::valueChanged, [&](int value) { shown.push_back(value); });

    link.console.edit({kInputEQ, kEQ4G, 5}, 120);
    ASSERT_TRUE(eventually([&] { return !shown.empty(); }));
    EXPECT_EQ(shown, std::vector{120});
    link.quiet();
    EXPECT_TRUE(link.console.messages().isEmpty());

    dial->setValue(60);
    link.quiet();
    EXPECT_EQ(link.console.messages(), QList{bytes("F07D103E1101 003C 0016 0005 000000003C F7")});
}
