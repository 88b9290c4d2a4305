#include "addons/master/window.h"

#include "addons/common/singleclick.h"
#include "addons/common/windowids.h"
#include "addons/master/online.h"
#include "addons/master/syncdialog.h"
#include "memapi/channels.h"
#include "memapi/imemapixtnd.h"
#include "platform/preferences.h"
#include "platform/services.h"
#include "utilities/entryquestion.h"
#include "utilities/userdialogs.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/popup.h"

#include <QMouseEvent>
#include <QPointer>

#include <algorithm>

namespace {

constexpr int sceneBlinking = 500; // ms

constexpr struct {
    const char* key;
    const GUID& classId;
    int entry;
} overviews[] = {
    {"ch1_16_btn", CLSID_InputLayerOverview, 1},
    {"ch17_32_btn", CLSID_InputLayerOverview, 2},
    {"ch33_48_btn", CLSID_InputLayerOverview, 3},
    {"stin_btn", CLSID_StereoInOverview, 1},
    {"mix_btn", CLSID_MixOverview, 1},
    {"mtrix_btn", CLSID_MatrixOverview, 1},
    {"stereo_btn", CLSID_StereoMonoOverview, 1},
    {"dca_btn", CLSID_DCAOverview, 1},
};

QString sceneText(int scene) {
    return SceneBrowser::valid(scene) ? QString::asprintf(" %03d ", scene) : QString(" Ud ");
}

} // namespace

MasterEditor::MasterEditor(AddOn& addOn)
    : ChannelWindow(addOn, form, {"ch_icon_popup", "ch_label", "ch_prev_btn", "ch_next_btn"})
    , sceneTitle(new CNameEditor(ui.get("sceneFrame"), "sceneTitle")) {
    ui.get<CPopup>("ch_icon_popup")->setRightPopup(true);
    ui.get<CLabelDisplay>("scene_label")->setUpdateInterval(sceneBlinking);
    for (const auto& [key, way] : {std::pair("scene_prev_btn", -1), {"scene_next_btn", 1}}) {
        auto* const arrow = ui.get<QAbstractButton>(key);
        connect(arrow, &QAbstractButton::pressed, this, [this, way = way] { browse(way); });
        arrow->installEventFilter(this);
    }
    onClick("online_offline_btn", [this](bool on) { doOnline(on); });
    onClick("resync_btn", [this] { openSyncDialog(this->addOn()); });
    onClick("scene_recall_btn", [this] { doRecallScene(); });
    onClick("scene_store_btn", [this] { doStoreScene(); });
    for (const char* key : {"online_offline_btn", "scene_recall_btn", "scene_store_btn"})
        new SingleClick(*ui.get(key));
    sceneTitle->setGeometry(ui.get("scene_name")->geometry());
    sceneTitle->setMaxLength(16);
    sceneTitle->setHideMode(true);
    sceneTitle->setUsePopupMenuMode(true);
    sceneTitle->hide();
    connect(sceneTitle, &CNameEditor::acceptEdit, this, &MasterEditor::giveTitle);
    for (const auto& overview : overviews)
        onClick(overview.key, [this, &overview] {
            if (IClientServices* services = this->addOn().services())
                services->CS_openEditor(overview.classId, overview.entry, nullptr, nullptr, true);
        });
}

void MasterEditor::memoryAttached(IMemAPI& api) {
    for (const int part : FollowedValues::sceneParts)
        CSimpleNotifier::Create(api, this, channels::code(part) + "kBackupLibrary/kLibEditFlag", 0,
                                SLOT(handle_editFlag()));
    currentScene.setNamedAddress("00kBackupLibrary/kLibLast");
    api.MAPI_bindProxy(&currentScene, 0);
    scenes = SceneBrowser(&api);
    connect(&currentScene, &CSimpleNotifier::valueChanged, this, &MasterEditor::showCurrentScene);
    api.MAPI_signalSlot(SIGNAL(onlineChanged(bool)), this, SLOT(handle_onlineChanged(bool)), true);
    api.MAPI_signalSlot(SIGNAL(libRecalled(int, int, int)), this, SLOT(handle_libRecalled(int, int, int)),
                        true);
    api.MAPI_signalSlot(SIGNAL(libAttrChanged(int, int, int)), this,
                        SLOT(handle_libAttrChanged(int, int, int)), true);
    api.MAPI_signalSlot(SIGNAL(synchronized()), this, SLOT(handle_synchronized()), true);
    ChannelWindow::memoryAttached(api);
}

