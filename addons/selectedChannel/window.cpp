#include "addons/selectedChannel/window.h"

#include "memapi/simplenotifier.h"

selectedChannel::selectedChannel(AddOn& addOn, bool locked)
    : EditorFace(addOn)
    , locked(locked)
    , ui(selected::buildForm(*this)) {
    if (locked) setWindowTitle(tr("%1 [Locked]").arg(windowTitle()));
}

void selectedChannel::memoryAttached(IMemAPI& api) {
    auto* selection = new CSimpleNotifier(this);
    connect(selection, &CSimpleNotifier::valueChanged, this, [this, &api](int channel) {
        for (QObject* child : children())
            if (child->isWidgetType()) api.MAPI_bindChannel(child, channel);
    });
    CSimpleNotifier::Create(api, this, "00kBackupKeySelect/kKeySelectSelCh", 0, nullptr, selection);
}

#include "moc_window.cpp"
