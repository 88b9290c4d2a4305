/*
 * Builds a page of one or two patch grids and decides whether a click in them may change a patch.
 * memoryAttached() and, after a change of model, look() lead to build(), which fills the rows
 * first, because the frames, the row heads and the destinations are all made from them. A click
 * comes from the grid to ask(), which translates it into row, port and parameter, lets mayPatch()
 * decide with the texts from change(), and tells the grid whether to cancel.
 */
#include "addons/common/patchpage.h"

#include "addons/common/assignmentgrid.h"
#include "addons/common/channelname.h"
#include "addons/common/patchgrid.h"
#include "memapi/channels.h"
#include "memapi/valuetables.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/nameeditor.h"

#include <QBoxLayout>
#include <QPointer>
#include <QScrollBar>

using namespace patches;
using NSPatchCommon::textOf;

namespace {

int tableOf(const PatchGridSpec& spec) {
    return spec.direction == PatchGridSpec::ToPorts ? valuetable::OutputPorts : valuetable::InputPorts;
}

// Labels and edit fields draw with different palette roles, so both roles for text and both for
// the ground are set.
void colour(QWidget& widget, const QColor& text, const QColor& ground) {
    QPalette colours = widget.palette();
    for (const auto role : {QPalette::Text, QPalette::WindowText}) colours.setColor(role, text);
    for (const auto role : {QPalette::Base, QPalette::Window}) colours.setColor(role, ground);
    widget.setPalette(colours);
}

} // namespace

// The page keeps a reference to the spec, and the click handlers keep references to the grid specs
// behind its span, so both must outlive the page.
PatchPage::PatchPage(AddOn& addOn, const PatchPageSpec& spec)
    : EditorWindow(addOn, spec.name, spec.title, {480, 320})
    , spec(spec) {
    resize(830, 545);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(8, 8, 8, 8);
}

bool PatchPage::isInput() const { return spec.kinds & channels::Inputs; }
QColor PatchPage::colour() const { return isInput() ? theme::inputName : theme::outputName; }

// ---- Building

void PatchPage::memoryAttached(IMemAPI& api) {
    model48 = channels::isModel48(api);
    bind(api, 0);
    build();
}

// A console of the other model has other channels and ports.
forms::View PatchPage::look(FollowedValues& values) {
    // build() deletes the widgets, so it is posted instead of being run from within look().
    if (values.isModel48() != model48)
        postToGui(this, [this] {
            // Asked again when the posted step runs: an earlier one may have rebuilt the page
            // already, or the model may have changed back.
            if (model48 == channels::isModel48(*memory())) return;
            model48 = channels::isModel48(*memory());
            build();
        });
    return {};
}

void PatchPage::build() {
    // This takes the grids and row heads along, so the pointers in rows and grids are stale until
    // both are cleared. On the first call content is null and nothing happens.
    delete content;
    rows.clear();
    grids.clear();
    for (int channel = 0; channel < channels::count; ++channel)
        if (channels::exists(channel, model48) && (channels::kindOf(channel) & spec.kinds))
            rows.push_back({channel});
    // Monitors get the three numbers just behind the channels. They are no valid channels, which
    // is why makeRowHeads() checks before it shows a name.
    for (int monitor = 0; spec.withMonitors && monitor < 3; ++monitor)
        rows.push_back({channels::count + monitor});

    content = new QWidget(this);
    auto* layout = new QHBoxLayout(content);
    layout->setContentsMargins({});
    layout->setSpacing(10);
    for (const PatchGridSpec& grid : spec.grids) layout->addWidget(makeFrame(grid));
    this->layout()->addWidget(content);

    // Both grids scroll as one, with the right one's bar for the two. Linking the bars both ways
    // doesn't loop, because a bar emits valueChanged only when its value really changes.
    // Horizontal bars are always on, so that one grid can't be taller than the other and scroll
    // over a different range.
    if (grids.size() > 1) {
        QScrollBar *const left = grids[0]->verticalScrollBar(), *const right = grids[1]->verticalScrollBar();
        grids[0]->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        for (PatchGrid* grid : grids) grid->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
        connect(left, &QScrollBar::valueChanged, right, &QScrollBar::setValue);
        connect(right, &QScrollBar::valueChanged, left, &QScrollBar::setValue);
    }
    // Needs at least one grid in the spec.
    setFocusProxy(&grids[0]->cells());
    memory()->MAPI_bindChannel(content, 0);
    std::vector<CGrid*> all;
    // makeFrame() appends in the order of spec.grids, so the same index finds a grid and its spec.
    for (std::size_t i = 0; i < grids.size(); ++i) {
        all.push_back(&grids[i]->cells());
        addDestinations(spec.grids[i], *all.back());
    }
    assignments::lightRows(*this, all, [this](int row, bool lit) { paint(rows[row], lit); });
    content->show(); // at the patches, which are known by now
}

