#include "addons/selectedChannel/window.h"

#include "addons/common/channels.h"
#include "addons/common/librarybutton.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/searchablepopup.h"
#include "memapi/imemapixtnd.h"
#include "memapi/nameobserver.h"
#include "utilities/userdialogs.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/forms/addresses.h"
#include "widgets/graphs/eqcurve.h"

#include <QScopedValueRollback>

using namespace selected;

namespace {

// Frequencies are typed in hertz.
class PlainHertz : public CLabelDisplay::CEditTextPreprocessor {
    void preprocess(QString& text, QString& format) override {
        const auto unit = text.indexOf("kHz");
        if (unit < 0) return;
        format = "%.0f";
        text = QString::number(text.left(unit).toDouble() * 1000, 'f', 0);
    }
};

// Calls `use` for every widget of which a part of the view says something else than before.
template <class Value, class Use>
void forChanged(const QHash<QString, Value>& now, const QHash<QString, Value>& before, const Use& use) {
    for (const auto& [object, value] : now.asKeyValueRange()) {
        const auto old = before.constFind(object);
        if (old == before.constEnd() || *old != value) use(object, value);
    }
}

void givePicture(QWidget& widget, const QString& name) {
    for (const char* property : {"combinedImage", "thumbImage", "meterImage"})
        if (widget.metaObject()->indexOfProperty(property) >= 0)
            widget.setProperty(property, art::pixmap(name));
}

} // namespace

selectedChannel::selectedChannel(AddOn& addOn, bool locked)
    : EditorFace(addOn)
    , locked(locked)
    , ui(buildForm(*this)) {
    setObjectName("selectedChannel");
    setFocusPolicy(Qt::ClickFocus); // or a new window would give the keys to its first dial
    if (locked) setWindowTitle(tr("%1 [Locked]").arg(windowTitle()));
    joinControls();
    addLibraryButtons();
}

void selectedChannel::joinControls() {
    auto* icon = ui.get<CPopup>("ch_popup");
    auto* name = ui.get<CNameEditor>("ch_name");
    icon->setLabelContains(ui.get("NameEditLabel")->geometry());
    connect(icon, qOverload<int>(&CPopup::selectionChanged), this, &selectedChannel::showIcon);
    name->setHideMode(true);
    name->setUsePopupMenuMode(true);
    name->setTrancateMode(CNameEditor::BothEnds);
    name->hide();

    ui.get<CEqCurve>("Equalizer")->setHandleImage(art::pixmap("talvo_slch_bal_eq"));
    for (int band = 1; band <= 4; ++band)
        ui.get<CLabelDisplay>("eqF_%1Display", band)->setEditTextPreprocessor(std::make_unique<PlainHertz>());

    connect(ui.get<COnOffButton>("ChannelPrev"), &QAbstractButton::pressed, this, [this] { step(-1); });
    connect(ui.get<COnOffButton>("ChannelNext"), &QAbstractButton::pressed, this, [this] { step(1); });
    connect(ui.get<CPopup>("channelSelectPopup"), &CPopup::rawSelectionChanged, this, [this](int chosen) {
        if (!arranging) setchannel(chosen);
    });
    connect(ui.get<CPopup>("gateTypePopup"), &CPopup::rawSelectionChanged, this,
            [this](int type) { recallDynamics(type, 0); });
    connect(ui.get<CPopup>("compTypePopup"), &CPopup::rawSelectionChanged, this,
            [this](int type) { recallDynamics(type, 1); });
}

void selectedChannel::addLibraryButtons() {
    using namespace NSLibraryCommon;
    const auto add = [this](const char* button, libHelper::Page page, libHelper::Opened opened = {}) {
        new libHelper(*ui.get<COnOffButton>(button), addOn().services(), std::move(page), std::move(opened));
    };
    const auto isInput = [this] { return bool(channels::kindOf(current) & channels::Inputs); };
    const auto dynamics = [] { return Dynamics; };
    const auto processor = [](int number) {
        return [number](QWidget& library) {
            setPropertyInside(library, "page_Dynamics/Library list window", "dynamicsId", number);
        };
    };
    add("csLibraryButton", [=] { return isInput() ? InputChannels : OutputChannels; });
    add("eqLibraryButton", [=] { return isInput() ? InputEqualizers : OutputEqualizers; });
    add("gateLibraryButton", dynamics, processor(0));
    add("compLibraryButton", dynamics, processor(1));
}

