#include "addons/common/tabwindow.h"
#include "addons/common/windowids.h"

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
constexpr NamedLibrary libraries[] = {
    {kDynamicsLibrary, "Dynamics"},      {kInputEQLibrary, "Input EQ"}, {kOutputEQLibrary, "Output EQ"},
    {kEffectLibrary, "Effect"},          {kGEQLibrary, "GEQ"},          {kInputChannelLibrary, "Input CH"},
    {kOutputChannelLibrary, "Output CH"}};

constexpr Tabs CLibrary{.name = "Library Window",
                        .title = "Library",
                        .size = {900, 648},
                        .pages = pages,
                        .tabWidth = 76,
                        .savedAs = QMetaType::UInt,
                        .unsaved = "Library is not saved yet !\n\n(%1)",
                        .libraries = libraries};

std::vector<AddOnEntry> entries() {
    std::vector<AddOnEntry> all =
        entryFamily({.caption = "Library",
                     .shortcut = "Ctrl+4",
                     .menuPath = "&Windows[/]Library[/]%1 Library",
                     .groupOrder = 300,
                     .itemOrder = 401,
                     .windowKey = "LIBRARY_",
                     .windowId = 1,
                     .open = opened<TabWindow, &CLibrary>},
                    {"Dynamics", "Input EQ", "Output EQ", "Effect", "GEQ", "Input CH", "Output CH"});
    all.front().flags |= TEditorMenuEntry::SeparatorBefore;
    return all;
}

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_Library, entries()); }
