/*
 * Ties a popup for one side of a rack module, and the channel name beside it, to the console.
 * attach() has to come before setRack(), which does nothing without the api. Inputs bind the popup
 * straight to the rack's patch parameter, while outputs go through search, which finds where the
 * rack is patched to. Each new selection ends in showName().
 */
#include "addons/common/rackpatch.h"

#include "addons/common/channelname.h"
#include "addons/common/patchconfirm.h"
#include "memapi/channels.h"
#include "memapi/valuetables.h"
#include "widgets/controls/popup.h"

#include <QApplication>
#include <QLineEdit>

using namespace patches;

RackPatchBinding::RackPatchBinding(QWidget& window, CPopup& popup, QWidget& name, Direction direction,
                                   Module module, int side)
    : QObject(&window)
    , window(window)
    , popup(popup)
    , name(name)
    , direction(direction)
    , module(module)
    , side(side) {
    popup.setTableId(direction == Input ? valuetable::Sources : valuetable::RackDestinations);
    connect(&popup, &CPopup::rawSelectionChanged, this, &RackPatchBinding::showName);
    name.hide();
}

void RackPatchBinding::attach(IMemAPI& memory) {
    using namespace NSPatchCommon;
    // A second call would put another confirmation on the same popup.
    if (api) return;
    api = &memory;
    popup.memAPI = api; // for its choices
    if (direction == Input)
        new PatchConfirm(memory, window, module == Equalizer ? equalizerIn : effectIn, popup);
    else
        search = chooseDestination(memory, window, module == Equalizer ? equalizerOut : effectOut, popup);
}

// Without what can't be patched here or what the console lacks, from the last choice on.
void RackPatchBinding::offer(forms::View& view, bool model48) const {
    // Found by object name, so the popup must have one. The groups below count what is left after
    // the removals and have to change along with them.
    forms::Choices& choices = view.choices[popup.objectName()];
    const auto remove = [&](int first, int last) { choices.removed.emplace_back(first, last); };
    const QString count = QString::number(channels::inputsOf(model48));
    if (direction == Input) {
        remove(CascadeIns, 182);
        if (!model48) remove(InputInsertOuts + 32, BusInsertOuts - 1);
        // Equalizers are left with the insert sources only; effects keep the buses before them
        // too.
        remove(module == Equalizer ? BusOuts : MonitorOuts, InputInsertOuts - 1);
        choices.groups = QString(module == Equalizer ? "1;%1;16;8;3" : "1;16;8;3;%1;16;8;3").arg(count);
    } else {
        // With 48 inputs the entries are 0, then 1 to 48, 49 to 56, and from 57 on the inserts, 48
        // of them for inputs. With 32 inputs the insert entries from 57 + 32 = 89 to 104 have no
        // channel.
        if (!model48) remove(89, 104);
        if (module == Equalizer) {
            remove(1, 56);
        } else if (!model48) {
            remove(33, 48);
        }
        // arg() replaces both %1 of the longer text, once for the inputs and once for their
        // inserts.
        choices.groups = QString(module == Equalizer ? "1;%1;16;8;3" : "1;%1;8;%1;16;8;3").arg(count);
    }
}

void RackPatchBinding::setRack(int rack) {
    if (!api) return;
    if (search) {
        // Two sides for each rack: side 1 of rack 3 is number 7.
        search->showValue(2 * rack + side);
    } else {
        popup.setNamedAddress(channels::code(rack) + "kPatchOutRackSrc/kRackIn" + QString::number(side + 1));
        api->MAPI_bindProxy(&popup, rack);
    }
    showName();
}

void RackPatchBinding::showName() {
    // A name that somebody is typing was meant for the channel that stood there until now.
    if (const auto* field = qobject_cast<QLineEdit*>(&name);
        field && field->hasFocus() && field->isModified()) {
        // Tries again at the next change of focus. The connection is unique, so several selections
        // during typing don't pile up, and it ends after one call, which sets up another if the
        // typing still goes on.
        connect(qApp, &QApplication::focusChanged, this, &RackPatchBinding::showName,
                Qt::ConnectionType(Qt::UniqueConnection | Qt::SingleShotConnection));
        return;
    }
    const int choice = popup.currentRawSelection();
    // The two directions number their choices differently. A negative result means that no channel
    // belongs to the choice, and the name is hidden.
    const int channel = direction == Input ? channelOfSource(choice) : channelOfEntry(choice);
    name.setVisible(api && channel >= 0);
    if (api && channel >= 0) observer = channels::showName(*api, name, channel, observer);
}
