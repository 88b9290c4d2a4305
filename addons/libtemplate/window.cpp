#include "addons/libtemplate/window.h"

#include "addons/common/singleclick.h"
#include "addons/libtemplate/cells.h"
#include "addons/libtemplate/entryplate.h"
#include "addons/libtemplate/file.h"
#include "addons/libtemplate/pictures.h"
#include "memapi/imemapixtnd.h"
#include "memapi/livemark.h"
#include "platform/appserver.h"
#include "utilities/userdialogs.h"
#include "widgets/artwork/art.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/decoration.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/lists/pairedlist.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/pixmapswitcher.h"

#include <QBoxLayout>
#include <QEvent>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QSplitter>
#include <QTimer>

#include <algorithm>
#include <chrono>

using namespace library;

namespace {

constexpr std::chrono::milliseconds settling{750}; // many entries change at once
constexpr int sceneTitles = 184;                   // the width of their list
constexpr int lowestHalf = 164;                    // shows some rows

QWidget* words(const QString& text, QWidget* parent) {
    auto* label = new CTransLabel(parent);
    label->setText(text);
    label->setFont(theme::font(10.5));
    QPalette colours = label->palette();
    colours.setColor(label->foregroundRole(), theme::caption);
    label->setPalette(colours);
    return label;
}

// Keeps two scroll bars at the same place of one range.
void coupleBars(QScrollBar* one, QScrollBar* other) {
    const auto lead = [](QScrollBar* from, QScrollBar* to) {
        QObject::connect(from, &QScrollBar::valueChanged, to, &QScrollBar::setValue);
    };
    lead(one, other);
    lead(other, one);
}

QString reorder(CListWidgeItem& first, const CListWidge::Rows& from) {
    const MemLocker lock(*first.getMemAPI());
    QList<int> numbers;
    for (const CListWidgeItem* row : from) numbers << row->getLibIndex();
    auto& entry = static_cast<CLibTemplateListItem&>(first);
    first.listView()->goClearAllUndo(true);
    return entry.write("lib_order", QVariant::fromValue(numbers));
}

} // namespace

// ---- The widgets

CLibTemplate::CLibTemplate(AddOn& addOn, const Kind& kind)
    : EditorWindow(addOn, kind.number == kSceneLibrary ? "PatchEditorWindow" : "Library list window", "Scene",
                   {820, 540})
    , kind(kind)
    , changesSettle(new QTimer(this)) {
    addPictures();
    resize(843, 567);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(8, 8, 8, 8);
    layout->addLayout(makeTop()); // first, so that Shift+Tab leads from the console's list to the keys
    auto* halves = new QSplitter(isScenes() ? Qt::Vertical : Qt::Horizontal, this);
    halves->setHandleWidth(8);
    halves->setChildrenCollapsible(false);
    halves->addWidget(makeHalf(console, false));
    halves->addWidget(makeHalf(beside, true));
    halves->setStretchFactor(0, isScenes() ? 3 : 1);
    halves->setStretchFactor(1, isScenes() ? 2 : 1);
    halves->setSizes(isScenes() ? QList{300, 200} : QList{400, 400});
    layout->addWidget(halves, 1);

    changesSettle->setSingleShot(true);
    changesSettle->setInterval(settling);
    connect(changesSettle, &QTimer::timeout, this, &CLibTemplate::synchronized);
}

// Hiding ends what is being typed, while there still are lists that ask which keys may be used.
CLibTemplate::~CLibTemplate() { hide(); }

COnOffButton* CLibTemplate::key(const char* name, const char* picture, void (CLibTemplate::*command)()) {
    auto* made = new COnOffButton(this, name);
    const PictureStrip look = art::strip(picture);
    made->setCombinedImage(look.picture());
    made->setnSubImages(look.rows());
    made->setHasDisableImage(look.rows() == 4);
    made->setToggleButton(look.rows() == 4);
    made->setFixedSize(look.cellSize());
    if (command) connect(made, &QAbstractButton::clicked, this, command);
    new SingleClick(*made);
    return made;
}

