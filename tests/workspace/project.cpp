#include "addons/common/followedvalues.h"
#include "addons/common/windowids.h"
#include "memapi/imemapixtnd.h"
#include "memapi/vocabulary.h"
#include "platform/online.h"
#include "platform/preferences.h"
#include "tests/editorhost/fakestream.h"
#include "tests/workspace/wholeeditor.h"

#include <gtest/gtest.h>

// What a host keeps of the editor in its own project.

namespace {

constexpr QSize screen(1366, 690);
constexpr ParameterNamed fader("kInputFader/kFader");

struct HostedEditor : WholeEditor {
    HostedEditor() { editor->QueryInterface(IID_IPersistStream, project.out()); }

    IMemAPI& memory() { return *editor->memory(); }
    QObject& scene(int number) {
        QObject* entry = nullptr;
        memory().MAPI_libraryInfo(kSceneLibrary, number, &entry, nullptr, false, 0);
        return *entry;
    }
    void initialise() {
        quint32 flags = 0;
        editor->Initialise(host.unknown(), &host, nullptr, nullptr, &flags);
    }
    QStringList windows() {
        QStringList titles;
        for (const QMdiSubWindow* each : frames()) titles << each->windowTitle();
        titles.sort();
        return titles;
    }

    ComPtr<IPersistStream> project;
};

} // namespace

TEST(HostProject, BringsBackMixScenesAndWindows) {
    FakeStream saved;
    QStringList windows;
    {
        HostedEditor today;
        today.show(screen);
        QWidget* overview = nullptr;
        ASSERT_EQ(today.server().CS_openEditor(CLSID_MixOverview, 1, &overview, nullptr, true), S_OK);
        windows = today.windows();
        today.scene(7).setProperty("lib_store", 0);
        today.scene(7).setProperty("lib_title", "Overture");
        setValueAt(today.memory(), fader, 5, 700);
        ASSERT_EQ(today.project->Save(&saved, true), S_OK);
    }
    HostedEditor tomorrow;
    setValueAt(tomorrow.memory(), fader, 5, 300);
    FakeStream foreign(QByteArray::fromHex("00000004") + "half");
    EXPECT_EQ(tomorrow.project->Load(&foreign), E_FAIL);
    EXPECT_EQ(valueAt(tomorrow.memory(), fader, 5), 300);

    tomorrow.memory().MAPI_setOnline(Online::Wanted);
    ASSERT_EQ(tomorrow.project->Load(&saved), S_OK);
    EXPECT_EQ(valueAt(tomorrow.memory(), fader, 5), 700);
    EXPECT_EQ(tomorrow.scene(7).property("lib_title").toString().trimmed(), "Overture");
    EXPECT_FALSE(tomorrow.memory().MAPI_online() & Online::Wanted) << "another show leaves the console alone";
    tomorrow.show(screen);
    EXPECT_TRUE(eventually([&] { return tomorrow.windows() == windows; }));
}

// The user only chooses other ports, say, and the settings are read anew.
TEST(HostProject, KeepsItsModelWhenTheSetUpChanges) {
    FakeStream saved;
    {
        HostedEditor small;
        userSettings().setValue(preferenceKey(preference::With48Inputs), 0);
        small.initialise();
        ASSERT_FALSE(small.memory().MAPI_xtnd(nullptr)->MAPI_isModel48(nullptr));
        ASSERT_EQ(small.project->Save(&saved, true), S_OK);
    }
    HostedEditor editor;
    userSettings().setValue(preferenceKey(preference::With48Inputs), 1); // of earlier work
    ASSERT_EQ(editor.project->Load(&saved), S_OK);
    settle();
    editor.initialise();
    EXPECT_FALSE(editor.memory().MAPI_xtnd(nullptr)->MAPI_isModel48(nullptr));
}
