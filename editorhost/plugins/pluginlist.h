#pragma once

#include "platform/plugin.h"

#include <QString>

#include <vector>

class IClientServices;

struct TAddOnDescriptor {
    GUID classId; // null for a plug-in without entries
    ComPtr<IGenericEditorPluginInterface> plugin;
    QString folder;
};

// A menu entry, given back to the plug-in that made it.
struct FreeMenuEntry {
    IGenericEditorPluginInterface* maker = nullptr;
    void operator()(TEditorMenuEntry* entry) const { maker->freeMenuEntry(entry); }
};
using MenuEntry = std::unique_ptr<TEditorMenuEntry, FreeMenuEntry>;

// The alternative form builds the menus and reopens windows; it is also what a click with Control asks for.
MenuEntry menuEntry(IGenericEditorPluginInterface& plugin, int index, bool alternative);
// All entries that the plug-in describes, with their numbers.
struct NumberedEntry {
    int index;
    MenuEntry entry;
};
std::vector<NumberedEntry> menuEntries(IGenericEditorPluginInterface& plugin, bool alternative);
int windowIdOf(const TEditorMenuEntry& entry, int index);

// The plug-ins, in the order in which they were found.
class PluginList {
public:
    // Loads every plug-in below the folder. Their libraries stay loaded until the program ends: posted calls
    // and shared pictures may point into them long after the last window is gone.
    void scan(const QString& folder);
    void add(ComPtr<IGenericEditorPluginInterface> plugin, const QString& folder);

    void attach(IMemAPI* memory, IClientServices* services);
    void notify(int code);
    // Stops at, and returns, the first result that isn't 0.
    Result broadcast(int message);

    TAddOnDescriptor* find(const GUID& classId);
    TAddOnDescriptor* find(const IGenericEditorPluginInterface* plugin);
    auto begin() { return plugins.begin(); }
    auto end() { return plugins.end(); }

private:
    std::vector<TAddOnDescriptor> plugins;
};