// The entry that everything is about, and beside it the keys that act on it.
QLayout* CLibTemplate::makeTop() {
    auto* top = new QHBoxLayout;
    top->setSpacing(5);
    if (isScenes()) top->addWidget(currentPlate = new EntryPlate(EntryPlate::Current, this, "currentEntry"));
    top->addWidget(chosenPlate = new EntryPlate(EntryPlate::Chosen, this, "chosenEntry"));
    if (QWidget* choice = makeTargets()) top->addWidget(choice);
    top->addSpacing(4);
    top->addWidget(store = key("onoffStore", "talvo_scen_btn_store", &CLibTemplate::MainStoreEvent));
    top->addWidget(recall = key("onoffRecall", "talvo_scen_btn_recall", &CLibTemplate::MainRecallEvent));
    top->addWidget(clear = key("onoffClear", "talvo_scen_btn_clear", &CLibTemplate::MainClearEvent));
    top->addWidget(undo = key("onoffUndo", "talvo_scen_btn_undo", &CLibTemplate::MainUndoEvent));
    protect =
        isScenes() ? key("onoffProtect", "talvo_scen_btn_protect", &CLibTemplate::MainProtectEvent) : nullptr;
    if (protect) top->addWidget(protect);
    return top;
}

QWidget* CLibTemplate::makeTargets() {
    const bool dynamics = kind.number == kDynamicsLibrary;
    if (!dynamics && kind.number != kGEQLibrary && kind.number != kEffectLibrary) return nullptr;
    auto* frame = new QWidget(this);
    frame->setObjectName(dynamics ? "targetSelector_dynamics" : "targetSelector_geqEffect");
    auto* layout = new QVBoxLayout(frame);
    layout->setContentsMargins({});
    layout->setSpacing(2);
    layout->addWidget(words(dynamics ? "DYNAMICS" : "RACK", frame));
    auto* keys = new QHBoxLayout;
    keys->setSpacing(3);
    layout->addLayout(keys);
    for (int n = 0; n < (dynamics ? 2 : 8); ++n) {
        const QByteArray number = QByteArray::number(n + 1);
        COnOffButton* const made = key((dynamics ? "onoffDynamics" : "onoffRackNo") + number,
                                       "talvo_libr_btn_rackno_" + number, nullptr);
        connect(made, &QAbstractButton::clicked, this, [this, n] { chooseTarget(n); });
        keys->addWidget(made);
        targets.push_back(made);
    }
    return frame;
}

CPairedListWidge* CLibTemplate::makeList(const char* name, QWidget* parent) {
    auto* list = new CPairedListWidge(parent, name);
    list->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list->viewport()->installEventFilter(this);
    connect(list, &CListWidge::selectionChanged, this, &CLibTemplate::showPlates);
    const auto mean = [this] { meant = aim(); };
    connect(list, &QAbstractItemView::pressed, this, mean);
    connect(list->selectionModel(), &QItemSelectionModel::currentChanged, this, mean);
    return list;
}