QWidget* PatchPage::makeFrame(const PatchGridSpec& gridSpec) {
    auto* frame = new QWidget(content);
    auto* layout = new QVBoxLayout(frame);
    layout->setContentsMargins({});
    layout->setSpacing(5);
    // Asked for once per grid, so an override has to return a new widget on each call. If there
    // are tools but no title, the label stays empty and the tools still stand at the right.
    QWidget* const tools = makeTools();
    if (gridSpec.title || tools) {
        auto* head = new QHBoxLayout;
        auto* title = new QLabel(gridSpec.title, frame);
        title->setFont(theme::font(11));
        head->addWidget(title);
        head->addStretch();
        if (tools) head->addWidget(tools);
        layout->addLayout(head);
    }

    QStringList ports;
    for (const int port : portsOf(gridSpec)) ports << textOf(*memory(), tableOf(gridSpec), port);
    auto* grid = new PatchGrid(frame, gridSpec.picture + QString(model48 ? "" : "_32"), ports,
                               int(rows.size()), isInput() ? colour() : colour().darker(150));
    layout->addWidget(grid);
    // The row heads stand in the first grid only and serve both. This must come before
    // push_back(), as the empty list is what marks the first grid.
    if (grids.empty()) grid->setRowHeads(makeRowHeads());
    grids.push_back(grid);

    CGrid& cells = grid->cells();
    assignments::outfit(cells, addOn(), isInput() ? theme::select : theme::cue);
    cells.setNamedAddress("00kPatchInInput/kPatchIn"); // only to be bound; each destination has its own
    cells.setOrientation(gridSpec.direction == PatchGridSpec::ToPorts ? CGrid::ChannelsDown
                                                                      : CGrid::ChannelsAcross);
    if (gridSpec.disabled) cells.setDisabledRects(gridSpec.disabled);
    connect(&cells, &CGrid::aboutToChangeValue, this,
            [this, &gridSpec](CGrid* asking, int, int destination, int source) {
                ask(gridSpec, asking, destination, source);
            });
    return frame;
}

// Also stores the label and name of each row, which paint() uses without a check; so it has to run
// before a row can light up.
QWidget* PatchPage::makeRowHeads() {
    auto* heads = new QWidget;
    heads->setFixedSize(125, assignments::rowTop(int(rows.size())));
    for (int i = 0; i < int(rows.size()); ++i) {
        auto* label = new CLabelDisplay(heads, "chDisplay");
        label->setGeometry(0, assignments::rowTop(i), 56, 13);
        label->setText(NSPatchCommon::channelText(*memory(), rows[i].channel));
        label->setFocusPolicy(Qt::NoFocus);
        auto* name = new CNameEditor(heads, "nameEditor");
        name->setGeometry(57, assignments::rowTop(i), 64, 13);
        name->setFrame(false);
        name->setFocusPolicy(Qt::ClickFocus);
        if (channels::valid(rows[i].channel)) {
            channels::showName(*memory(), *name, rows[i].channel);
        } else {
            name->setReadOnly(true); // the monitor's outputs have no names
        }
        rows[i].label = label;
        rows[i].name = name;
        paint(rows[i], false);
    }
    return heads;
}

// The ports in the columns, as numbers in their value table.
std::vector<int> PatchPage::portsOf(const PatchGridSpec& gridSpec) const {
    // Ports that come in end with the racks: 48 slot and 16 rack ports make SlotIns + 63 the last
    // one. For outgoing ports the runs decide instead: firstPort 17 and a single run of 48 end at
    // 64.
    int last = SlotIns + slotOutputs.size() + rackInputs.size() - 1;
    if (gridSpec.direction == PatchGridSpec::ToPorts) {
        last = gridSpec.firstPort - 1;
        for (const PatchRun& run : gridSpec.destinations) last += run.size();
    }
    std::vector<int> ports;
    for (int port = gridSpec.firstPort; port <= last; ++port) {
        // Only incoming ports have this gap. Outgoing ones stay without gaps, so that ask() can
        // get the port as firstPort + number.
        const bool missing =
            gridSpec.direction == PatchGridSpec::FromPorts && !model48 && port > 32 && port < StereoIns;
        if (!missing) ports.push_back(port);
    }
    return ports;
}

