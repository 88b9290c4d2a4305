#include "addons/common/rackwindow.h"

#include "memapi/parameternamed.h"
#include "schema/parameters.h"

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

// Inside the window of a rack, that one says what is shown. It comes from another plug-in, which has a copy
// of this class of its own: only the names are the same.
void RackWindow::refresh() {
    const QWidget* outer = parentWidget();
    while (outer && !outer->inherits(staticMetaObject.className())) outer = outer->parentWidget();
    const int now = locked || outer ? selected : selectedSide();
    // An effect is always selected, too, and shown again when no equalizer is selected any more.
    const int equalizerNow = valueAt(*memory(), "kBackupKeySelect/kKeySelectGEQ");
    const bool isByEqualizer = std::exchange(equalizer, equalizerNow) != equalizerNow;
    if (std::exchange(selected, now) != now && now >= 0)
        followSelected(now / 2, isByEqualizer ? kKeySelectGEQ : kKeySelectEff);
    EditorWindow::refresh();
}

void RackWindow::hideEvent(QHideEvent* event) {
    EditorWindow::hideEvent(event);
    if (!event->spontaneous()) Q_EMIT closePatchConfirmDialog();
}

#include "moc_rackwindow.cpp"