QWidget* CLibTemplate::makeHalf(Half& half, bool fromFile) {
    auto* frame = new QWidget(this);
    frame->setObjectName(isScenes() ? (fromFile ? "frame9" : "frame9_2") : (fromFile ? "frame13" : "frame3"));
    frame->setMinimumHeight(lowestHalf);
    auto* layout = new QVBoxLayout(frame);
    layout->setContentsMargins(0, 4, 0, 0);
    layout->setSpacing(3);

    auto* head = new QHBoxLayout;
    head->setSpacing(3);
    layout->addLayout(head);
    QWidget* const heading = words(fromFile ? "FILE" : "CONSOLE", frame);
    if (!isScenes()) heading->setFixedHeight(22); // the lists stand side by side
    head->addWidget(heading);
    if (fromFile) {
        fileName = new CLabelDisplay(frame, "lblDisplay");
        fileName->setFont(theme::font(11));
        fileName->setFixedHeight(22);
        fileName->setAutoFillBackground(true);
        head->addWidget(fileName, 1);
        head->addWidget(key("onoffFileOpen", "talvo_scen_btn_open", &CLibTemplate::FileOpenEvent));
        head->addWidget(key("onoffFileClose", "talvo_scen_btn_close", &CLibTemplate::FileCloseEvent));
        head->addWidget(key("onoffFileSave", "talvo_scen_btn_save", &CLibTemplate::FileSaveEvent));
        head->addWidget(key("onoffFileSaveAs", "talvo_scen_btn_saveas", &CLibTemplate::FileSaveAsEvent));
    } else {
        head->addStretch(1);
        if (kind.number == kOutputChannelLibrary) {
            conflict = new CPixmapSwitcher(frame, "conflictIndicator");
            conflict->setCombinedImage(art::pixmap("talvo_libr_ind_conflict"));
            conflict->setFixedSize(art::strip("talvo_libr_ind_conflict").cellSize());
            conflict->hide();
            head->addWidget(conflict);
        }
    }

    auto* lists = new QHBoxLayout;
    lists->setSpacing(0);
    layout->addLayout(lists, 1);
    lists->addWidget(half.list = makeList(fromFile ? "cListFile" : "cListInternal", frame));
    half.bar = new QScrollBar(Qt::Vertical, frame);
    half.bar->setObjectName(fromFile ? "sbFileListView" : "sbInternalDataListView");
    if (isScenes()) {
        half.list->setFixedWidth(sceneTitles);
        lists->addWidget(half.detail = makeList(fromFile ? "cListFile2" : "cListInternal2", frame), 1);
        coupleBars(half.list->verticalScrollBar(), half.detail->verticalScrollBar());
    }
    lists->addWidget(half.bar);
    QScrollBar* const inner = half.list->verticalScrollBar();
    connect(inner, &QScrollBar::rangeChanged, half.bar, [bar = half.bar, inner](int first, int last) {
        bar->setPageStep(inner->pageStep());
        bar->setSingleStep(inner->singleStep());
        bar->setRange(first, last);
    });
    coupleBars(half.bar, inner);
    return frame;
}

// The lists' columns fill their width.
bool CLibTemplate::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize)
        for (const Half* half : {&console, &beside}) {
            const int room = static_cast<QWidget*>(watched)->width();
            if (half->list && watched == half->list->viewport())
                half->list->setColSizes(widthsOf(kind, false, room));
            if (half->detail && watched == half->detail->viewport())
                half->detail->setColSizes(widthsOf(kind, true, room));
        }
    return EditorWindow::eventFilter(watched, event);
}

// ---- The entries

void CLibTemplate::memoryAttached(IMemAPI& api) {
    file = std::make_shared<CLibTemplateFile>(kind, api, [self = QPointer(this)] {
        if (self) self->showFile();
    });
    console.side.emplace(Side{kind, api});
    beside.side.emplace(Side{kind, api, file.get()});
    file->setListView(beside.list);
    for (Half* half : {&console, &beside}) {
        fill(*half);
        connectButtons(*half);
    }
    console.list->setOtherList(beside.list);
    beside.list->setOtherList(console.list);
    setPredicates();
    api.MAPI_signalSlot(SIGNAL(libAttrChanged(int, int, int)), this, SLOT(libAttrChanged(int, int, int)),
                        true);
    api.MAPI_signalSlot(SIGNAL(libRecalled(int, int, int)), this, SLOT(libRecalled(int, int, int)), true);
    api.MAPI_signalSlot(SIGNAL(synchronized()), this, SLOT(synchronized()), true);
    api.MAPI_signalSlot(SIGNAL(onlineChanged(bool)), this, SLOT(onlineChanged(bool)), true);
    EditorWindow::memoryAttached(api);
    showFile();
}

// A file has no place for the console's own presets.
void CLibTemplate::fill(Half& half) {
    TLibraryRange range;
    const bool exists = kind.hasEntries() &&
                        half.side->memory.MAPI_libraryInfo(kind.number, 0, nullptr, &range, false, 0) == S_OK;
    const int first = half.side->file ? range.first + std::max<int>(range.lastFixed, 1) : range.first;
    const auto describe = [this](CPairedListWidge* list, bool beside) {
        list->setColTitles(titlesOf(kind, beside));
        list->setColSizes(widthsOf(kind, beside, list->viewport()->width()));
    };
    describe(half.list, false);
    half.list->setContentType(kind.number);
    if (exists)
        half.list->setEntries(first, range.highest, [&half](int entry) {
            return std::make_unique<CLibTemplateListItem>(entry, half.list, *half.side);
        });
    if (!half.detail) return;
    describe(half.detail, true);
    half.detail->setPair(half.list);
}