void PatchPage::addDestinations(const PatchGridSpec& gridSpec, CGrid& grid) {
    const bool toPorts = gridSpec.direction == PatchGridSpec::ToPorts;
    const auto add = [&](int number) {
        // The number must lie within the grid's runs, as the result is used without a check.
        const auto at = *destination(gridSpec.destinations, number);
        constexpr int missing = 16;
        if (toPorts) {
            grid.appendAddress(at.element, at.parameter, at.channel, gridSpec.firstSource, 0);
        } else {
            grid.appendAddress(at.element, at.parameter, at.channel, gridSpec.firstPort,
                               gridSpec.firstPort + missing);
        }
    };
    if (toPorts) {
        // Here a column is a destination, so there is one address for each port; otherwise there
        // is one for each row.
        for (int number = 0; number < int(portsOf(gridSpec).size()); ++number) add(number);
        return;
    }
    // The smaller model lacks a stretch of ports behind 32, so the columns from there on need the
    // second base, which is 16 higher.
    if (!model48 && gridSpec.firstPort < StereoIns) grid.setAltChannelThreshold(32);
    // Counted by channel and not by row, since rows skip channels that the model lacks. If
    // channels 32 to 47 were left out, row 32 would hold channel 48 and, counted from 0, still get
    // destination 48. ask() must count in the same way.
    for (const Row& row : rows) add(row.channel - channels::infoOf(rows.front().channel).first);
}

// The cursor lights up the row's head.
void PatchPage::paint(const Row& row, bool lit) {
    // Inside the class, colour means the member function; the helper for palettes needs the :: in
    // front.
    const QColor ground = lit ? colour() : theme::panel;
    ::colour(*row.label, lit ? theme::value : isInput() ? theme::select : theme::cue, ground);
    ::colour(*row.name, theme::value, lit ? ground : theme::well);
}

// ---- Patching

void PatchPage::ask(const PatchGridSpec& gridSpec, CGrid* asking, int number, int source) {
    const bool toPorts = gridSpec.direction == PatchGridSpec::ToPorts;
    // Taking a patch away gives source 0, which would make the row negative, so it is held at 0.
    // Otherwise, with firstSource 57, source 60 is row 3.
    const int row = toPorts ? std::max(source - gridSpec.firstSource, 0) : number;
    const int port = toPorts ? gridSpec.firstPort + number : source;
    if (row >= int(rows.size())) return;
    const int place = toPorts ? number : rows[row].channel - channels::infoOf(rows.front().channel).first;
    const auto at = *destination(gridSpec.destinations, place);

    // The grid may be deleted while mayPatch() runs, for instance by a rebuild, so it is checked
    // in the callback and again afterwards. The callback refers to local variables and must not be
    // kept beyond this call.
    const QPointer<CGrid> grid(asking);
    using Change = std::optional<NSPatchCommon::PatchChange>;
    const bool may = NSPatchCommon::mayPatch(
        *memory(), *this, [&] { return grid ? change(gridSpec, row, at, port, source) : Change(); });
    if (!grid) return;
    // Set either way, so that an earlier refusal doesn't stick to a change that is allowed.
    grid->setChangeOperationCancelled(!may);
    grid->setFocus();
}

std::optional<NSPatchCommon::PatchChange> PatchPage::change(const PatchGridSpec& gridSpec, int row,
                                                            const IMemAPI::TSingleBaseAddress& at, int port,
                                                            int source) const {
    using namespace NSPatchCommon;
    IMemAPI& api = *memory();
    // Read when mayPatch() asks, not at the click, so the texts tell what would be replaced now.
    const int stored = valueAt(api, at);
    if (stored == source) return {}; // the console was faster
    const int channel = rows[row].channel;
    const bool loses = stored != 0;
    if (gridSpec.direction == PatchGridSpec::FromPorts)
        return PatchChange{
            // Here the row is the destination, and the ports stored and chosen are what it had and
            // what it gets.
            gridSpec.firstSource == BusOuts ? channelText(api, channel)
                                            : textOf(api, valuetable::Sources, gridSpec.firstSource + row),
            textOf(api, valuetable::InputPorts, stored), textOf(api, valuetable::InputPorts, source), loses};

    // With source 0 the row is only the 0 from ask() and says nothing about a channel, so the text
    // then comes from the table of sources.
    PatchChange change{textOf(api, valuetable::OutputPorts, port), textOf(api, valuetable::Sources, stored),
                       source && gridSpec.firstSource == BusOuts ? channelText(api, channel)
                                                                 : textOf(api, valuetable::Sources, source),
                       loses};
    // An insert can go through one equalizer only.
    const bool intoEqualizer = source >= InputInsertOuts && at.element == rackInputs.first.element &&
                               holdsGEQ(valueAt(api, "kRackMount/kRackMountType", at.channel));
    // Even a free rack input costs something here: the insert leaves the equalizer it fed until
    // now. So loses is set regardless of what was stored, and the other equalizer's output is
    // named as well.
    if (const auto taken = intoEqualizer ? equalizerFedBy(api, source) : std::nullopt) {
        change.loses = true;
        change.displaced = textOf(api, valuetable::InputPorts, RackOuts + *taken);
        change.taken = withSide(change.after, "OUT");
    }
    return change;
}
