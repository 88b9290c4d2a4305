#pragma once

#include "addons/common/editorface.h"
#include "editorhost/editor.h"
#include "editorhost/hostobjects/propertypage.h"
#include "editorhost/windows/userinterfaceserver.h"
#include "platform/workspace.h"
#include "tests/editorhost/fakehost.h"
#include "tests/editorhost/fakememory.h"
#include "tests/events.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QMenuBar>
#include <QWidget>

inline constexpr GUID kTestAddOn = uuid(0x11111111, 0x2222, 0x3333, 0x4444, 0x555555555555);

// A window that remembers its tab.
class TestWindow : public QWidget, public EditorFace {
public:
    explicit TestWindow(AddOn& owner)
        : EditorFace(owner) {
        resize(300, 200);
        setWindowTitle("Test");
    }
    Result getPrivateData(QVariant* data) override {
        *data = tab;
        return S_OK;
    }
    Result setPrivateData(const QVariant& data) override {
        tab = data.toInt();
        return S_OK;
    }
    int tab = 0;

protected:
    void memoryAttached(IMemAPI&) override {}
};

class TestAddOn : public AddOn {
public:
    using AddOn::AddOn;
    Result initializeEditor(QWidget*, int initId) override {
        initialized << initId;
        return S_OK;
    }
    Result onHostEvent(int code) override {
        events << code;
        return S_OK;
    }
    QList<int> initialized;
    QList<int> events;
};

inline QWidget* openTestWindow(AddOn& addOn, Result&) { return new TestWindow(addOn); }

// The editor as a host has it, with one plug-in of the given entries.
class TestEditor {
public:
    explicit TestEditor(std::span<const AddOnEntry> entries = {})
        : addOn(new TestAddOn(kTestAddOn, entries))
        , editor(new CompIMPInitialise("/nowhere")) {
        editor->plugins().add(ComPtr<IGenericEditorPluginInterface>::share(addOn), "/nowhere/Plugins");
        frame.resize(kPageSize);
        initialise();
    }
    ~TestEditor() {
        hide();
        addOn->Release();
        editor->Uninitialise();
        editor.reset();
    }

    Result initialise() {
        quint32 flags = 0xFFFF;
        return editor->Initialise(host.unknown(), &host, nullptr, nullptr, &flags);
    }
    void show() {
        beginToShow();
        settle();
    }
    void beginToShow() {
        frame.show();
        page = ComPtr<IPropertyPage>(new CompIPropertyPage);
        IUnknown* object = editor.get();
        page->SetObjects(1, &object);
        const QRect place = frame.rect();
        page->Activate(frame.winId(), &place, false);
        page->Show(SW_SHOW);
    }
    void hide() {
        if (page) page->Deactivate();
        page.reset();
        settle();
    }
    template <class T> ComPtr<T> face(const IID& id) {
        ComPtr<T> result;
        editor->QueryInterface(id, result.out());
        return result;
    }

    CUserInterfaceServer& windows() { return editor->userInterface(); }
    QWorkspace* workspace() {
        QWidget* area = nullptr;
        windows().CS_workspace(&area);
        return static_cast<QWorkspace*>(area);
    }
    QWidget* open(int entry, const QRect* place = nullptr) {
        QWidget* window = nullptr;
        windows().CS_openEditor(kTestAddOn, entry, &window, place, true);
        return window;
    }
    QWidgetList shown() {
        QWidgetList visible;
        for (QWidget* window : workspace()->windowList())
            if (window->isVisible()) visible << window;
        return visible;
    }
    QMenuBar* menuBar() { return frame.findChild<QMenuBar*>(); }
    FakeMemory& memory() { return *FakeMemory::latest; }

    FakeHost host;
    QWidget frame;
    TestAddOn* addOn;
    ComPtr<CompIMPInitialise> editor;
    ComPtr<IPropertyPage> page;
};
