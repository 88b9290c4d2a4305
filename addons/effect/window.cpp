/*
 * Shows one effect unit in a form and keeps the form in step with the memory. The controls are
 * joined once at construction, while names, notifiers and patches are attached when setChannel
 * gets its first usable unit. From then on look reads the unit's state and derives the view from
 * it, and refresh adds what must follow a change of unit. What the user chooses goes to the memory
 * or to the remembered page choice, and a new arrangement then shows the result. An effect's own
 * editor page is opened by a deferred call, which ends in another arrangement.
 */
#include "addons/effect/window.h"

#include "addons/common/librarybutton.h"
#include "memapi/imemapixtnd.h"
#include "memapi/nameobserver.h"
#include "memapi/vocabulary.h"
#include "platform/pages.h"
#include "platform/services.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/popup.h"
#include "widgets/graphs/pixmapmeter.h"

#include <QProgressBar>

#include <map>

using namespace effects;

namespace {

// Stays the kind of a window that follows the selection; entryChosen replaces it in a locked one.
// The memory is asked with kind - 1, so 8 here.
constexpr int followingKind = 9;

// Which page was last chosen for a type in a unit; in all windows, until the program ends.
std::map<std::pair<int, int>, bool> secondPageChosen;
// Without an earlier choice the answer is true, so a type's own page comes to the front as soon as
// it exists. Searching with find adds no entry for types that are merely looked at.
bool showsSecondPage(const EffectState& state) {
    const auto chosen = secondPageChosen.find({state.unit, state.type});
    return chosen == secondPageChosen.end() || chosen->second;
}

QString progressStyle() {
    return QString("QProgressBar { background: %1; border: 1px solid %2; border-radius: 2px; }"
                   "QProgressBar::chunk { background: %3; }")
        .arg(theme::well.name(), theme::hairline.name(), theme::alert.name());
}

} // namespace

EffectEditor::EffectEditor(AddOn& addOn, bool locked)
    : RackWindow(addOn, form, locked)
    , kind(followingKind) {
    setEnabled(!locked); // until it has a unit
    joinControls();
}

void EffectEditor::joinControls() {
    for (int number = 1; number <= dialCount; ++number)
        connect(ui.get<CDial>("dial_group_%1", number), &CDial::pixmapValueChange,
                ui.get<QLabel>("parm_disp_%1", number), &QLabel::setPixmap);
    // The reverb time that the first dial shows depends on the size of the room.
    auto* first = ui.get<CDial>("dial_group_1");
    first->setfxValueTransform(true);
    // The notifier's value isn't used: it is only the cue for the dial to work out its picture
    // again.
    connect(&roomSize, &CSimpleNotifier::valueChanged, first,
            [first] { first->process(nullptr, MemOperation::Refresh, 0); });
    connect(&progress, &CSimpleNotifier::valueChanged, this, &EffectEditor::showProgress);
    ui.get<QProgressBar>("FrzprogressBar")->setStyleSheet(progressStyle());

    connect(ui.get<CPopup>("effect_type"), &CPopup::rawSelectionChanged, this, &EffectEditor::chooseType);
    connect(ui.get<COnOffButton>("page_button"), &QAbstractButton::toggled, this, &EffectEditor::choosePage);
    connect(ui.get<COnOffButton>("tap_tempo"), &QAbstractButton::pressed, this, &EffectEditor::tap);
    using Freeze = IMemAPIxtnd::Freeze;
    // The inner lambda copies what it captures, because the connection outlives this call and its
    // arguments. The channel is asked for at each press, so the action reaches the unit shown at
    // that moment.
    const auto freeze = [this](const char* button, auto signal, Freeze action) {
        connect(ui.get<COnOffButton>(button), signal, this, [=, this] {
            if (hasUnit()) boundMemory()->MAPI_xtnd(nullptr)->MAPI_freeze(channel(), action);
        });
    };
    freeze("recButton", &QAbstractButton::pressed, Freeze::Record);
    freeze("playButton", &QAbstractButton::pressed, Freeze::Play);
    freeze("playButton", &QAbstractButton::released, Freeze::Stop);

    auto* library = ui.get<COnOffButton>("library_button");
    // The rack number is worked out when it is asked for, so it stays right after the window has
    // moved to another unit.
    new NSLibraryCommon::libHelper(
        *library, addOn().services(), [] { return NSLibraryCommon::Effects; },
        [this] { return channel() + kFirstEffectRack; });
    library->setEnabled(!locked); // it recalls into the selected unit

    using enum RackPatchBinding::Direction;
    // The side is 0 for left and 1 for right. The bindings gathered here are attached later, in
    // setChannel, and get their rack in bindRack.
    const auto patch = [this](const char* popup, const char* name, RackPatchBinding::Direction way,
                              int side) {
        patches.push_back(new RackPatchBinding(*this, *ui.get<CPopup>(popup), *ui.get(name), way,
                                               RackPatchBinding::Effect, side));
    };
    patch("leftInputChMenu", "inputLName", Input, 0);
    patch("rightInputChMenu", "inputRName", Input, 1);
    patch("leftOutputChMenu", "outputLName", Output, 0);
    patch("rightOutputChMenu", "outputRName", Output, 1);
}

