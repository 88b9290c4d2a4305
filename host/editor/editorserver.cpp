#include "host/editor/editorserver.h"

#include "platform/registry.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLibrary>

namespace {

// The path that the registry gives for the first editor among the host's plug-ins.
QString registeredLibrary() {
    for (const QString& id : registry::subkeys(registry::kMachine, registry::kHostPlugins)) {
        const QString plugin = QString(registry::kHostPlugins) + '\\' + id;
        if (registry::value(registry::kMachine, plugin, registry::kPluginType).toInt() !=
            registry::kEditorPlugin)
            continue;
        return registry::value(registry::kClasses, "CLSID\\" + id + "\\InprocServer32", {}).toString();
    }
    return {};
}

// The library that came with this program.
QString ownLibrary() { return QCoreApplication::applicationDirPath() + "/libtalvo2_genericeditor.so"; }

} // namespace

bool EditorServer::load(QString* error) {
    // Another build of the editor may have registered itself; the one beside the program fits it.
    const bool registerFirst = QFileInfo::exists(ownLibrary()) && registeredLibrary() != ownLibrary();
    const QString path = registerFirst ? ownLibrary() : registeredLibrary();
    if (path.isEmpty()) {
        *error = QString("The editor is not installed: %1 is missing").arg(ownLibrary());
        return false;
    }
    QLibrary library(path);
    library.setLoadHints(QLibrary::PreventUnloadHint);
    if (!library.load()) {
        *error = library.errorString();
        return false;
    }
    getClassObject = reinterpret_cast<GetClassObjectFunction>(library.resolve("DllGetClassObject"));
    if (!getClassObject) {
        *error = QString("%1 is no editor").arg(path);
        return false;
    }
    // The registry only serves other hosts then, so a failure does no harm here.
    const auto registerServer =
        reinterpret_cast<RegisterServerFunction>(library.resolve("DllRegisterServer"));
    if (registerFirst && registerServer) registerServer();
    return true;
}

ComPtr<IClassFactory> EditorServer::factoryOf(const GUID& classId) const {
    ComPtr<IClassFactory> factory;
    if (getClassObject) getClassObject(classId, IID_IClassFactory, factory.out());
    return factory;
}
