#include "platform/preferences.h"
#include "platform/registry.h"
#include "platform/settings.h"
#include "tests/editorhost/fakestream.h"
#include "tests/editorhost/testeditor.h"
#include "tests/events.h"

#include <QDialog>
#include <QTemporaryDir>
#include <QTimer>

#include <thread>

extern "C" {
Result DllRegisterServer();
Result DllUnregisterServer();
Result DllGetClassObject(const GUID& classId, const IID& id, void** out);
Result DllCanUnloadNow();
}

namespace {

constexpr AddOnEntry entries[] = {{.open = openTestWindow}};

} // namespace

TEST(Registration, TellsAHostWhereTheEditorIs) {
    const QTemporaryDir folder;
    qputenv("TALVO_REGISTRY", folder.filePath("registry.ini").toUtf8());
    const QString plugin = QString(registry::kHostPlugins) + '\\' + CLSID_EditorHost.toString();
    const auto threads = [](const GUID& classId) {
        return registry::value(registry::kClasses, "CLSID\\" + classId.toString() + "\\InprocServer32",
                               "ThreadingModel");
    };

    EXPECT_EQ(DllRegisterServer(), S_OK);
    EXPECT_EQ(DllRegisterServer(), S_OK);
    EXPECT_EQ(registry::value(registry::kMachine, plugin, "MW2_KEY_TYPE").toInt(), 6146);
    EXPECT_EQ(registry::value(registry::kMachine, plugin, "MW2_KEY_PLUGIN_NAME"), "TALVO V2");
    EXPECT_EQ(threads(CLSID_EditorHost), "Both");
    EXPECT_EQ(threads(CLSID_EditorPropertyPage), "Apartment");

    registry::removeKey(registry::kMachine, plugin);
    EXPECT_EQ(DllUnregisterServer(), Result(0x80040201));
    EXPECT_EQ(threads(CLSID_EditorHost), "Both");
    DllRegisterServer();
    EXPECT_EQ(DllUnregisterServer(), S_OK);
    EXPECT_FALSE(threads(CLSID_EditorHost).isValid());

    qputenv("TALVO_REGISTRY", "/proc/registry.ini");
    EXPECT_EQ(DllRegisterServer(), Result(0x80040201));
    qunsetenv("TALVO_REGISTRY");
}

TEST(Registration, HandsOutClassFactories) {
    ComPtr<IClassFactory> factory;
    EXPECT_EQ(DllGetClassObject(kTestAddOn, IID_IClassFactory, factory.out()), CLASS_E_CLASSNOTAVAILABLE);
    ASSERT_EQ(DllGetClassObject(CLSID_EditorPropertyPage, IID_IClassFactory, factory.out()), S_OK);
    EXPECT_EQ(factory->AddRef(), 2);
    EXPECT_EQ(factory->Release(), 1);
    factory->LockServer(true);
    EXPECT_EQ(DllCanUnloadNow(), S_FALSE);
    factory->LockServer(false);

    ComPtr<IPropertyPage> page;
    ASSERT_EQ(factory->CreateInstance(nullptr, IID_IPropertyPage, page.out()), S_OK);
    PageInfo info;
    EXPECT_EQ(page->GetPageInfo(&info), S_OK);
    EXPECT_EQ(info.size, QSize(996, 716));
    EXPECT_EQ(page->Show(SW_SHOW), E_UNEXPECTED);
}

TEST(Session, StartsOverWithTheSameMemory) {
    TestEditor editor(entries);
    FakeMemory* const memory = FakeMemory::latest;
    quint32 flags = 0xFFFF;
    EXPECT_EQ(editor.editor->Initialise(nullptr, &editor.host, nullptr, nullptr, &flags), E_INVALIDARG);
    EXPECT_EQ(editor.editor->Initialise(editor.host.unknown(), nullptr, nullptr, nullptr, nullptr),
              E_INVALIDARG);

    QSettings(userSettings()).setValue(preferenceKey(0), 5);
    EXPECT_EQ(editor.editor->Initialise(editor.host.unknown(), &editor.host, nullptr, nullptr, &flags), S_OK);
    EXPECT_EQ(flags, 0x40u);
    EXPECT_EQ(FakeMemory::latest, memory);
    EXPECT_EQ(memory->midiCommunicationChannel(), 5);
    const unsigned char message[] = {0xF0, 1, 0xF7};
    EXPECT_TRUE(memory->MAPI_ioProxy(0)->send(sizeof message, message));
    QSettings(userSettings()).clear();
}