// ---- The unit

void EffectEditor::memoryAttached(IMemAPI&) {
    if (locked) return; // until it is told its unit
    setChannel(selectedSide() / 2);
}

// Each unit counts as two sides: unit 2 gives 4, which memoryAttached halves to 2 again. A
// selection outside 0 to 3 is held at the nearest unit.
int EffectEditor::selectedSide() const {
    return 2 * std::clamp(valueAt(*memory(), "kBackupKeySelect/kKeySelectEff"), 0, unitCount - 1);
}

void EffectEditor::setChannel(int unit) {
    if (!memory() || unit < 0 || unit >= unitCount) return;
    // Once a memory is bound, another unit only has to be followed. Going on from here would
    // create a second name observer and attach the patches again.
    if (hasUnit()) {
        if (unit != channel()) follow(unit);
        return;
    }
    const MemLocker lock(*memory());
    constexpr int titleLength = 16;
    auto* title = ui.get<CLabelDisplay>("effect_name_display");
    connect(new TNameObserver(title, "FEkEffect/kTitle1", titleLength),
            qOverload<const QString&>(&TNameObserver::nameChange), title,
            [title](const QString& name) { title->setText(name.trimmed()); });
    roomSize.setNamedAddress("FEkEffect/kEffectParam6");
    progress.setNamedAddress("FEkBackupEffect/kEffectRecTimer");
    setEnabled(true);
    for (RackPatchBinding* patch : patches) patch->attach(*memory());
    bind(*memory(), unit);
}

// Entries count from 1 and racks from 0, so unit 2 has the entry kFirstEffectRack + 3. The kind is
// stored before setChannel, so that whatever is arranged from there on already uses it.
void EffectEditor::entryChosen(int entry) {
    if (!locked) return;
    kind = entry;
    if (!hasUnit()) setChannel(entry - 1 - kFirstEffectRack);
    if (hasUnit()) arrange();
}

// Patches and the levels at them belong to the rack that holds the unit.
void EffectEditor::bindRack() {
    // The unit's place among all racks, in contrast to channel(), which counts effect units from
    // 0.
    const int rack = channel() + kFirstEffectRack;
    for (const char* frame : {"input_Meter", "output_Meter"})
        boundMemory()->MAPI_bindChannel(ui.get(frame), rack);
    for (CPixmapMeter* meter : findChildren<CPixmapMeter*>()) boundMemory()->MAPI_bindChannel(meter, rack);
    for (RackPatchBinding* patch : patches) patch->setRack(rack);
}

// ---- What it shows

forms::View EffectEditor::look(FollowedValues& values) {
    IMemAPI& api = *boundMemory();
    state = readState(api, values, channel());
    const std::vector<int> patchedNow{
        channel(), values.value("kRackMount/kRackMountType", channel() + kFirstEffectRack),
        locked ? 0 : values.value("kBackupKeySelect/kKeySelectGEQ", 0)}; // the user has gone elsewhere
    // The result is dropped: the value is read to be followed, as the selection decides where the
    // window goes.
    values.value("kBackupKeySelect/kKeySelectEff", 0);
    // Stores the new values and compares the old ones with them. The list starts empty, so the
    // first look emits the signal too.
    if (std::exchange(patchState, patchedNow) != patchedNow) Q_EMIT closePatchConfirmDialog();

    constexpr ParameterNamed type = "kEffect/kEffectType";
    PageId associated;
    const Result found = api.MAPI_getAssociatedEditor(type.element, type.parameter, short(kind - 1),
                                                      state.program, associated.classId, associated.entry);
    // Pages of effects that don't work close themselves.
    const bool works = values.value("kEffect/kEffectUtility", channel());
    // An entry of 0 stands for no page, which is also what an effect that doesn't work gets.
    wantedPage = works && succeeded(found) && associated.entry > 0 ? associated : PageId();
    // Until the deferred call has run, hasPage() is false and the view below shows the first page.
    if (wantedPage.entry && !hasPage()) openPageSoon.request();
    forms::View view = derive(state, {hasPage(), showsSecondPage(state)});
    for (const RackPatchBinding* patch : patches) patch->offer(view, values.isModel48());
    return view;
}

