#include "addons/common/tabwindow.h"
#include "addons/common/windowids.h"
#include "addons/scene/fadepage.h"

namespace {

enum { SceneMemory, RecallSafe, FadeTime };
constexpr TabPage pages[] = {
    {"SCENE MEMORY", "Scene Memory", CLSID_LibTemplate, 1, "page_SceneMemory", kSceneLibrary},
    {"RECALL SAFE", "Recall Safe", CLSID_RecallSafe, 1, "page_RecallSafe"},
    {"FADE TIME", "Fade Time", {}, 0, "page_FadeTime"}};
constexpr Tabs sceneTabs{.name = "SceneWindow",
                         .title = "Scene",
                         .size = {940, 640},
                         .pages = pages,
                         .savedAs = QMetaType::UInt,
                         .unsaved = "Scene is not saved yet !"};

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
};

// Takes no host events: E_NOTIMPL for each.
class SceneAddOn : public AddOn {
public:
    using AddOn::AddOn;
    Result onHostEvent(int) override { return E_NOTIMPL; }
};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() {
    return new SceneAddOn(CLSID_Scene, tabEntries(sceneTabs, {.caption = "Scene",
                                                              .shortcut = "Ctrl+9",
                                                              .menuPath = "&Windows[/]Scene[/]%1",
                                                              .itemOrder = 901,
                                                              .windowKey = "SCENE___",
                                                              .open = opened<SceneWindow>}));
}
