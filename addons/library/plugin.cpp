#include "addons/common/tabwindow.h"
#include "addons/common/unsavedlibraries.h"
#include "addons/common/windowids.h"

#include <QCloseEvent>

namespace {

constexpr TabPage pages[] = {
    {"DYNAMICS", CLSID_LibTemplate, 8, "page_Dynamics"},
    {"INPUT EQ", CLSID_LibTemplate, 6, "page_InputEq"},
    {"OUTPUT EQ", CLSID_LibTemplate, 7, "page_OutputEq"},
    {"EFFECT", CLSID_LibTemplate, 10, "page_Effect"},
    {"GEQ", CLSID_LibTemplate, 9, "page_Geq"},
    {"INPUT CH", CLSID_LibTemplate, 4, "page_InputChan"},
    {"OUTPUT CH", CLSID_LibTemplate, 5, "page_OutputChan"},
};
constexpr Tabs libraryTabs{"Library Window", "Library", {900, 648}, pages, 76, QMetaType::UInt};

constexpr NamedLibrary libraries[] = {
    {kDynamicsLibrary, "Dynamics"},      {kInputEQLibrary, "Input EQ"}, {kOutputEQLibrary, "Output EQ"},
    {kEffectLibrary, "Effect"},          {kGEQLibrary, "GEQ"},          {kInputChannelLibrary, "Input CH"},
    {kOutputChannelLibrary, "Output CH"}};

class CLibrary : public TabWindow {
public:
    explicit CLibrary(AddOn& addOn)
        : TabWindow(addOn, libraryTabs) {}

protected:
    void closeEvent(QCloseEvent* event) override {
        event->accept();
        const QString unsaved = unsavedLibraries(memory(), libraries);
        if (!unsaved.isEmpty())
            warnOfUnsaved(*this, QString("Library is not saved yet !\n\n(%1)").arg(unsaved));
    }
};

std::vector<AddOnEntry> entries() {
    std::vector<AddOnEntry> all =
        entryFamily({.caption = "Library",
                     .shortcut = "Ctrl+4",
                     .menuPath = "&Windows[/]Library[/]%1 Library",
                     .groupOrder = 300,
                     .itemOrder = 401,
                     .windowKey = "LIBRARY_",
                     .windowId = 1,
                     .open = opened<CLibrary>},
                    {"Dynamics", "Input EQ", "Output EQ", "Effect", "GEQ", "Input CH", "Output CH"});
    all.front().flags |= TEditorMenuEntry::SeparatorBefore;
    return all;
}

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_Library, entries()); }
