/*
 * Runs the window of one reverb: it connects zoom, graph and drawer, keeps the number of its
 * owner, and closes itself once the effect it edits is gone. The type to compare with is looked up
 * when the memory is attached, and the owner comes from the chosen entry or from saved data.
 */
#include "addons/reverb/window.h"

#include "memapi/imemapixtnd.h"
#include "widgets/controls/animation.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/pixmapswitcher.h"
#include "widgets/controls/pulldownmenu.h"
#include "widgets/controls/textslider.h"
#include "widgets/graphs/effects/reverbgraph.h"

namespace {

constexpr int lockedOwners = 8;

}

ReverbEditor::ReverbEditor(AddOn& addOn, const ReverbPage& page)
    : Panel(nullptr, page.form.name)
    , EditorFace(addOn)
    , page(page)
    , ui(forms::stencilOf(page.form).build(*this)) {
    setWindowTitle(page.form.title);
    setFixedSize(page.form.size);
    joinZoom();
    joinDrawer();
    type.setNamedAddress("FEkEffect/kEffectType");
    utility.setNamedAddress("FEkEffect/kEffectUtility");
    roomSize.setNamedAddress("FEkEffect/kEffectParam6");
    for (const CSimpleNotifier* notifier : {&type, &utility})
        connect(notifier, &CSimpleNotifier::valueChanged, this, &ReverbEditor::closeIfReplaced);
    // The same setting is a longer time in a larger room.
    connect(&roomSize, &CSimpleNotifier::valueChanged, this,
            [this] { get<CTextSlider>("ParamReverbTime")->forceUpdate(); });
}

// The menu has the zoom; the graph follows it, and moves it while it zooms by itself.
void ReverbEditor::joinZoom() {
    auto* menu = get<CPullDownMenu>("ZoomPDMenu");
    auto* graph = get<CReverbGraph>("ReverbGraph");
    connect(menu, &CPullDownMenu::valueChanged, graph, &CReverbGraph::setZoom);
    connect(graph, &CReverbGraph::zoomUpdated, menu, &CPullDownMenu::indexChanged);
    connect(get<COnOffButton>("IncZoomTgl"), &QAbstractButton::pressed, menu, &CPullDownMenu::incMenu);
    connect(ui.get<COnOffButton>(page.decrease), &QAbstractButton::pressed, menu, &CPullDownMenu::decMenu);
    connect(get<COnOffButton>("AutoZoomButton"), &QAbstractButton::toggled, graph,
            &CReverbGraph::setAutoZoom);
    // Both are set outright, so the graph gets its first zoom even if the menu reports no change.
    menu->indexChanged(page.zoom);
    graph->setZoom(page.zoom);
}

void ReverbEditor::joinDrawer() {
    auto* drawer = get<CAnimMenu>("AnimMenu");
    auto* label = get<CPixmapSwitcher>("OpenCloseLabel");
    connect(get<COnOffButton>("AnimDial"), &QAbstractButton::pressed, drawer, &CAnimMenu::startAnimation);
    connect(drawer, &CAnimMenu::showMenu, get("Params"), &QWidget::setVisible);
    // Picture 0 invites to show the parameters and picture 1 is the heading of the open drawer.
    connect(drawer, &CAnimMenu::stateChanged, label,
            [=] { label->setCurrentImage(drawer->getClosed() ? 0 : 1); });
    get("Params")->hide();
}

void ReverbEditor::setDrawerOpen(bool open) { get<CAnimMenu>("AnimMenu")->setOpen(open); }

void ReverbEditor::memoryAttached(IMemAPI& api) {
    unsigned number = 0;
    ownType = api.MAPI_xtnd(nullptr)->MAPI_effectTypeIndex(page.form.name, &number, nullptr);
    setDrawerOpen(true);
}

void ReverbEditor::entryChosen(int entry) {
    // Undoes the numbering of the add-on: entry 11 gives owner 1. The title is extended only the
    // first time, since a second call would append the unit again.
    owner = (entry - 1) % reverbOwners;
    if (std::exchange(named, true)) return;
    // Owners wrap after eight, so owner 8 is shown as Unit 1, like owner 0.
    setWindowTitle(tr("%1 [Unit %2] [Locked]").arg(windowTitle()).arg(owner % lockedOwners + 1));
}

Result ReverbEditor::getPrivateData(QVariant* data) {
    if (data) *data = owner;
    return S_OK;
}

Result ReverbEditor::setPrivateData(const QVariant& data) {
    const int saved = data.toInt();
    // Anything that is no number from 0 to 8 leaves the owner as it was.
    if (data.canConvert<int>() && saved >= 0 && saved < reverbOwners) owner = saved;
    return S_OK;
}

void ReverbEditor::closeIfReplaced() {
    // Until both values can be read, a comparison would mean nothing. Deletion waits for the event
    // loop, because this runs inside a signal of a notifier that belongs to the window.
    if (isHidden() || !type.memAPIReady() || !utility.memAPIReady()) return;
    if (type.getValue() != ownType || utility.getValue() == 0) deleteLater();
}
