#include "addons/common/tabwindow.h"
#include "addons/common/windowids.h"

namespace {

constexpr GUID CLSID_PatchEditorTabs = uuid(0xE3243B44, 0xE7C9, 0x4A79, 0xAB1F, 0x0538A4F2DAB1);

constexpr TabPage pages[] = {
    {"INPUT PATCH", "Input Patch", CLSID_InputPatch},
    {"OUTPUT PATCH", "Output Patch", CLSID_OutputPatch},
    {"INPUT INSERT PATCH", "Input Insert Patch", CLSID_InputInsertPatch},
    {"OUTPUT INSERT PATCH", "Output Insert Patch", CLSID_OutputInsertPatch},
    {"DIRECT OUT PATCH", "Direct Out Patch", CLSID_DirectOutPatch},
    {"PATCH LIST", "Patch List", CLSID_PatchList},
};
constexpr Tabs tabs{"Patch Editor", "Patch Editor", {860, 594}, pages};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() {
    return new AddOn(CLSID_PatchEditorTabs, tabEntries(tabs, {.caption = "Patch Editor -%1",
                                                              .shortcut = "Ctrl+5",
                                                              .menuPath = "&Windows[/]Patch Editor[/]%1",
                                                              .itemOrder = 501,
                                                              .windowKey = "PTCHEDIT",
                                                              .open = opened<TabWindow, &tabs>}));
}
