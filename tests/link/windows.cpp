#include "memapi/simplenotifier.h"
#include "tests/link/fixture.h"
#include "tests/link/testservices.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QLineEdit>

namespace {

constexpr QUuid kPlugin = uuid(1, 2, 3, 4, 5);

// As if somebody had the cursor in it.
QLineEdit* fieldWithKeys(QWorkspace& workspace) {
    auto* const field = new QLineEdit("One");
    workspace.addSubWindow(field)->show();
    workspace.activateWindow();
    field->setFocus();
    EXPECT_TRUE(eventually([&] { return field->hasFocus(); }));
    return field;
}

struct WindowLink : Link {
    WindowLink() {
        services.workspace.show();
        api->MAPI_associate(&port, &preferences, 0, &services);
        api->MAPI_setWorkspace(&services.workspace);
    }
    TestServices services;
};

} // namespace

TEST(Windows, OpenAndCloseByAKeyOfTheConsole) {
    WindowLink link;
    link.goOnline();
    EXPECT_EQ(link.api->MAPI_registerWindowControl("SEVENCH", kPlugin, 4, 1), E_FAIL);
    EXPECT_EQ(link.api->MAPI_registerWindowControl("SELCHANN", kPlugin, 4, 1), S_OK);
    const auto press = [&](const char* key, int number) {
        link.console.say(wire::command(0, "WindCtrl", key).word(number).end());
        link.quiet();
    };
    press("SELCHANN", 2);
    press("UNKNOWN_", 1);
    EXPECT_TRUE(link.services.opened.empty());
    press("SELCHANN", 1);
    EXPECT_EQ(link.services.opened, (std::vector{std::pair(kPlugin, 5)}));
    EXPECT_TRUE(link.services.editor);
    press("SELCHANN", 1);
    EXPECT_FALSE(link.services.editor);
    link.preferences.values[10] = 0;
    press("SELCHANN", 1);
    EXPECT_FALSE(link.services.editor);
}

// The user here may be typing, or stepping a control with the keys.
TEST(Windows, OfAKeyOfTheConsoleTakeNoKeysFromHere) {
    WindowLink link;
    link.goOnline();
    link.api->MAPI_registerWindowControl("SELCHANN", kPlugin, 4, 1);
    const auto press = [&] {
        link.console.say(wire::command(0, "WindCtrl", "SELCHANN").word(1).end());
        link.quiet();
        settle();
    };
    auto* const name = fieldWithKeys(link.services.workspace);
    name->setModified(true);
    press();
    EXPECT_TRUE(link.services.opened.empty());
    EXPECT_TRUE(name->hasFocus());
    name->setModified(false);
    press();
    EXPECT_TRUE(link.services.editor);
    EXPECT_FALSE(QApplication::focusWidget());
    press();
    EXPECT_FALSE(link.services.editor);
    EXPECT_EQ(link.services.workspace.activeWindow(), name);
    EXPECT_TRUE(eventually([] { return !QApplication::focusWidget(); }));
}

// The console says which model it is: the windows are built anew for it, and it is remembered. Whoever is
// typing finishes that first.
TEST(Windows, FollowTheConsolesModel) {
    WindowLink link;
    for (const bool model48 : {false, true}) { // chosen here, while there is no console
        link.api->MAPI_setConsoleModel(model48);
        EXPECT_TRUE(eventually([&] { return link.preferences.values[514] == int(model48); }));
        EXPECT_EQ(link.api->document().notice(), "");
    }
    link.goOnline();
    link.services.closed = link.services.restored = 0;
    auto* const name = fieldWithKeys(link.services.workspace);
    name->setModified(true);
    link.console.edit({kBackupModelName, kModelName2, 0}, 0x2D333220);
    ASSERT_TRUE(eventually([&] { return !link.api->MAPI_isModel48(nullptr); }));
    EXPECT_TRUE(eventually([&] { return link.api->document().notice().endsWith("no CH 33 to 48"); }));
    settle();
    EXPECT_EQ(link.services.closed, 0);
    name->setModified(false);
    EXPECT_TRUE(eventually([&] { return link.services.restored > 0; }));
    EXPECT_EQ(link.services.closed, 1);
    EXPECT_FALSE(link.api->MAPI_isModel48(nullptr));
    EXPECT_EQ(link.preferences.values[514], 0);
}

TEST(Windows, ANewDocumentStartsFromScratch) {
    WindowLink link;
    link.set(kInputEQ, kEQ4G, 5, 120);
    QObject elsewhere;
    const auto* const follower =
        CSimpleNotifier::Create(*link.api, &elsewhere, "FEkInputEQ/kEQ4G", 5, nullptr);
    int shown = follower->getValue();
    QObject::connect(follower, &CSimpleNotifier::valueChanged, [&](int value) { shown = value; });
    link.preferences.values[0] = 5; // another device number
    link.api->document().DSL_clearDocument(SessionFiles::ConsoleFile);
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 0);
    EXPECT_FALSE(link.api->document().DSL_documentDirty());
    EXPECT_EQ(link.api->MAPI_performUndoRedo(true), E_FAIL);
    EXPECT_EQ(link.services.closed, 1);
    EXPECT_EQ(link.services.restored, 1);
    EXPECT_EQ(link.api->midiCommunicationChannel(), 5);
    EXPECT_EQ(shown, 120);
    EXPECT_TRUE(eventually([&] { return shown == 0; }));
}

// The host saves on a thread of its own.
TEST(Windows, ASavedDocumentStaysClean) {
    WindowLink link;
    link.set(kInputEQ, kEQ4G, 5, 120);
    link.preferences.values[514] = !link.api->MAPI_isModel48(nullptr); // applied once the document is clean
    const bool model48 = link.api->MAPI_isModel48(nullptr);
    std::thread([&] { link.api->document().DSL_setDocumentDirty(false); }).join();
    EXPECT_TRUE(eventually([&] { return link.api->MAPI_isModel48(nullptr) != model48; }));
    EXPECT_FALSE(link.api->document().DSL_documentDirty());
}
