#include "addons/common/addon.h"
#include "memapi/imemapi.h"
#include "platform/services.h"
#include "utilities/docusaveload.h"
#include "utilities/layers.h"
#include "utilities/userdialogs.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QTimer>

namespace {

constexpr GUID CLSID_SaveLoad = uuid(0x9D2D1E8B, 0xFBF8, 0x4B34, 0x8E98, 0xDB7F619DFAEF);

using NS_Utilities::TDocuSaveLoad;
using Action = void (*)(IMemAPI& memory, TDocuSaveLoad& session, QWidget* parent);

void newSession(IMemAPI&, TDocuSaveLoad& session, QWidget*) { session.DSL_newDocument(); }

void openSession(IMemAPI& memory, TDocuSaveLoad& session, QWidget* parent) {
    const Result result = session.DSL_load(parent, 0);
    // Also after a failure: the windows were closed before the file was read.
    if (IClientServices* services = memory.MAPI_cs()) services->CS_restoreEditorWindows(true);
    const QString advice = session.DSL_loadAdvice();
    if (advice.isEmpty()) return;
    QString reason;
    memory.MAPI_translateErrorCode(result, &reason);
    UserDialogs::current().warn(
        parent, {}, QString("Load operation not complete due to an error.\n\n%1").arg(reason) + advice);
}

// The session itself tells why it can't be saved.
void saveSession(IMemAPI&, TDocuSaveLoad& session, QWidget* parent) { session.DSL_save(parent, 0); }
void saveSessionAs(IMemAPI&, TDocuSaveLoad& session, QWidget* parent) { session.DSL_saveAs(parent, 0); }

// Runs once the host has returned from the menu: the windows that it closes may include the one in front.
template <Action action> QWidget* later(AddOn& addOn, Result& result) {
    IMemAPI* memory = addOn.memory();
    QObject* session = memory ? memory->MAPI_qself() : nullptr;
    if (!dynamic_cast<TDocuSaveLoad*>(session) || !addOn.services()) {
        result = E_FAIL;
        return nullptr;
    }
    QTimer::singleShot(0, session, [memory, session, parent = QPointer<QWidget>(addOn.dialogParent())] {
        action(*memory, dynamic_cast<TDocuSaveLoad&>(*session), parent);
    });
    return nullptr;
}

QWidget* showHelp(AddOn& addOn, Result& result) {
    result = addOn.services() ? addOn.services()->CS_showHelp("MW_TALVO_V2") : E_FAIL;
    return nullptr;
}

// While the mouse holds a fader, that would only jump back to the hand. A text field that somebody types in
// has steps of its own, but leaves Ctrl+Y to the menu.
template <bool undo> QWidget* stepBack(AddOn& addOn, Result& result) {
    if (auto* const field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        field && !field->isReadOnly()) {
        undo ? field->undo() : field->redo();
        return nullptr;
    }
    const bool isActing = QApplication::mouseButtons();
    result = addOn.memory() && !isActing ? addOn.memory()->MAPI_performUndoRedo(undo) : E_FAIL;
    return nullptr;
}

QWidget* nothing(AddOn&, Result&) { return nullptr; }

constexpr quint16 kFlags = TEditorMenuEntry::SingleWindow | TEditorMenuEntry::NoMemoryLock;

constexpr AddOnEntry entry(const char* shortcut, const char* path, quint16 group, quint16 item,
                           AddOnEntry::Open open) {
    return {.caption = "SaveLoad Actions",
            .shortcut = shortcut,
            .menuPath = path,
            .groupOrder = group,
            .itemOrder = item,
            .flags = kFlags,
            .open = open};
}

constexpr AddOnEntry entries[] = {
    entry("Ctrl+N", "&File[/]New Session", 100, 100, later<newSession>),
    entry("Ctrl+O", "&File[/]Open Session...", 100, 200, later<openSession>),
    entry("Ctrl+S", "&File[/]Save Session...", 100, 300, later<saveSession>),
    entry(nullptr, "&File[/]Save Session As...", 100, 400, later<saveSessionAs>),
    entry("F1", "&Help[/]Help", 600, 100, showHelp),
    entry("Ctrl+Z", "&Edit[/]Undo", 200, 100, stepBack<true>),
    entry("Ctrl+Y", "&Edit[/]Redo", 200, 200, stepBack<false>),
    entry(nullptr, "&View[/]N/A", 500, 100, nothing), // makes the menu, which is filled when it opens
};

// New, open and save for the session, undo and redo, help, and the View menu with the layers of the window in
// front.
class SaveLoadAddOn final : public AddOn {
public:
    SaveLoadAddOn()
        : AddOn(CLSID_SaveLoad, entries) {}

    Result onHostEvent(int code) override {
        if (QMenu* view = code == MenusBuilt ? hostMenu("&View") : nullptr)
            QObject::connect(view, &QMenu::aboutToShow, view, [this, view] { fillLayerMenu(*view); });
        return S_OK;
    }

private:
    void fillLayerMenu(QMenu& menu) {
        menu.clear();
        QWidget* window = nullptr;
        services()->CS_activeEditor(&window);
        auto* layers = dynamic_cast<layerBase*>(window);
        if (layers && layers->layerHandler()) layers->layerHandler()->populateLayerMenu(&menu, layers);
    }
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new SaveLoadAddOn; }
