#include "editorhost/hostobjects/propertypage.h"

#include "editorhost/editor.h"
#include "editorhost/module.h"
#include "editorhost/windows/mainwindow.h"
#include "editorhost/windows/userinterfaceserver.h"
#include "memapi/imemapi.h"
#include "platform/appserver.h"

CompIPropertyPage::CompIPropertyPage() { module::addObject(); }

CompIPropertyPage::~CompIPropertyPage() { module::removeObject(); }

std::int32_t CompIPropertyPage::Release() {
    const std::int32_t left = references.drop();
    if (left > 0) return left;
    if (!editor) {
        delete this;
        return 0;
    }
    references.add();
    Deactivate();
    return Release();
}

Result CompIPropertyPage::SetObjects(quint32 count, IUnknown** objects) {
    if (objects && count == 1 && objects[0]) objects[0]->QueryInterface(IID_EditorObject, editor.out());
    return S_OK;
}

template <class Call> Result CompIPropertyPage::callLater(const Call& call) {
    postToGui(CAppServer::dispatcher(),
              [page = ComPtr<CompIPropertyPage>::share(this), call] { call(*page); });
    return S_OK;
}

Result CompIPropertyPage::Activate(WId parent, const QRect* place, bool modal) {
    if (!place) return S_OK;
    if (!onGuiThread())
        return callLater([=, place = *place](auto& page) { page.Activate(parent, &place, modal); });
    if (!editor || main) return S_OK;
    main = new CForeignWindowWrapper(parent, *place);
    editor->userInterface().showIn(*main);
    return S_OK;
}

Result CompIPropertyPage::Show(quint32 command) {
    if (!onGuiThread()) return callLater([=](auto& page) { page.Show(command); });
    if (!main) return E_UNEXPECTED;
    if (command != SW_HIDE && command != SW_SHOWNORMAL && command != SW_SHOW) return E_INVALIDARG;
    main->setVisible(command != SW_HIDE);
    if (command != SW_HIDE) editor->userInterface().CS_restoreEditorWindows(true);
    return S_OK;
}

Result CompIPropertyPage::Move(const QRect* place) {
    if (!place) return E_INVALIDARG;
    if (!onGuiThread()) return callLater([place = *place](auto& page) { page.Move(&place); });
    if (editor) editor->pageSize = place->size();
    if (main) main->setGeometry(*place);
    return S_OK;
}

Result CompIPropertyPage::GetPageInfo(PageInfo* info) {
    return give(info, {"TALVO V2", editor ? editor->pageSize : kPageSize, {}, {}, 0}, E_INVALIDARG);
}

Result CompIPropertyPage::Deactivate() {
    callOnGui([page = ComPtr<CompIPropertyPage>::share(this)] { page->removeUserInterface(); });
    return S_OK;
}

void CompIPropertyPage::removeUserInterface() {
    const auto leaving = std::exchange(editor, {});
    if (!main) return;
    // The host may destroy its own window as soon as this returns.
    main->hide();
    main->setParent(nullptr);
    leaving->whenUndisturbed([leaving, main = std::exchange(main, nullptr)] {
        // Closing the windows would otherwise set off a flood of refreshes.
        IMemAPI* memory = leaving->memory();
        if (memory) memory->MAPI_setIgnoreIntermediateChanges(true);
        leaving->userInterface().hide();
        if (memory) memory->MAPI_setIgnoreIntermediateChanges(false);
        delete main;
    });
}