// A break would cost what is on its way to the console.
TEST(Session, TakesPreferencesWithoutLeavingTheConsole) {
    TestEditor editor(entries);
    editor.host.requests.clear();
    QSettings(userSettings()).setValue(preferenceKey(preference::ConfirmRecall), 1);
    editor.face<IEditorState>(IID_IEditorState)->takePreferences();
    EXPECT_EQ(editor.memory().MAPI_prefs()->PQ_get(preference::ConfirmRecall), 1);
    EXPECT_TRUE(editor.host.requests.empty());
    EXPECT_TRUE(editor.host.sink);
    QSettings(userSettings()).clear();
}

TEST(Session, IsSavedWithItsLength) {
    TestEditor editor(entries);
    const auto project = editor.face<IPersistStream>(IID_IPersistStream);
    editor.memory().document->DSL_setDocumentDirty(true);
    for (const int failing : {1, 2}) {
        FakeStream stream;
        stream.failing = failing;
        EXPECT_EQ(project->Save(&stream, true), E_FAIL);
        EXPECT_EQ(project->IsDirty(), S_OK);
    }
    FakeStream stream;
    EXPECT_EQ(project->Save(&stream, true), S_OK);
    EXPECT_EQ(project->IsDirty(), E_FAIL);
    EXPECT_EQ(stream.content.size(), 1004);
    EXPECT_TRUE(stream.content.startsWith(QByteArray::fromHex("000003e8")));

    FakeStream whole(stream.content);
    EXPECT_EQ(project->Load(&whole), S_OK);
    EXPECT_EQ(editor.memory().loads, 1);
    FakeStream cut(stream.content.chopped(1));
    EXPECT_EQ(project->Load(&cut), S_FALSE);
    FakeStream huge(QByteArray::fromHex("ffffffff"));
    EXPECT_EQ(project->Load(&huge), E_FAIL);
    EXPECT_LE(huge.largest, 4u);
    EXPECT_EQ(editor.memory().loads, 1);
}

// A host that does everything on a thread of its own, with the editor's windows in the project.
TEST(Session, CanBeLedFromAnotherThread) {
    TestEditor editor(entries);
    editor.memory().withWindows = true;
    editor.frame.show();
    const QRect place = editor.frame.rect();
    const WId parent = editor.frame.winId();
    FakeStream saved;
    std::atomic<bool> done = false;
    std::thread host([&] {
        ComPtr<IPropertyPage> page(new CompIPropertyPage);
        IUnknown* object = editor.editor.get();
        page->SetObjects(1, &object);
        page->Activate(parent, &place, false);
        page->Show(SW_SHOW);
        page->Move(&place);
        const auto project = editor.face<IPersistStream>(IID_IPersistStream);
        EXPECT_EQ(project->Save(&saved, true), S_OK);
        page->Deactivate();
        done = true;
    });
    EXPECT_TRUE(eventually([&] { return done.load(); }));
    host.join();
    EXPECT_EQ(saved.content.size(), 4 + 1000 + 32);
    EXPECT_FALSE(editor.menuBar());
}

TEST(Session, EndsWhileADialogIsOpen) {
    auto editor = std::make_unique<TestEditor>(entries);
    editor->show();
    QPointer<QWidget> window = editor->open(1);
    QPointer<QDialog> dialog = new QDialog(window);
    // Another thread gives up the last reference, as soon as the dialog runs.
    IUnknown* last = editor->editor.get();
    last->AddRef();
    std::atomic<bool> returned = false;
    std::thread host;
    QTimer::singleShot(0, [&] {
        editor.reset();
        EXPECT_TRUE(window);
        host = std::thread([&] {
            last->Release();
            returned = true;
        });
    });
    dialog->exec();
    EXPECT_TRUE(window);            // its code is still at work here
    constexpr int givesUpMs = 4000; // the last reference waits no longer
    EXPECT_TRUE(eventually([&] { return returned && !FakeMemory::latest; }, givesUpMs));
    EXPECT_FALSE(window);
    host.join();
}
