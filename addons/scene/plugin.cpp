#include "addons/common/tabwindow.h"
#include "addons/common/unsavedlibraries.h"
#include "addons/common/windowids.h"
#include "addons/scene/fadepage.h"

#include <QCloseEvent>

namespace {

enum { SceneMemory, RecallSafe, FadeTime };
constexpr TabPage pages[] = {{"SCENE MEMORY", CLSID_LibTemplate, 1, "page_SceneMemory"},
                             {"RECALL SAFE", CLSID_RecallSafe, 1, "page_RecallSafe"},
                             {"FADE TIME", {}, 0, "page_FadeTime"}};
constexpr Tabs sceneTabs{"SceneWindow", "Scene", {940, 640}, pages, 116, QMetaType::UInt};

class SceneWindow : public TabWindow {
public:
    explicit SceneWindow(AddOn& addOn)
        : TabWindow(addOn, sceneTabs) {}

protected:
    QWidget* makePage(int page, QWidget& parent) override {
        if (page != FadeTime) return TabWindow::makePage(page, parent);
        auto* fade = new FadePage(parent);
        fade->bind(*memory(), 0);
        return fade;
    }

    void closeEvent(QCloseEvent* event) override {
        constexpr NamedLibrary scenes[] = {{kSceneLibrary, "Scene"}};
        if (!unsavedLibraries(memory(), scenes).isEmpty()) warnOfUnsaved(*this, "Scene is not saved yet !");
        event->accept();
    }
};

// Answers host events with E_NOTIMPL, as it has none to take.
class SceneAddOn : public AddOn {
public:
    using AddOn::AddOn;
    Result onHostEvent(int) override { return E_NOTIMPL; }
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() {
    return new SceneAddOn(CLSID_Scene, entryFamily({.caption = "Scene",
                                                    .shortcut = "Ctrl+9",
                                                    .menuPath = "&Windows[/]Scene[/]%1",
                                                    .groupOrder = 300,
                                                    .itemOrder = 901,
                                                    .windowKey = "SCENE___",
                                                    .windowId = 1,
                                                    .open = opened<SceneWindow>},
                                                   {"Scene Memory", "Recall Safe", "Fade Time"}));
}