// ---- The looks

forms::View MasterEditor::look(FollowedValues& values) {
    const bool model48 = values.isModel48();
    const QObject* const entry = scene(scenes.shown());
    const auto is = [entry](const char* property) { return entry && entry->property(property).toBool(); };
    const bool fixed = is("lib_read_only"), locked = is("lib_protect");

    forms::View view;
    view.selections["channelSelectPopup"] = channel();
    view.choices["channelSelectPopup"] = ChannelPlate::choices(model48);
    view.shown["ch33_48_btn"] = view.shown["ch33_48_text"] = model48;
    view.on["online_offline_btn"] = isLinked(*memory());
    view.enabled["resync_btn"] = consoleAnswers(*memory());
    view.texts["scene_label"] = sceneText(scenes.shown());
    const bool isCurrent = !scenes.browsing() && !scenes.movedTo();
    const char* const title = isCurrent ? "lib_live_title" : "lib_title";
    view.texts["scene_name"] = !isCurrent && is("lib_only_there") ? kEntryIsOnlyThere
                               : entry                            ? entry->property(title).toString()
                                                                  : QString();
    view.words["scene_state"] = !isCurrent;
    view.words["scene_lock_state"] = fixed ? 0 : locked ? 1 : 2;
    view.words["scene_edit_state"] = values.isSceneEdited() ? 0 : 1;
    view.shown["scene_store_btn"] = entry && !fixed && !locked;
    view.shown["scene_recall_btn"] = is("lib_valid") || (is("lib_only_there") && isLinked(*memory()));
    return view;
}

void MasterEditor::refresh() {
    ChannelWindow::refresh();
    auto* number = ui.get<CLabelDisplay>("scene_label");
    if (scenes.browsing() != number->isBlinking())
        scenes.browsing() ? number->timerStart() : number->timerStop();
}

// ---- The link

void MasterEditor::doOnline(bool on) {
    const QPointer self(this);
    if (memory())
        consoleAnswers(*memory()) ? switchOnlineByHand(addOn(), on) : tellThatNoneAnswers(*memory());
    if (self) arrange(); // the key shows the link, not what was clicked
}

// ---- Scenes

void MasterEditor::showCurrentScene() {
    if (!scenes.browsing()) scenes.giveUp();
    arrange();
}

// The current scene's number may be that of the one before, when scenes have moved meanwhile.
void MasterEditor::handle_libRecalled(int kind, int, int) {
    if (kind == kSceneLibrary) showCurrentScene();
}

void MasterEditor::handle_libAttrChanged(int kind, int, int) {
    if (kind == kSceneLibrary) arrange();
}

// The user has just replaced all scenes.
void MasterEditor::handle_synchronized() { showCurrentScene(); }

void MasterEditor::browse(int by) {
    scenes.step(by);
    ui.get<CLabelDisplay>("scene_label")->timerStop(); // each number is seen, then blinks
    refresh();                                         // at once, however fast one steps
}

// With Control, both arrows lead back to the current scene.
bool MasterEditor::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonDblClick)
        return ChannelWindow::eventFilter(watched, event);
    const auto& press = static_cast<const QMouseEvent&>(*event);
    if (press.button() != Qt::LeftButton || !(press.modifiers() & Qt::ControlModifier)) return false;
    scenes.giveUp();
    arrange();
    return true;
}

QObject* MasterEditor::scene(std::optional<int> number) const {
    QObject* entry = nullptr;
    if (number) memory()->MAPI_libraryInfo(kSceneLibrary, *number, &entry, nullptr, false, 0);
    return entry;
}

