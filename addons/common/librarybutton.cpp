#include "addons/common/librarybutton.h"

#include "addons/common/windowids.h"
#include "platform/services.h"

#include <QAbstractButton>

namespace NSLibraryCommon {

libHelper::libHelper(QAbstractButton& button, IClientServices* services, Page page, Opened opened)
    : QObject(&button)
    , button(button)
    , services(services)
    , page(std::move(page))
    , opened(std::move(opened)) {
    connect(&button, &QAbstractButton::clicked, this, &libHelper::doLibrary);
}

QWidget* libHelper::doLibrary() {
    QWidget* window = nullptr;
    if (services) services->CS_openEditor(CLSID_Library, page(), &window, nullptr, true);
    button.setDown(false);
    if (window && opened) opened(*window);
    return window;
}

bool setPropertyInside(QObject& window, const QString& path, const char* property, const QVariant& value) {
    QObject* object = &window;
    for (const QString& name : path.split('/', Qt::SkipEmptyParts))
        if (!(object = object->findChild<QObject*>(name))) return false;
    object->setProperty(property, value);
    return true;
}

} // namespace NSLibraryCommon
