#include "tests/link/testservices.h"
#include "tests/selectedchannel/desk.h"

#include <gtest/gtest.h>

#include <QAbstractButton>

TEST(LibraryButtons, openThePageForTheChannel) {
    TestServices services;
    Desk desk;
    desk.addOn().attachHost(&desk.memory(), &services);
    const auto window = desk.open(Desk::MainView);
    services.editor = new QWidget;
    services.workspace.addSubWindow(services.editor);
    auto* page = new QWidget(services.editor);
    page->setObjectName("page_Dynamics");
    auto* list = new QWidget(page);
    list->setObjectName("Library list window");

    constexpr int Input = 4, StereoInput = 49, Mix = 57;
    const std::tuple<int, const char*, int, QVariant> cases[] = {
        {Input, "csLibraryButton", 6, {}},  {Input, "eqLibraryButton", 2, {}},
        {Input, "gateLibraryButton", 1, 0}, {StereoInput, "compLibraryButton", 1, 1},
        {Mix, "csLibraryButton", 7, {}},    {Mix, "eqLibraryButton", 3, {}},
    };
    for (const auto& [channel, name, entry, processor] : cases) {
        desk.select(channel);
        // The window follows the selection with a delay; an earlier click would open the page for
        // the previous row's channel.
        ASSERT_TRUE(eventually([&, c = channel] { return channelOf(window) == c; }));
        // Clears what the row before left, since rows without a processor expect the property to
        // be still invalid.
        list->setProperty("dynamicsId", {});
        auto& button = in<QAbstractButton>(window, name);
        button.click();
        ASSERT_FALSE(services.opened.empty());
        EXPECT_EQ(services.opened.back().second, entry) << name;
        EXPECT_EQ(list->property("dynamicsId"), processor) << name;
        EXPECT_FALSE(button.isDown());
    }
}
