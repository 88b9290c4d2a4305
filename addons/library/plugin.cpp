#include "addons/common/tabwindow.h"
#include "addons/common/windowids.h"

namespace {

constexpr TabPage pages[] = {
    {"DYNAMICS", "Dynamics", CLSID_LibTemplate, 8, "page_Dynamics", kDynamicsLibrary},
    {"INPUT EQ", "Input EQ", CLSID_LibTemplate, 6, "page_InputEq", kInputEQLibrary},
    {"OUTPUT EQ", "Output EQ", CLSID_LibTemplate, 7, "page_OutputEq", kOutputEQLibrary},
    {"EFFECT", "Effect", CLSID_LibTemplate, 10, "page_Effect", kEffectLibrary},
    {"GEQ", "GEQ", CLSID_LibTemplate, 9, "page_Geq", kGEQLibrary},
    {"INPUT CH", "Input CH", CLSID_LibTemplate, 4, "page_InputChan", kInputChannelLibrary},
    {"OUTPUT CH", "Output CH", CLSID_LibTemplate, 5, "page_OutputChan", kOutputChannelLibrary},
};
constexpr Tabs CLibrary{.name = "Library Window",
                        .title = "Library",
                        .size = {900, 648},
                        .pages = pages,
                        .tabWidth = 76,
                        .savedAs = QMetaType::UInt,
                        .unsaved = "Library is not saved yet !\n\n(%1)"};

std::vector<AddOnEntry> entries() {
    std::vector<AddOnEntry> all = tabEntries(CLibrary, {.caption = "Library",
                                                        .shortcut = "Ctrl+4",
                                                        .menuPath = "&Windows[/]Library[/]%1 Library",
                                                        .itemOrder = 401,
                                                        .windowKey = "LIBRARY_",
                                                        .open = opened<TabWindow, &CLibrary>});
    all.front().flags |= TEditorMenuEntry::SeparatorBefore;
    return all;
}

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_Library, entries()); }