void CLibTemplate::connectButtons(Half& half) {
    half.list->setStore(store);
    half.list->setRecall(recall);
    half.list->setClear(clear);
    half.list->setUndo(undo);
    half.list->setProtect(protect);
    half.list->setDoRecall(!half.side->file);
    if (!half.side->file) half.list->setReorder(reorder);
}

void CLibTemplate::setPredicates() {
    const auto may = [this](const CListWidge::Rows& rows) {
        return !rows.empty() && destination.fits(kind.number);
    };
    console.list->setStoreButtonEnablePred(may);
    beside.list->setStoreButtonEnablePred(may);
    console.list->setRecallButtonEnablePred([this](const CListWidge::Rows& rows) {
        if (rows.size() != 1) return false;
        const auto& row = static_cast<const CLibTemplateListItem&>(*rows.front());
        return mayRecall(kind.number, destination, row.getLibIndex(), row.value("lib_type").toInt());
    });
    console.list->setDropEnablePred([this](const CListWidge::Rows& rows) {
        return std::ranges::all_of(
            rows, [this](const auto* row) { return mayLeave(kind.number, row->getLibIndex()); });
    });
    if (!conflict) return;
    console.list->setConflictIndicator(conflict);
    console.list->setConflictIndicatorVisibilityPred([this](const CListWidge::Rows& rows) {
        if (rows.size() != 1 || !rows.front()->isValid()) return false;
        const auto& row = static_cast<const CLibTemplateListItem&>(*rows.front());
        return isOfOtherChannelType(destination, row.getLibIndex(), row.value("lib_type").toInt());
    });
}

// ---- The console's state

forms::View CLibTemplate::look(FollowedValues& values) {
    for (int rack = 0; rack < int(destination.racks.size()); ++rack)
        destination.racks[rack] = values.value("kRackMount/kRackMountType", rack);
    if (isScenes()) {
        const int called = values.value("kBackupLibrary/kLibLast", 0);
        console.side->current = {placeOfSoundingScene(*memory(), called), values.isSceneEdited()};
    }
    if (acting) return {}; // on what was selected when it began
    destination.channel = values.value("kBackupKeySelect/kKeySelectSelCh", 0);
    if (kind.number == kDynamicsLibrary) destination.target = destination.isOutputChannel() ? 0 : dynamics;
    if (kind.number == kGEQLibrary) {
        const int selected = values.value("kBackupKeySelect/kKeySelectGEQ", 0);
        destination.target = selected > 0 ? (selected - 1) / 2 : -1;
    }
    if (kind.number == kEffectLibrary)
        destination.target = values.value("kBackupKeySelect/kKeySelectEff", 0) + kFirstEffectRack;
    return {};
}

void CLibTemplate::refresh() {
    const int before = console.side->current.entry;
    EditorWindow::refresh();
    // Rows that the user points at or has chosen stay where they are: the console's user recalls at any time.
    const bool chosen = std::ranges::any_of(console.list->selectedItems(),
                                            [&](const auto* row) { return row->getLibIndex() != before; });
    if (console.side->current.entry != before && !chosen && !console.list->parentWidget()->underMouse())
        showCurrentScene();
    console.list->triggerUpdate();
    // Marks of dynamics tell what fits the channel.
    if (kind.number == kDynamicsLibrary) beside.list->triggerUpdate();
    showTargets();
    updateButtons();
}

// Not before the list is shown and has its size: until then it has room for no earlier row.
void CLibTemplate::showCurrentScene() {
    postToGui(this, [this] {
        const int now = console.side->current.entry;
        scrollsWhenShown = !isVisible();
        if (!scrollsWhenShown && !console.list->isEditing() && console.list->itemAt(now))
            console.list->scrollTo(console.list->model()->index(now, 0));
    });
}