std::optional<Held> MasterEditor::chosenScene(EntryAct act, int preference, const QString& question) {
    if (!memory()) return {};
    IPrefsQuery* const preferences = memory()->MAPI_prefs();
    const bool isAnother = scenes.isAnother(), isGone = scenes.isGone();
    const std::optional<int> movedTo = scenes.movedTo();
    if (isAnother) scenes.giveUp();
    if (isGone) {
        arrange();
        UserDialogs::current().fail(this, "TALVO V2", kEntryIsGone);
        return {};
    }
    const int number = scenes.shown();
    QString text = question.arg(QString::asprintf("Scene Memory #%03d", number));
    if (movedTo.value_or(-1) >= 0)
        text += QString::asprintf("\n\nThe scene that sounds is #%03d now.", *movedTo);
    const Held chosen = scenes.chosen();
    const auto place = [&]() -> std::vector<LibraryPlace> {
        const MemLocker lock(*memory());
        const QObject* const now = scene(chosen.place());
        if (!now) return {};
        return {{now->property("lib_index_buffer").toInt(), now->property("lib_buffer").toByteArray(),
                 now->property("lib_title").toString(), now->property("lib_unsure").toBool(),
                 now->property("lib_missing").toBool(), now->property("lib_title_there").toString(),
                 now->property("lib_new_there").toBool(), now->property("lib_only_there").toBool()}};
    };
    const auto holdsData = [](const LibraryPlace& each) { return !each.record.isEmpty(); };
    const bool wanted = (preferences && preferences->PQ_get(preference).toInt()) ||
                        (isAnother && std::ranges::any_of(place(), holdsData));
    const auto mix = [&] { return act == EntryAct::StoreMix ? mixThere(*memory()) : MixThere(); };
    if (!confirmEntryAct(this, act, text, wanted, place, mix)) return {};
    return chosen;
}

void MasterEditor::doRecallScene() {
    if (const auto chosen = chosenScene(EntryAct::Recall, preference::ConfirmRecall, "Recall from %1?"))
        act(*chosen, "lib_recall_lib", 1);
}

void MasterEditor::doStoreScene() {
    const auto chosen = chosenScene(EntryAct::StoreMix, preference::ConfirmStore, "Store to %1?");
    if (!chosen || !act(*chosen, "lib_store", 1)) return;
    const QObject* const stored = scene(storedScene.place());
    if (!stored || stored->property("lib_only_there").toBool() || // and is still to come
        !stored->property("lib_title").toString().trimmed().isEmpty())
        return;
    sceneTitle->clear();
    sceneTitle->focusIn();
}

void MasterEditor::giveTitle() {
    if (!memory() || sceneTitle->text().isEmpty()) return;
    if (storedScene.isOverwritten())
        UserDialogs::current().fail(this, "TALVO V2", kEntryIsAnother);
    else
        act(storedScene, "lib_title", sceneTitle->text(), true);
}

// The scene list's UNDO takes back this and nothing before it.
bool MasterEditor::act(const Held& chosen, const char* property, const QVariant& value, bool goesOn) {
    QString fault = kEntryIsGone;
    {
        const MemLocker lock(*memory()); // or it might go elsewhere meanwhile
        const std::optional<int> place = chosen.place();
        if (QObject* const entry = scene(place)) {
            IMemAPIxtnd* const extended = memory()->MAPI_xtnd(nullptr);
            if (extended && !goesOn) extended->MAPI_refreshLibraryInfo(kSceneLibrary);
            entry->setProperty(property, value);
            fault = entry->property("lib_recallstoreerr").toString();
            storedScene = Held(*memory(), Marks::ofEntries(kSceneLibrary), *place);
        }
    }
    arrange();
    if (!fault.isEmpty()) UserDialogs::current().fail(this, "TALVO V2", fault);
    return fault.isEmpty();
}

#include "moc_window.cpp"