void selectedChannel::memoryAttached(IMemAPI& api) {
    TNameObserver::CreateAndConnect(
        ui.get<CNameEditor>("ch_name"),
        forms::eachKind("kNameInputChannel/kNameShort1", "kNameMixModule/kNameShort1",
                        "kNameMatrixModule/kNameShort1", "kNameStereoOutModule/kNameShort1"),
        true, 2, true);
    selection.setNamedAddress("00kBackupKeySelect/kKeySelectSelCh");
    api.MAPI_bindProxy(&selection, 0);
    follow(selection.getValue());
    if (!locked) connect(&selection, &CSimpleNotifier::valueChanged, this, &selectedChannel::follow);
    // The controls first learn of the memory here, which the patch popups need for their choices.
    refresh();
    addPatches(api);
}

void selectedChannel::addPatches(IMemAPI& api) {
    using namespace ::patches;
    using namespace NSPatchCommon;
    const auto add = [&](const char* name, std::vector<PatchRun> runs, int offset, const PatchKind& kind) {
        auto* popup = ui.get<CPopup>(name);
        auto* search = new CSearchablePopup(*popup, std::move(runs), offset);
        search->setMemAPI(api);
        search->showValue(current);
        new PatchConfirm(api, *this, kind, *popup, search);
        patches.push_back(search);
    };
    add("DirectPopup", {omniOutputs, slotOutputs}, 31, directOut);
    add("insertOutInPopup", {slotOutputs, rackInputs}, 79, insertOut);
    add("insertOutOutPopup", {slotOutputs, rackInputs}, 71, insertOut);
    add("csOutPatchPopup", {omniOutputs, slotOutputs, rackInputs, digitalOutputs}, -55, outputPatch);
    new PatchConfirm(api, *this, inputPatch, *ui.get<CPopup>("csInPatchPopup"));
    new PatchConfirm(api, *this, insertIn, *ui.get<CPopup>("insertInPopup"));
}

// ---- The channel

Result selectedChannel::getPrivateData(QVariant* data) {
    if (locked && data) *data = current;
    return S_OK;
}

Result selectedChannel::setPrivateData(const QVariant& data) {
    if (locked && data.isValid()) postToGui(this, [this, channel = data.toInt()] { setchannel(channel); });
    return S_OK;
}

void selectedChannel::setchannel(int channel) {
    if (!memory() || !channels::exists(channel, isModel48(*memory()))) return;
    locked ? follow(channel) : selection.setValue(channel);
}

void selectedChannel::follow(int channel) {
    if (!channels::valid(channel)) return;
    current = channel;
    arrange.request();
}

void selectedChannel::step(int by) {
    if (memory()) setchannel(channels::stepped(current, by, isModel48(*memory())));
}

void selectedChannel::recallDynamics(int type, int processor) {
    if (arranging || !memory()) return;
    IMemAPIxtnd* const extended = memory()->MAPI_xtnd(nullptr);
    if (extended && succeeded(extended->MAPI_recallDynamicsLibrary(type, short(current), short(processor))))
        return;
    // The type is still the old one: show it again, once the popup has closed.
    arrange.request();
    postToGui(this, [this] {
        UserDialogs::current().warn(this, {}, tr("The type of this processor can't be changed now."));
    });
}

// ---- The view

void selectedChannel::refresh() {
    // Another console may have fewer channels.
    if (const bool model48 = isModel48(*memory()); !channels::exists(current, model48))
        current = channels::stepped(current, 1, model48);
    const bool moved = current != shownChannel;
    if (moved) Q_EMIT closePatchConfirmDialog();
    const MemLocker lock(*memory());
    const QScopedValueRollback quiet(arranging, true);
    if (moved) showChannel();
    apply(derive(readState(*memory(), values, current, locked)), moved);
    showIcon();
}

