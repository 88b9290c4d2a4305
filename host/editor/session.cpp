#include "host/editor/session.h"

#include "host/editor/editorserver.h"
#include "host/editor/hostobject.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>
#include <QWidget>

std::unique_ptr<EditorSession> EditorSession::start(const EditorServer& server, HostObject& host,
                                                    QString* error) {
    *error = "The editor doesn't start";
    auto editor = server.create<IMPInitialise>(CLSID_EditorHost, IID_IMPInitialise);
    if (!editor) return nullptr;
    std::unique_ptr<EditorSession> session(new EditorSession(host, std::move(editor)));
    if (failed(session->restart()) || !session->findParts(server)) return nullptr;
    return session;
}

EditorSession::EditorSession(HostObject& host, ComPtr<IMPInitialise> editor)
    : host(host)
    , editor(std::move(editor)) {}

bool EditorSession::findParts(const EditorServer& server) {
    ComPtr<ISpecifyPropertyPages> source;
    std::vector<GUID> pages;
    if (!ask(IID_IPersistStream, persistence) || !ask(IID_IMPServices, services) ||
        !ask(IID_IEditorState, state) || !ask(IID_ISpecifyPropertyPages, source) ||
        failed(source->GetPages(&pages)) || pages.empty())
        return false;
    page = server.create<IPropertyPage>(pages.front(), IID_IPropertyPage);
    IUnknown* object = editor.get();
    return page && succeeded(page->SetObjects(1, &object));
}

EditorSession::~EditorSession() {
    host.deliverTo(nullptr);
    if (page) page->Deactivate();
    page.reset();
    editor->Uninitialise();
    state.reset();
    services.reset();
    persistence.reset();
    editor.reset();
    // The editor takes itself apart in the event loop.
    QEventLoop loop;
    QTimer::singleShot(0, &loop, &QEventLoop::quit);
    loop.exec();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

Result EditorSession::restart() {
    host.deliverTo(nullptr);
    quint32 flags = HostEventContext::kMidiEvents;
    const Result r = editor->Initialise(host.unknown(), &host, nullptr, nullptr, &flags);
    ComPtr<IMPEventFilter> filter;
    if (succeeded(r) && (flags & HostEventContext::kMidiEvents) && ask(IID_IMPEventFilter, filter))
        host.deliverTo(filter.get());
    return r;
}

// ---- its window

QSize EditorSession::wantedSize() const {
    PageInfo info;
    page->GetPageInfo(&info);
    return info.size;
}

void EditorSession::show(QWidget* place) {
    const QRect area = place->rect();
    page->Activate(place->winId(), &area, false);
    page->Show(SW_SHOW);
}

void EditorSession::fit(QWidget* place) {
    const QRect area = place->rect();
    page->Move(&area);
}