void CLibTemplate::showEvent(QShowEvent* event) {
    EditorWindow::showEvent(event);
    if (scrollsWhenShown) showCurrentScene();
}

// A click on a key leaves the arrows to the list whose rows are lit.
void CLibTemplate::focusInEvent(QFocusEvent* event) {
    EditorWindow::focusInEvent(event);
    if (CPairedListWidge* const list = activeList()) list->setFocus();
}

void CLibTemplate::showTargets() {
    for (int n = 0; n < int(targets.size()); ++n) {
        const QSignalBlocker quiet(targets[n]);
        targets[n]->setEnabled(destination.offers(kind.number, n));
        targets[n]->setOn(targets[n]->isEnabled() && destination.target == n);
    }
}

// Racks are chosen for the whole console.
void CLibTemplate::chooseTarget(int target) {
    IMemAPI* const api = memory();
    if (!api) return;
    refresh(); // the console may have gone on
    if (!destination.offers(kind.number, target)) return;
    if (kind.number == kDynamicsLibrary) dynamics = target;
    if (kind.number == kEffectLibrary && target >= kFirstEffectRack)
        setValueAt(*api, "kBackupKeySelect/kKeySelectEff", 0, target - kFirstEffectRack);
    // The two sides of a rack have numbers of their own; the selected one stays.
    if (kind.number == kGEQLibrary && destination.target != target)
        setValueAt(*api, "kBackupKeySelect/kKeySelectGEQ", 0, 2 * target + 1);
    refresh();
}

// Edits of one entry show at once where they matter most. The rest waits until all has changed.
void CLibTemplate::libAttrChanged(int changed, int, int) {
    if (changed == kind.number) arrange();
    if (!changesSettle->isActive()) changesSettle->start();
}

void CLibTemplate::libRecalled(int changed, int, int) {
    if (changed == kind.number) arrange();
}

void CLibTemplate::synchronized() {
    if (file) file->followMemory();
    beside.list->triggerUpdate();
    showFile();
    arrange();
}

void CLibTemplate::updateButtons() {
    console.list->slotSelectionChanged();
    beside.list->slotSelectionChanged();
    showPlates();
}

void CLibTemplate::showFile() {
    if (file) fileName->setText(file->shownName());
}

void CLibTemplate::showPlates() {
    if (!memory()) return;
    const auto number = [](int entry) { return QString::asprintf("%03d", entry); };
    if (currentPlate) {
        const Current& now = console.side->current;
        const auto* row = static_cast<const CLibTemplateListItem*>(console.list->itemAt(now.entry));
        currentPlate->show({"CURRENT SCENE", row ? number(now.entry) : QString(),
                            row ? row->value("lib_live_title").toString() : QString(),
                            now.edited ? "EDITED" : ""});
    }
    const CPairedListWidge* const list = activeList();
    if (!list) { // the user has gone on to another window
        console.list->disableAllButtons();
        console.list->showUndo();
    }
    const CListWidge::Rows rows = list ? list->selectedItems() : CListWidge::Rows();
    const QString place = destination.place(kind.number, *memory());
    if (rows.empty()) return chosenPlate->show({"NOTHING SELECTED", {}, {}, {}, place});
    const CListWidgeItem& row = *rows.front();
    const QString title = row.columnText(row.TitleColumn, false);
    const QString guard = row.isReadOnly() ? "READ ONLY" : row.isProtected() ? "PROTECTED" : "";
    const QString more = rows.size() > 1 ? QString(" + %1 more").arg(rows.size() - 1) : QString();
    chosenPlate->show({list == beside.list ? "SELECTED IN FILE" : "SELECTED", number(row.getLibIndex()),
                       (row.isValid() || !title.isEmpty() ? title : "(empty)") + more, guard, place});
}

// ---- The keys

CPairedListWidge* CLibTemplate::activeList() const {
    for (const Half* half : {&console, &beside})
        if (half->list->isActiveList()) return half->list;
    return nullptr;
}

