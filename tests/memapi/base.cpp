#include "tests/memapi/fakememapi.h"
#include "tests/preferences.h"

#include <gmock/gmock.h>

TEST(Base, ObserverKeysDoNotOverlap) {
    EXPECT_EQ(observerKey(1, 0, 0), 0x00400000u);
    EXPECT_EQ(observerKey(529, 2047, 2047), 0x847FFFFFu);
}

TEST(Base, TheMidiChannelIsThePreferencesLowByte) {
    FakeMemApi api;
    FakePreferences prefs;
    for (const auto& [preference, channel] :
         {std::pair<QVariant, int>(3, 3), {7, 7}, {9, 0}, {263, 7}, {-1, 0}, {"x", 0}}) {
        prefs.values[preference::DeviceNumber] = preference;
        EXPECT_EQ(api.MAPI_associate(nullptr, &prefs, 0, nullptr), S_OK);
        EXPECT_EQ(api.midiCommunicationChannel(), channel) << preference.toString().toStdString();
    }
    FakePort port;
    EXPECT_EQ(api.MAPI_associate(&port, nullptr, 1, nullptr), E_INVALIDARG);
    EXPECT_EQ(api.MAPI_prefs(), &prefs);
    EXPECT_EQ(api.MAPI_ioProxy(0), nullptr);
}

TEST(Base, SuspensionsAreCountedBelowZeroToo) {
    FakeMemApi api;
    for (const bool suspend : {false, false, false, true, true, true}) {
        api.MAPI_suspendNotifications(suspend);
        EXPECT_EQ(api.MAPI_suspended(), E_FAIL);
    }
    api.MAPI_suspendNotifications(true);
    EXPECT_EQ(api.MAPI_blocked(), S_OK);
}

TEST(Base, EditorsAreRememberedByTheirFourNumbers) {
    FakeMemApi api;
    const QUuid window = QUuid::createUuid();
    QUuid classId = window;
    int entry = 5;
    EXPECT_EQ(api.MAPI_getAssociatedEditor(1, 2, 3, 4, classId, entry), S_OK);
    EXPECT_TRUE(classId.isNull());
    EXPECT_EQ(entry, 0);
    api.MAPI_associateEditor(1, 2, 3, 4, QUuid(), 8);
    api.MAPI_associateEditor(1, 2, 3, 4, window, 9);
    api.MAPI_getAssociatedEditor(1, 2, 3, 4, classId, entry);
    EXPECT_EQ(classId, window);
    EXPECT_EQ(entry, 9);
}

TEST(Base, AnUnknownErrorIsShownAsNumber) {
    FakeMemApi api;
    QString text;
    EXPECT_EQ(api.MAPI_translateErrorCode(E_FAIL, &text), S_OK);
    EXPECT_EQ(text, "error code:0x80004005");
    EXPECT_EQ(api.MAPI_translateErrorCode(E_FAIL, nullptr), E_FAIL);
}
