/*
 * Opens the library window at a page that is asked for at the click and, where a target is given,
 * hands its number to the list on that page.
 */
#include "addons/common/librarybutton.h"

#include "addons/common/windowids.h"
#include "platform/services.h"

#include <QAbstractButton>

namespace NSLibraryCommon {

// The button is the parent and deletes the helper, so nobody has to keep the pointer.
libHelper::libHelper(QAbstractButton& button, IClientServices* services, Page page, Target target)
    : QObject(&button)
    , button(button)
    , services(services)
    , page(std::move(page))
    , target(std::move(target)) {
    connect(&button, &QAbstractButton::clicked, this, &libHelper::doLibrary);
}

QWidget* libHelper::doLibrary() {
    const LibraryPage shown = page();
    QWidget* window = nullptr;
    if (services) services->CS_openEditor(CLSID_Library, shown, &window, nullptr, true);
    button.setDown(false);
    if (!window || !target) return window;
    // Pages besides these two count as dynamics, so a target suits just these three.
    const char* const name = shown == Effects             ? "page_Effect"
                             : shown == GraphicEqualizers ? "page_Geq"
                                                          : "page_Dynamics";
    const auto* const held = window->findChild<QWidget*>(name);
    if (auto* list = held ? held->findChild<QWidget*>("Library list window") : nullptr)
        list->setProperty("dynamicsId", target());
    return window;
}

} // namespace NSLibraryCommon