CLibTemplate::Aim CLibTemplate::aim() const {
    if (!memory() || isScenes()) return {};
    const MemLocker lock(*memory());
    const Marks* const marks = Marks::of(*memory());
    return {destination.place(kind.number, *memory()), marks ? marks->channelsAsAWhole() : 0};
}

// The place that a row was chosen for, if it isn't this user who has chosen another one since.
QString CLibTemplate::meantBefore(const Aim& now) const {
    if (now == meant) return {};
    if (now.place == meant.place) return tr("another channel");
    constexpr ParameterNamed channel = "kBackupKeySelect/kKeySelectSelCh",
                             geq = "kBackupKeySelect/kKeySelectGEQ",
                             effect = "kBackupKeySelect/kKeySelectEff";
    const auto& selection = kind.number == kGEQLibrary      ? geq
                            : kind.number == kEffectLibrary ? effect
                                                            : channel;
    const MemLocker lock(*memory());
    const Marks* const marks = Marks::of(*memory());
    const bool isOwn = marks && !marks->isOthersSelection(selection.parameter);
    return isOwn && now.channels == meant.channels ? QString() : meant.place;
}

void CLibTemplate::command(void (CListWidge::*command)()) {
    const QPointer alive(this);
    CPairedListWidge* const list = activeList();
    if (!list || !memory()) return;
    const Aim now = aim();
    const QStringList others =
        command == &CListWidge::Recall ? destination.followers(kind.number, *memory()) : QStringList();
    list->setSubId(destination.number(kind.number), destination.name(kind.number, *memory(), others),
                   meantBefore(now));
    acting = true;
    (list->*command)();
    if (!alive) return;
    if (!list->meansAnother()) meant = now;
    acting = false;
    refresh();
}

void CLibTemplate::MainStoreEvent() { command(&CListWidge::Store); }
void CLibTemplate::MainProtectEvent() { command(&CListWidge::Protect); }

void CLibTemplate::MainRecallEvent() {
    const auto isLinked = [this, channel = destination.channel, isInput = !destination.isOutputChannel()] {
        if (!memory() || kind.number != kInputChannelLibrary || !isInput) return false;
        const int group = valueAt(*memory(), "kGroupID_Input/kGroupID", channel);
        return group >= 1 && group < kFirstStereoGroup;
    };
    const bool wasLinked = isLinked();
    const QPointer alive(this);
    command(&CListWidge::Recall);
    if (wasLinked && alive && !isLinked())
        UserDialogs::current().warn(this, "TALVO V2", "Removed from the Channel Link group.");
}

void CLibTemplate::MainClearEvent() {
    const QPointer alive(this);
    const bool inFile = activeList() == beside.list;
    command(&CListWidge::Clear);
    if (alive && inFile && file->DSL_documentDirty()) file->DSL_setDocumentDirty(file->hasData());
}

void CLibTemplate::MainUndoEvent() {
    if (!file) return;
    CPairedListWidge* const list = activeList() ? activeList() : console.list;
    const bool fileChanges = beside.list->isUndoAvailable(false);
    const QPointer alive(this);
    list->Undo(true);
    if (!alive) return;
    if (fileChanges) file->DSL_setDocumentDirty(file->hasData());
    console.list->triggerUpdate();
    beside.list->triggerUpdate();
    updateButtons();
}

// Questions may outlive the window, and the file goes on answering them.
void CLibTemplate::fileCommand(void (CLibTemplateFile::*command)()) {
    const auto held = file;
    const QPointer alive(this);
    if (held) (held.get()->*command)();
    if (!alive) return;
    beside.list->triggerUpdate();
    updateButtons();
}

void CLibTemplate::FileOpenEvent() { fileCommand(&CLibTemplateFile::openDocument); }
void CLibTemplate::FileSaveEvent() { fileCommand(&CLibTemplateFile::saveDocument); }
void CLibTemplate::FileSaveAsEvent() { fileCommand(&CLibTemplateFile::saveDocumentAs); }
void CLibTemplate::FileCloseEvent() { fileCommand(&CLibTemplateFile::closeDocument); }

#include "moc_window.cpp"