void EffectEditor::refresh() {
    const MemLocker lock(*boundMemory());
    // Kept beforehand, because arranging overwrites state. It starts as -1, so the first refresh
    // binds the rack for any unit.
    const int before = state.unit;
    RackWindow::refresh();
    if (state.unit != before) bindRack();
    QString name;
    IMemAPIxtnd& effects = *boundMemory()->MAPI_xtnd(nullptr);
    effects.MAPI_rackEffectName(channel(), &name);
    // A rack without a name of its own, or with blanks only, shows the name of the loaded type.
    if (name.trimmed().isEmpty()) effects.MAPI_effectTypeName(&name, state.type);
    ui.get<CPopup>("effect_type")->setText(' ' + name.trimmed());
}

// Loads the preset of a type, unless it is loaded already.
void EffectEditor::chooseType(int program) {
    // Filling the popup during an arrangement can report a selection too, and that must not load
    // anything.
    if (arranging() || !hasUnit()) return;
    arrange(); // whatever comes of it, the popup shows what is loaded
    IMemAPIxtnd& effects = *boundMemory()->MAPI_xtnd(nullptr);
    // The list counts from 0 and the library from 1, so program 0 is entry 1.
    const int entry = program + 1;
    QObject* preset = nullptr;
    if (effects.MAPI_libraryInfo(kEffectLibrary, entry, &preset, nullptr, false, 0) != S_OK || !preset)
        return;
    // Held over both the comparison and the recall, so that the type can't change between them.
    const MemLocker lock(effects);
    const int loaded = valueAt(effects, "kEffect/kEffectType", channel());
    if (preset->property("lib_type").toInt() != loaded) effects.MAPI_recallEffectLibrary(entry, channel());
}

// ---- The second page

void EffectEditor::choosePage(bool second) {
    if (arranging() || !hasUnit()) return;
    secondPageChosen[{state.unit, state.type}] = second;
    arrange();
}

// Not while the window is arranged: opening another one takes its time, and the memory's lock.
void EffectEditor::openPage() {
    auto* services = dynamic_cast<IPageServices*>(addOn().services());
    // Asked again, since the wish may have gone or been met between the request and this call.
    if (!services || !wantedPage.entry || hasPage()) return;
    // A copy, because wantedPage may change while the page is opening; openedPage must name what
    // was really opened.
    const PageId wanted = wantedPage;
    QWidget& parent = *ui.get("addonPage");
    QWidget* opened = nullptr;
    if (services->CS_openPage(wanted.classId, wanted.entry, &parent, &opened) != S_OK || !opened) return;
    // The end of a page that has been replaced must no longer arrange this window.
    if (page && page != opened) page->disconnect(this);
    page = opened;
    openedPage = wanted;
    opened->move((parent.width() - opened->width()) / 2, (parent.height() - opened->height()) / 2);
    {
        // The page is given the unit's number first. bindRack then searches the meters again,
        // since the page may have brought some, and gives them the rack's number.
        const MemLocker lock(*boundMemory());
        boundMemory()->MAPI_bindChannel(opened, channel());
        bindRack();
    }
    opened->show();
    // Pages close themselves when the type changes, and it may have changed back by then.
    connect(opened, &QObject::destroyed, this, [this] { arrange(); });
    arrange();
}

// ---- Tempo and freeze

void EffectEditor::tap() {
    // The first tap only starts the clock and passes 0, for which TapTempo gives no tempo. A
    // second tap 500 ms later gives 60000 / 500 = 120.
    const qint64 pause = sinceTap.isValid() ? sinceTap.restart() : (sinceTap.start(), 0);
    const std::optional<int> beats = tempo.tap(pause);
    if (beats) ui.get<CDial>("tempo_dial")->acceptNum(*beats);
}

void EffectEditor::showProgress(int position) {
    constexpr int full = 0x1FFFF, doubleRate = 88200;
    const bool twice = memory()->MAPI_samplingRate(nullptr) >= doubleRate;
    auto* bar = ui.get<QProgressBar>("FrzprogressBar");
    // The maximum is 131071, or 262143 from 88200 Hz on. It is set before the value, because a
    // progress bar ignores values outside its range.
    bar->setMaximum(twice ? 2 * full + 1 : full);
    bar->setValue(position);
}
