#pragma once

#include "platform/host.h"

#include <memory>

class EditorServer;
class HostObject;
class QWidget;

// The editor, from its start to its end.
class EditorSession {
public:
    // Null, with the reason, when the editor refuses to start.
    static std::unique_ptr<EditorSession> start(const EditorServer& server, HostObject& host, QString* error);
    // Runs the event loop, so call it from the outermost one only.
    ~EditorSession();

    // The size that the editor would like to have.
    QSize wantedSize() const;
    void show(QWidget* place);
    void fit(QWidget* place);

    // Reads the user's settings again and opens the ports again.
    Result restart();

    bool changed() const { return persistence->IsDirty() == S_OK; }
    void cancelSynchronisation() { services->CancelRecall(); }
    IEditorState* operator->() const { return state.get(); }

private:
    EditorSession(HostObject& host, ComPtr<IMPInitialise> editor);
    bool findParts(const EditorServer& server);
    template <class T> bool ask(const IID& id, ComPtr<T>& part) {
        return succeeded(editor->QueryInterface(id, part.out()));
    }

    HostObject& host;
    ComPtr<IMPInitialise> editor;
    ComPtr<IPersistStream> persistence;
    ComPtr<IMPServices> services;
    ComPtr<IEditorState> state;
    ComPtr<IPropertyPage> page;
};
