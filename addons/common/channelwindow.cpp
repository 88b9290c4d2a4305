#include "addons/common/channelwindow.h"

#include "memapi/channels.h"
#include "widgets/controls/popup.h"

ChannelWindow::ChannelWindow(AddOn& addOn, const forms::Form& form, const Names& names, bool locked)
    : EditorWindow(addOn, form)
    , locked(locked)
    , plate(ui, names.icon, names.label) {
    for (const auto& [key, way] : {std::pair(names.previous, -1), {names.next, 1}})
        connect(ui.get<QAbstractButton>(key), &QAbstractButton::pressed, this, [this, way = way] {
            if (memory()) setchannel(channels::stepped(channel(), way, channels::isModel48(*memory())));
        });
    connect(ui.get<CPopup>("channelSelectPopup"), &CPopup::rawSelectionChanged, this, [this](int chosen) {
        if (!arranging()) setchannel(chosen);
    });
}

void ChannelWindow::setchannel(int channel) {
    if (!memory() || !channels::exists(channel, channels::isModel48(*memory()))) return;
    locked ? follow(channel) : selection.setValue(channel);
}

void ChannelWindow::memoryAttached(IMemAPI& api) {
    plate.observeName();
    selection.setNamedAddress("00kBackupKeySelect/kKeySelectSelCh");
    api.MAPI_bindProxy(&selection, 0);
    if (!locked)
        connect(&selection, &CSimpleNotifier::valueChanged, this, [this](int selected) {
            if (channels::valid(selected)) followSelected(selected, selection.parameter);
        });
    bind(api, channels::valid(selection.getValue()) ? selection.getValue() : 0);
}

void ChannelWindow::refresh() {
    EditorWindow::refresh();
    plate.showIcon(channel());
}

#include "moc_channelwindow.cpp"
