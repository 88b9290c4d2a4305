#include "editorhost/hostobjects/faces.h"

#include "editorhost/document.h"
#include "editorhost/windows/userinterfaceserver.h"
#include "memapi/imemapixtnd.h"
#include "memapi/parameternamed.h"
#include "platform/appserver.h"
#include "platform/online.h"
#include "platform/pages.h"
#include "platform/plugin.h"
#include "platform/workspace.h"

#include <cstdlib>

#include <QPointer>
#include <QUrl>

Result CompIMPServices::TotalRecall(bool upload, IMPClientProgressHandler* handler, quint32 options) {
    IMemAPI* memory = editor.memory();
    return memory ? memory->MAPI_totalRecall(nullptr, upload, options, handler, nullptr) : E_UNEXPECTED;
}

Result CompIMPServices::NumberText(int number, QString* text) {
    return give(text, QString::number(number), E_UNEXPECTED);
}

Result CompIMPServices::CancelRecall() {
    if (IMemAPI* memory = editor.memory()) memory->MAPI_cancelRecall();
    return E_ABORT;
}

Result CompIMPServices::IconUrls(QString* off, QString* on) {
    const auto url = [this](const char* name) {
        return QUrl::fromLocalFile(editor.folder() + '/' + name).toString();
    };
    give(off, url("icon_host_off.png"));
    give(on, url("icon_host_on.png"));
    return S_OK;
}

Result CompIMPServices::RecallFeatureSet(quint32* first, QString* options, quint32* third, bool* offline,
                                         quint32* fifth) {
    IMemAPI* memory = editor.memory();
    quint16* text = nullptr;
    if (memory && succeeded(memory->MAPI_recallFeatureSet(first, &text, third, offline, fifth))) {
        if (text) give(options, QString::fromUtf16(reinterpret_cast<const char16_t*>(text)));
        std::free(text);
        return S_OK;
    }
    give(options, QString("All;Current"));
    give(third, 0u);
    give(first, 1u);
    give(offline, memory && !(memory->MAPI_online() & Online::Wanted));
    give(fifth, 0u);
    return S_OK;
}

Result CompIMPNotificationSink::Notify(const tagMPMSG& message) {
    if (message.id != kPortsChanged)
        return editor.memory() ? editor.memory()->MAPI_MPNotify(message) : S_FALSE;
    if (onGuiThread()) return editor.refreshPorts();
    postToGui(CAppServer::dispatcher(),
              [this, self = ComPtr<IUnknown>::share(this)] { editor.refreshPorts(); });
    return S_FALSE;
}

Result CompISpecifyPropertyPages::GetPages(std::vector<GUID>* pages) {
    return give(pages, {CLSID_EditorPropertyPage}, E_OUTOFMEMORY);
}

quint32 EditorState::online() { return editor.memory() ? editor.memory()->MAPI_online() : 0; }

QString EditorState::ofLink(const char* property) {
    const QObject* const link = editor.memory() ? editor.memory()->MAPI_qself() : nullptr;
    return link ? link->property(property).toString() : QString();
}

Result EditorState::followOnline(QObject* receiver, const char* slot) {
    IMemAPI* const memory = editor.memory();
    return memory ? memory->MAPI_signalSlot(SIGNAL(onlineChanged(bool)), receiver, slot, true) : E_UNEXPECTED;
}

quint32 EditorState::droppedMessages() { return editor.droppedEvents(); }

Result EditorState::openWindow(const GUID& addOn, int entry) {
    const TAddOnDescriptor* found = editor.plugins().find(addOn);
    if (!found || !menuEntry(*found->plugin, entry, false)) return E_FAIL;
    // No window results from an entry that is an action, or a dialog that has been closed by now.
    editor.userInterface().CS_openEditor(addOn, entry, nullptr, nullptr, true);
    return S_OK;
}

void EditorState::askToSynchronize() {
    QWidget* window = nullptr;
    editor.userInterface().CS_openEditor(CLSID_Master, kReSynchronize, &window, nullptr, false);
    const QPointer question(window);
    auto* const face = dynamic_cast<IEditorExtensions*>(window);
    if (!face) return;
    QMetaObject::invokeMethod(window, "proposeMix");
    face->runModal();
    if (question) question->deleteLater();
}

QString EditorState::sessionName() {
    auto* session = documentOf(editor.memory());
    return session ? session->DSL_documentName() : QString();
}

Result EditorState::openSession(const QString& path, QString* problem) {
    IMemAPI* const memory = editor.memory();
    auto* session = documentOf(memory);
    if (!session) return E_UNEXPECTED;
    const Result result = session->DSL_loadFile(editor.userInterface().windows.workspace(), path);
    // Also after a failure: the windows may have been closed before.
    editor.userInterface().CS_restoreEditorWindows(true);
    if (const QString advice = session->DSL_loadAdvice(); !advice.isEmpty()) {
        memory->MAPI_translateErrorCode(result, problem);
        *problem += advice;
    }
    return result;
}

Result EditorState::mayEnd() {
    auto* session = documentOf(editor.memory());
    return session ? session->DSL_discardCurrentDocument(editor.userInterface().windows.workspace(), 0)
                   : S_OK;
}

Result EditorState::setAdministratorPassword(const QString& password) {
    IMemAPIxtnd* const memory = editor.memory() ? editor.memory()->MAPI_xtnd(nullptr) : nullptr;
    if (!memory) return E_UNEXPECTED;
    constexpr short administrator = ParameterNamed("kUK_Password_Admin/kPassword1").element;
    return memory->MAPI_setPassword(administrator, password, IMemAPIxtnd::FromPreferences);
}

QMenu* EditorState::fileMenu() { return editor.userInterface().fileMenu(); }