void selectedChannel::showChannel() {
    for (CPopup* popup : findChildren<CPopup*>()) popup->cancel();
    QString name;
    memory()->MAPI_valueText(0, 23, &name, nullptr, current, 0, 0, 0);
    ui.get<QLabel>("channel_label")->setText(name);
    auto* editor = ui.get<CNameEditor>("ch_name");
    QPalette colours = editor->palette();
    colours.setColor(editor->backgroundRole(),
                     channels::kindOf(current) & channels::Inputs ? theme::inputName : theme::outputName);
    editor->setPalette(colours);
}

// Inputs and outputs have icons of different colours.
void selectedChannel::showIcon() {
    auto* icon = ui.get<CPopup>("ch_popup");
    const bool output = channels::kindOf(current) & channels::Outputs;
    icon->setCurrentImage(std::max(icon->currentSelection(), 0) * 2 + output);
}

void selectedChannel::apply(const View& view, bool moved) {
    bindControls(view, moved);
    forChanged(view.choices, shownView.choices, [&](const QString& object, const Choices& choices) {
        applyChoices(*ui.get<CPopup>(object), choices, !shownView.choices.contains(object));
    });
    for (const auto& [object, raw] : view.selections.asKeyValueRange())
        ui.get<CPopup>(object)->setRawSelection(raw);
    forChanged(view.words, shownView.words,
               [&](const QString& object, int row) { ui.get<StateDisplayWidget>(object)->setValue(row); });
    forChanged(view.pictures, shownView.pictures,
               [&](const QString& object, const QString& picture) { givePicture(*ui.get(object), picture); });
    forChanged(view.enabled, shownView.enabled,
               [&](const QString& object, bool enabled) { ui.get(object)->setEnabled(enabled); });
    // Last, and all of them: binding shows what it connects.
    for (const auto& [object, shown] : view.shown.asKeyValueRange())
        if (QWidget* widget = ui.get(object); widget->isHidden() == shown) widget->setVisible(shown);
    if (moved)
        for (CSearchablePopup* patch : patches) patch->showValue(current);
    shownView = view;
    shownChannel = current;
}

// Another channel binds all controls anew; otherwise only those are brought up to date whose meaning changed.
void selectedChannel::bindControls(const View& view, bool moved) {
    std::vector<TMemProxy*> outdated;
    forChanged(view.tables, shownView.tables, [&](const QString& object, int table) {
        auto* dial = ui.get<CDial>(object);
        dial->setTableId(table);
        outdated.push_back(dial);
    });
    forChanged(view.ranges, shownView.ranges,
               [&](const QString& object, int) { outdated.push_back(ui.get<CDial>(object)); });
    forChanged(view.onOffTexts, shownView.onOffTexts,
               [&](const QString& object, bool on) { ui.get<CDial>(object)->changeAltAddressMode(on); });
    forChanged(view.addresses, shownView.addresses, [&](const QString& object, const QString& address) {
        auto* proxy = dynamic_cast<TMemProxy*>(ui.get(object));
        proxy->setNamedAddress(address);
        if (address.isEmpty()) proxy->setMemAPIaddress(-1, -1, -1);
        if (!moved) memory()->MAPI_bindProxy(proxy, current);
        outdated.push_back(proxy);
    });
    if (moved)
        memory()->MAPI_bindChannel(this, current);
    else
        for (TMemProxy* proxy : outdated) proxy->process(nullptr, MemOperation::Refresh, 1);
}

void selectedChannel::applyChoices(CPopup& popup, const Choices& choices, bool first) {
    if (!choices.labels.isEmpty()) {
        popup.setTableId(0); // or its own table would take the labels' place
        popup.mappingsDelete();
        popup.setLabels(choices.labels);
    } else if (!first) {
        popup.forceDynamicListRecreation();
    }
    for (const auto& [low, high] : choices.removed) popup.removeMenuRange(low, high);
    popup.setSelectText(popup.currentRawSelection());
    popup.setGroupOverride(choices.groups);
    if (choices.width) popup.setLabelSize({choices.width, popup.labelSize().height()});
}

#include "moc_window.cpp"
