#pragma once

#include "platform/host.h"

#include <QByteArray>

#include <memory>

class EditorServer;
class HostObject;
class QWidget;

// One editor, for one project. A new project gets a new one, since loading doesn't empty the old memory.
class EditorSession {
public:
    // Null, with the reason, when the editor refuses to start or to take the saved bytes. Null bytes: a new
    // project.
    static std::unique_ptr<EditorSession> start(const EditorServer& server, HostObject& host,
                                                const QByteArray& saved, QString* error);
    // Runs the event loop, so call it from the outermost one only.
    ~EditorSession();

    // The size that the editor would like to have.
    QSize wantedSize() const;
    void show(QWidget* place);
    void fit(QWidget* place);
    Result openWindow(const GUID& addOn, int entry);

    // Reads the user's settings again and opens the ports again.
    Result restart();

    bool changed() const;
    // Null when the editor fails. With `clean` it counts as saved from then on.
    QByteArray save(bool clean);

    quint32 online() const { return state->online(); }
    quint32 droppedMessages() const { return state->droppedMessages(); }
    void cancelSynchronisation();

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
