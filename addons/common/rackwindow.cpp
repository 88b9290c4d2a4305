#include "addons/common/rackwindow.h"

#include <QAbstractButton>
#include <QHideEvent>

RackWindow::RackWindow(AddOn& addOn, const forms::Form& form, bool locked)
    : EditorWindow(addOn, form)
    , locked(locked) {
    if (locked) setWindowTitle(tr("%1 [Locked]").arg(windowTitle()));
}

void RackWindow::setChannel(int rack) {
    if (rack >= 0 && rack < rackCount && rack != channel()) follow(rack);
}

void RackWindow::entryChosen(int entry) {
    if (locked) setChannel(entry - 1);
}

Result RackWindow::getPrivateData(QVariant* data) {
    if (!data) return E_FAIL;
    if (locked && boundMemory()) *data = channel();
    return S_OK;
}

Result RackWindow::setPrivateData(const QVariant& data) {
    if (locked && data.canConvert<int>()) setChannel(data.toInt());
    return S_OK;
}

bool RackWindow::isHeld() const {
    const QWidget* outer = parentWidget();
    while (outer && !qobject_cast<const RackWindow*>(outer)) outer = outer->parentWidget();
    return outer;
}

void RackWindow::joinLibrary(QAbstractButton& key, NSLibraryCommon::LibraryPage page, const QString& name,
                             int firstRack) {
    key.setEnabled(!locked); // a library recalls into what is selected on the console
    new NSLibraryCommon::libHelper(
        key, addOn().services(), [page] { return page; },
        [=, this](QWidget& library) {
            NSLibraryCommon::setPropertyInside(library, name + "/Library list window", "rack",
                                               firstRack + channel());
        });
}

void RackWindow::hideEvent(QHideEvent* event) {
    EditorWindow::hideEvent(event);
    if (!event->spontaneous()) Q_EMIT closePatchConfirmDialog();
}

#include "moc_rackwindow.cpp"
