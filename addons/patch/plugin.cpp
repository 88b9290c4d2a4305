#include "addons/common/tabwindow.h"
#include "addons/common/windowids.h"

namespace {

constexpr GUID CLSID_PatchEditorTabs = uuid(0xE3243B44, 0xE7C9, 0x4A79, 0xAB1F, 0x0538A4F2DAB1);

constexpr TabPage pages[] = {
    {"INPUT PATCH", CLSID_InputPatch},
    {"OUTPUT PATCH", CLSID_OutputPatch},
    {"INPUT INSERT PATCH", CLSID_InputInsertPatch},
    {"OUTPUT INSERT PATCH", CLSID_OutputInsertPatch},
    {"DIRECT OUT PATCH", CLSID_DirectOutPatch},
    {"PATCH LIST", CLSID_PatchList},
};
constexpr Tabs tabs{"Patch Editor", "Patch Editor", {860, 594}, pages};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() {
    return new AddOn(CLSID_PatchEditorTabs,
                     entryFamily({.caption = "Patch Editor -%1",
                                  .shortcut = "Ctrl+5",
                                  .menuPath = "&Windows[/]Patch Editor[/]%1",
                                  .groupOrder = 300,
                                  .itemOrder = 501,
                                  .windowKey = "PTCHEDIT",
                                  .windowId = 1,
                                  .open = opened<TabWindow, &tabs>},
                                 {"Input Patch", "Output Patch", "Input Insert Patch", "Output Insert Patch",
                                  "Direct Out Patch", "Patch List"}));
}
