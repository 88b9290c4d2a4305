#include "editorhost/plugins/pluginlist.h"

#include <algorithm>

#include <QDirIterator>
#include <QLibrary>

namespace {

constexpr char kSuffix[] = ".so";

QStringList librariesBelow(const QString& folder) {
    QStringList files;
    for (QDirIterator it(folder, QDir::Files, QDirIterator::Subdirectories); it.hasNext();) {
        const QString file = it.next();
        if (file.endsWith(kSuffix, Qt::CaseInsensitive)) files << file;
    }
    files.sort(Qt::CaseInsensitive);
    return files;
}

} // namespace

MenuEntry menuEntry(IGenericEditorPluginInterface& plugin, int index, bool alternative) {
    TEditorMenuEntry* entry =
        alternative ? plugin.createAltMenuEntry(index, nullptr) : plugin.createMenuEntry(index, nullptr);
    return MenuEntry(entry, FreeMenuEntry{&plugin});
}

std::vector<NumberedEntry> menuEntries(IGenericEditorPluginInterface& plugin, bool alternative) {
    std::vector<NumberedEntry> entries;
    const int count = plugin.menuEntryCount(nullptr);
    for (int i = 1; i <= count; ++i)
        if (MenuEntry entry = menuEntry(plugin, i, alternative)) entries.push_back({i, std::move(entry)});
    return entries;
}

int windowIdOf(const TEditorMenuEntry& entry, int index) {
    return entry.windowId > 0 ? entry.windowId : index;
}

void PluginList::scan(const QString& folder) {
    for (const QString& file : librariesBelow(folder)) {
        QLibrary library(file);
        const auto factory = PluginFactory(library.resolve("talvo2_factory"));
        if (!factory) {
            qWarning("%s is no plug-in: %s", qPrintable(file), qPrintable(library.errorString()));
            library.unload();
            continue;
        }
        library.setLoadHints(QLibrary::PreventUnloadHint);
        if (auto plugin = ComPtr<IGenericEditorPluginInterface>(factory()))
            add(std::move(plugin), QFileInfo(file).absolutePath());
    }
}

void PluginList::add(ComPtr<IGenericEditorPluginInterface> plugin, const QString& folder) {
    const MenuEntry first = menuEntry(*plugin, 1, false);
    plugins.push_back({first ? first->classId : GUID(), std::move(plugin), folder});
}

void PluginList::attach(IMemAPI* memory, IClientServices* services) {
    for (const TAddOnDescriptor& each : plugins) each.plugin->attachHost(memory, services);
}

void PluginList::notify(int code) {
    for (const TAddOnDescriptor& each : plugins) each.plugin->onHostEvent(code);
}

Result PluginList::broadcast(int message) {
    for (const TAddOnDescriptor& each : plugins)
        if (const Result result = each.plugin->onBroadcast(message)) return result;
    return S_OK;
}

TAddOnDescriptor* PluginList::find(const GUID& classId) {
    const auto found = std::ranges::find(plugins, classId, &TAddOnDescriptor::classId);
    return found != end() && !classId.isNull() ? &*found : nullptr;
}

TAddOnDescriptor* PluginList::find(const IGenericEditorPluginInterface* plugin) {
    const auto found =
        std::ranges::find(plugins, plugin, [](const TAddOnDescriptor& each) { return each.plugin.get(); });
    return found != end() ? &*found : nullptr;
}
