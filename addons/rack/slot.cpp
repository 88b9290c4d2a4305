/*
 * Shows one rack as a strip, with a popup for what is mounted, a picture of that module and the
 * patches on both sides of it, and sets eight such strips on a page. The table of pages feeds all
 * of it: rows() lays out the widgets, pictures() paints the grounds under matching names, and the
 * constructor finds the widgets again by name. look() turns the console's values into a View and
 * fills in the band gains, which refresh() then hands to the miniatures. Mouse events pass through
 * eventFilter(), which opens a patch popup or the module's editor.
 */
#include "addons/rack/slot.h"

#include "addons/common/effecticon.h"
#include "addons/common/geqform.h"
#include "addons/common/rackpatch.h"
#include "addons/common/rackwindow.h"
#include "addons/common/windowids.h"
#include "addons/rack/page.h"
#include "memapi/channels.h"
#include "memapi/imemapixtnd.h"
#include "memapi/nameobserver.h"
#include "memapi/parameternamed.h"
#include "platform/services.h"
#include "widgets/controls/popup.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"
#include "widgets/graphs/meter.h"

#include <QMouseEvent>
#include <QPainter>

using namespace forms;

namespace rack {
namespace {

// ---- The form

struct ModuleSide {
    const char* mark; // of its widgets
    const char* letter = "";
};

// A page without sides gets no patches. With one side its patch boxes are small and centred, with
// two they take the full height of the strip.
struct ModulePage {
    const char* object;
    const char* mark; // of its widgets
    const char* title;
    std::vector<ModuleSide> sides;
    RackPatchBinding::Module kind = RackPatchBinding::Equalizer;
};

// In the order of RackType.
const ModulePage pages[] = {
    {"moduleImageBlank", "Blank", "", {}},
    {"moduleImage31GEQ", "31GEQ", "31-BAND GEQ", {{""}}},
    {"moduleImageVaro15GEQ", "varo15GEQ", "", {{"_a", "A"}, {"_b", "B"}}},
    {"moduleImageEffect", "effect", "EFFECT", {{"_l", "L"}, {"_r", "R"}}, RackPatchBinding::Effect}};

constexpr const char* directions[] = {"Input", "Output"}; // as RackPatchBinding::Direction

// Direction 0 is the input, 1 the output. The 31GEQ page gives pixmapSwitcherInputPatch_31GEQ for
// 0. The box's picture is named after it too, so patchRows() and pictures() both have to take it
// from here.
QString boxName(const ModulePage& page, int direction) {
    return QString("pixmapSwitcher%1Patch_%2").arg(directions[direction], page.mark);
}
// The type is "popup" or "label": the second side of the Varo has popupOutputPatch_varo15GEQ_b at
// its output.
QString patchName(const char* type, const ModulePage& page, const ModuleSide& side, int direction) {
    return QString("%1%2Patch_%3%4").arg(type, directions[direction], page.mark, side.mark);
}
// Blank is the one mark with a B in front, and its widget goes without the underscore:
// pixmapSwitcherBlank, but pixmapSwitcher_effect. Another mark starting with B would lose the
// underscore too.
QString moduleName(const ModulePage& page) {
    return (*page.mark == 'B' ? QString("pixmapSwitcher") : QString("pixmapSwitcher_")) + page.mark;
}

// Makes the box first, as the parent of the rest, then a popup for each side with its label 16
// below. The second side follows 30 further down, at 31, which is why two sides need a box 61 high
// and one side gets along with 31.
std::vector<Row> patchRows(const ModulePage& page, int direction) {
    const bool single = page.sides.size() == 1;
    const QString box = boxName(page, direction);
    const int left = direction ? 388 : 0;
    std::vector<Row> rows{frame(box, page.object,
                                single ? QRect(direction ? left : 13, 15, 54, 31) : QRect(left, 0, 67, 61),
                                "talvo_rack_bak_" + box)};
    int top = 1;
    for (const ModuleSide& side : page.sides) {
        // Two inputs start at 19 to leave room on their left for the letters that boxGround()
        // draws. At the output the letters stand on the right, so 6 will do.
        const int x = single || direction ? 6 : 19;
        rows.push_back(
            popup(patchName("popup", page, side, direction), box, {x, top, 47, 15}, 8, {55, 11},
                  {{"enableFocusRect", true}, {"alignment", int(Qt::AlignLeft | Qt::AlignVCenter)}}));
        rows.push_back(control(patchName("label", page, side, direction), "CLabelDisplay", box,
                               {x, top + 16, 47, 12}, {},
                               {{"backgroundColor", theme::keyFoot}, {"alignment", int(Qt::AlignCenter)}}));
        top += 30;
    }
    return rows;
}

// The meters differ only in their left edge and in the end of the parameter: "SendL" gives
// FEkMeterRack/kMeterRackSendL.
Row level(const char* object, const char* parent, int left, const char* parameter) {
    Row row = meter(object, parent, {left, 17, 4, 31}, "talvo_rack_lmt_on", "talvo_rack_lmt_off",
                    CMeter::eMtr_Layer, QString("FEkMeterRack/kMeterRack") + parameter);
    row.properties.push_back({"peakHoldEnabled", false});
    return row;
}

// The rack number and the mount popup keep the left 54 pixels. All pages lie on top of each other
// in the frame that starts at 58, and look() decides which one is seen.
std::vector<Row> rows() {
    const QString on = "talvo_rack_btn_on_s";
    std::vector<Row> all{
        choiceOfWords("pixmapSwitcherRack", "", {0, 0, 54, 61}, "talvo_rack_txt_rack"),
        popup("popupMountModule", "pixmapSwitcherRack", {1, 27, 52, 26}, 1, {56, 16},
              {{"enableFocusRect", true}}, "FEkRackMount/kRackMountType"),
        frame("widgetStackModuleImage", "", {58, 0, 455, 61}),
    };
    for (const ModulePage& page : pages) {
        all.push_back(frame(page.object, "widgetStackModuleImage", {0, 0, 455, 61},
                            QString("talvo_rack_bak_page_") + page.mark));
        all.push_back(
            frame(moduleName(page), page.object, {77, 0, 302, 61}, QString("talvo_rack_bak_") + page.mark));
        // Without this test Blank would get two empty patch boxes.
        if (!page.sides.empty()) all = joined({all, patchRows(page, 0), patchRows(page, 1)});
    }
    // These repeat what moduleName() gives, so a mark changed in the table has to be changed here
    // as well.
    constexpr char geq[] = "pixmapSwitcher_31GEQ", varo[] = "pixmapSwitcher_varo15GEQ",
                   effect[] = "pixmapSwitcher_effect";
    // The key onOff_effect has no parameter yet: its address depends on the effect unit and comes
    // from look().
    return joined(
        {all,
         {
             key("onOff_31GEQ", geq, {279, 22, 17, 17}, on, "FEkGEQ/kGEQOnL"),
             level("meter31GEQIn", geq, 258, "SendL"),
             level("meter31GEQOut", geq, 270, "ReturnL"),
             key("onOff_varo15GEQ_a", varo, {279, 8, 17, 17}, on, "FEkGEQ/kGEQOnL"),
             key("onOff_varo15GEQ_b", varo, {279, 35, 17, 17}, on, "FEkGEQ/kGEQOnR"),
             level("meterVaro15GEQIn_a", varo, 254, "SendL"),
             level("meterVaro15GEQIn_b", varo, 260, "SendR"),
             level("meterVaro15GEQOut_a", varo, 267, "ReturnL"),
             level("meterVaro15GEQOut_b", varo, 273, "ReturnR"),
             key("onOff_effect", effect, {211, 22, 37, 17}, "talvo_rack_btn_bypass_s"),
             display("labelEffectTitle", effect, {83, 17, 121, 12}, {},
                     {{"greyOnDisable", true}, {"alignment", int(Qt::AlignLeft | Qt::AlignVCenter)}}),
             display("labelEffectType", effect, {83, 32, 121, 12}, {},
                     {{"greyOnDisable", true}, {"alignment", int(Qt::AlignLeft | Qt::AlignVCenter)}}),
             level("meterEffectIn_l", effect, 254, "SendL"),
             level("meterEffectIn_r", effect, 260, "SendR"),
             level("meterEffectOut_l", effect, 267, "ReturnL"),
             level("meterEffectOut_r", effect, 273, "ReturnR"),
             choiceOfWords("pixmapSwitcher_effect_image", effect, {18, 13, 58, 35}, "talvo_rack_icon_bitmap"),
         }});
}

// ---- Pictures

// The way of the sound, from the patch on the left through the module to the one on the right.
Print arrows(const ModulePage& page) {
    // The heads are 7 wide, from 68 and from 380, and so fit the gaps beside the module, which
    // covers 77 to 379. A single side has its arrows at a height of 31, two sides at 16 and 46,
    // and Blank has none. The page may be captured by reference because the table has static
    // storage.
    return [&page](QPainter& painter, const Plan&) {
        const int count = int(page.sides.size());
        for (int side = 0; side < count; ++side)
            for (const double x : {68.0, 380.0}) {
                const double y = count == 1 ? 31 : 16 + 30 * side;
                const QPointF head[] = {{x, y - 4}, {x + 7, y}, {x, y + 4}};
                painter.setRenderHint(QPainter::Antialiasing);
                painter.setPen(Qt::NoPen);
                painter.setBrush(theme::caption);
                painter.drawPolygon(head, 3);
            }
    };
}

// With the sides' letters at its outer edge.
art::Recipe boxGround(const ModulePage& page, int direction) {
    // The prints run later than this function: the popup's name is a temporary and is moved into
    // them, while the side lives on in the table and is only referred to.
    std::vector<Print> prints{print::plate({})};
    for (const ModuleSide& side : page.sides)
        prints.push_back([at = patchName("popup", page, side, direction), direction,
                          &side](QPainter& painter, const Plan& plan) {
            // The place comes from the plan, so that a letter moves along with its popup. For an
            // input popup at 19 it takes 6 to 18.
            const QRectF popup = plan.at(at);
            theme::drawText(painter,
                            {direction ? popup.right() + 1 : popup.left() - 13, popup.top() + 10, 12, 10},
                            side.letter, theme::caption, 9);
        });
    return panelGround(rows(), boxName(page, direction), prints);
}

// The cells count from 0 like the racks, and look() chooses one by the rack's number, so the first
// cell has to read 1.
void rackNumber(QPainter& painter, const art::Cell& cell) {
    theme::drawText(painter, {2, 2, 50, 9}, "RACK", theme::caption, theme::captionSize);
    theme::drawText(painter, {2, 10, 50, 16}, QString::number(cell.row + 1), theme::value, 14);
}

// A name here has to be the one that rows() gives as a widget's picture; nothing else connects the
// two.
std::vector<Paint> pictures() {
    using namespace print;
    const std::vector<Row> form = rows();
    std::vector<Paint> all{
        {"talvo_rack_bak_slot", panelGround(form, "", {ground()})},
        {"talvo_rack_txt_rack", rackNumber, rackCount},
        {"talvo_rack_btn_on_s", art::key("ON", theme::on), 3},
        {"talvo_rack_btn_bypass_s", art::key("BYPASS", theme::cue), 3},
        {"talvo_rack_lmt_on", art::levelMeter(meterlevels::layer, true)},
        {"talvo_rack_lmt_off", art::levelMeter(meterlevels::layer, false)},
        {"talvo_rack_icon_bitmap", effectIcon(), effectIconCount},
    };
    for (const ModulePage& page : pages) {
        std::vector<Print> face{plate({})};
        // The second condition leaves out Blank, for which rows() makes no patch boxes.
        for (int direction = 0; direction < 2 && !page.sides.empty(); ++direction)
            all.push_back({"talvo_rack_bak_" + boxName(page, direction), boxGround(page, direction)});
        if (page.sides.empty()) {
            face.push_back([](QPainter& painter, const Plan& plan) {
                theme::drawText(painter, plan.whole(), "BLANK", theme::dim, 10);
            });
        } else {
            face.push_back([&page](QPainter& painter, const Plan&) {
                theme::drawText(painter, {8, 2, 160, 9}, page.title, theme::caption, theme::captionSize,
                                Qt::AlignLeft);
                // The meters end at 48, so these words stand right below them: IN under those at
                // 254 and 260, OUT under those at 267 and 273.
                theme::drawText(painter, {252, 49, 13, 9}, "IN", theme::caption, theme::scaleSize);
                theme::drawText(painter, {265, 49, 14, 9}, "OUT", theme::caption, theme::scaleSize);
            });
        }
        // The arrows go on the page's ground and not on the module's face, as they lie outside its
        // 302 pixels.
        all.push_back(
            {QString("talvo_rack_bak_page_") + page.mark, panelGround(form, page.object, {arrows(page)})});
        all.push_back({QString("talvo_rack_bak_") + page.mark, panelGround(form, moduleName(page), face)});
    }
    return all;
}

// The width is the left edge of the stack, 58, plus its own 455.
constexpr Form form{"GEQEffectRack", "GEQEffectRack", {513, 61}, rows, pictures, "talvo_rack_bak_slot"};

} // namespace

// ---- One rack

Slot::Slot(AddOn& addOn, int rack)
    : EditorWindow(addOn, form)
    , single(new Miniature(*ui.get("pixmapSwitcher_31GEQ"), singleSide))
    , both(new Miniature(*ui.get("pixmapSwitcher_varo15GEQ"), bothSides)) {
    // Blank is passed over, so it gets no event filter either and a double click on it opens no
    // editor.
    for (const ModulePage& page : pages) {
        if (page.sides.empty()) continue;
        modules.push_back(ui.get(moduleName(page)));
        for (const int direction : {0, 1}) {
            std::vector<CPopup*> popups;
            for (const ModuleSide& side : page.sides) {
                popups.push_back(ui.get<CPopup>(patchName("popup", page, side, direction)));
                // A click on the label then reaches the box below it, where eventFilter() opens
                // the popup that belongs to it.
                ui.get(patchName("label", page, side, direction))
                    ->setAttribute(Qt::WA_TransparentForMouseEvents);
                // The last argument tells the sides apart: false for the first, true for the
                // second.
                patches.push_back(new RackPatchBinding(
                    *this, *popups.back(), *ui.get(patchName("label", page, side, direction)),
                    RackPatchBinding::Direction(direction), page.kind, &side != &page.sides.front()));
            }
            // The popups are moved away only after the bindings have used them. Their order from
            // the top is what eventFilter() counts on.
            boxes.emplace_back(ui.get(boxName(page, direction)), std::move(popups));
        }
    }
    follow(rack);
    // Clicks on what is only shown are meant for the module.
    for (const char* shown : {"pixmapSwitcher_effect_image", "labelEffectType", "labelEffectTitle"})
        ui.get(shown)->setAttribute(Qt::WA_TransparentForMouseEvents);
    for (QWidget* module : modules) module->installEventFilter(this);
    for (const auto& [box, popups] : boxes) box->installEventFilter(this);
}

// Only racks from kFirstEffectRack on can hold an effect, so only they get an observer for its
// title, addressed by the effect unit and not by the rack. Each patch is given the memory first
// and then its rack, both before the base class takes its turn.
void Slot::memoryAttached(IMemAPI& api) {
    if (channel() >= kFirstEffectRack)
        title = TNameObserver::CreateAndConnect(
            ui.get("labelEffectTitle"), channels::code(channel() - kFirstEffectRack) + "kEffect/kTitle1",
            true, 4, true);
    for (RackPatchBinding* patch : patches) {
        patch->attach(api);
        patch->setRack(channel());
    }
    EditorWindow::memoryAttached(api);
}

View Slot::look(FollowedValues& values) {
    // The effect unit is negative for a rack that takes equalizers only. Its sign decides whether
    // the popup offers EFFECT and whether the effect's values are read at all.
    const int rack = channel(), effect = rack - kFirstEffectRack;
    // The old module is kept just long enough to compare: once another one is mounted, a
    // confirmation still open for a patch of the old one has lost its meaning.
    const RackType before =
        std::exchange(module, mountedIn(rack, values.value("kRackMount/kRackMountType", rack)));
    if (before != module) Q_EMIT closePatchConfirmDialog();
    View view;
    for (const RackPatchBinding* patch : patches) patch->offer(view, values.isModel48());
    view.words["pixmapSwitcherRack"] = rack;
    view.choices["popupMountModule"].labels =
        effect < 0 ? "BLANK;31BandGEQ;Varo15GEQ" : "BLANK;31BandGEQ;Varo15GEQ;EFFECT";
    for (int page = 0; page < int(std::size(pages)); ++page) view.shown[pages[page].object] = page == module;

    // Reads the switch and then all gains of a side, stepping on from its first gain. Only the
    // sides of the mounted equalizer are read; the others keep what they had, on a page that isn't
    // shown.
    const auto read = [&](Miniature::Side& side, const geq::SideParameters& parameters) {
        side.on = values.value(parameters.on, rack);
        for (int band = 0; band < bandCount; ++band)
            side.gains[band] = values.value(parameters.firstGain.next(band), rack);
    };
    if (module == kGEQ31) read(singleSide[0], geq::left);
    if (module == kTwoGEQ15) {
        read(bothSides[0], geq::left);
        read(bothSides[1], geq::right);
    }
    // This goes by the rack and not by the module, so the effect's page is filled in even while an
    // equalizer is mounted here.
    if (effect >= 0) {
        view.addresses["onOff_effect"] = channels::code(effect) + "kEffect/kEffectBypass";
        const int type = values.value("kEffect/kEffectType", effect);
        // A bypassed effect has its type and title disabled, and rows() has set both labels to
        // turn grey then.
        const bool works = !values.value("kEffect/kEffectBypass", effect);
        QString name;
        // Without the extended interface the name stays empty, and the label with it.
        if (IMemAPIxtnd* extended = memory()->MAPI_xtnd(nullptr)) extended->MAPI_effectTypeName(&name, type);
        view.texts["labelEffectType"] = name.trimmed();
        // The picture has just effectIconCount cells, so a higher type must not choose one.
        if (type < effectIconCount) view.words["pixmapSwitcher_effect_image"] = type;
        for (const char* label : {"labelEffectType", "labelEffectTitle"}) view.enabled[label] = works;
    }
    return view;
}

// The miniatures come after the base class and get the sides as look() last filled them in.
void Slot::refresh() {
    EditorWindow::refresh();
    single->show(singleSide);
    both->show(bothSides);
}

// ---- The mouse

bool Slot::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::MouseButtonPress) {
        const int y = int(static_cast<QMouseEvent*>(event)->position().y());
        // With two popups the upper half of the box means the first. At a height of 61 the half is
        // 30, so y = 30 still opens the first, and y = 31, where the second popup begins, opens
        // that one. The condition is itself the index and stays 0 for a single popup.
        for (const auto& [box, popups] : boxes)
            if (box == watched) popups[popups.size() > 1 && y > box->height() / 2]->dynamicPopup();
    } else if (event->type() == QEvent::MouseButtonDblClick) {
        const bool locked = static_cast<QMouseEvent*>(event)->modifiers() & Qt::ControlModifier;
        if (std::find(modules.begin(), modules.end(), watched) != modules.end()) openEditor(locked);
    }
    // The events are only watched, so the widgets still get them.
    return false;
}

// Entries 1 to 8 are the locked windows, in the order of the racks, and 9 is the one that follows
// the console. Leaving the effect has to come before the window is opened and given its rack, or
// selecting this unit would be no change.
void Slot::openEditor(bool locked) {
    IClientServices* const services = addOn().services();
    if (!services || !memory()) return;
    constexpr int following = 9;
    if (!locked && module == kInternalEffect) leaveEffect();
    QWidget* window = nullptr;
    services->CS_openEditor(CLSID_RackModule, locked ? channel() + 1 : following, &window, nullptr, true);
    // A locked window knows its rack from its entry; the other one has to be told. The pointer is
    // still null if no window was opened.
    if (window && !locked) window->setProperty("channel", channel());
}

// While an equalizer is selected on the console, an effect that was selected before it would stay so without
// the console noticing that the user has come back to it.
void Slot::leaveEffect() {
    IMemAPI& api = *memory();
    // Held from the first reading to the writing, so that the decision and the new selection
    // belong together.
    const MemLocker lock(api);
    const int unit = channel() - kFirstEffectRack;
    // There is work only if an equalizer is selected and this very unit is the effect selected
    // behind it. With any other unit there, choosing this one is a change anyway.
    if (valueAt(api, "kBackupKeySelect/kKeySelectGEQ") == 0 ||
        valueAt(api, "kBackupKeySelect/kKeySelectEff") != unit)
        return;
    std::array<bool, 4> mounted{};
    for (int i = 0; i < int(mounted.size()); ++i)
        mounted[i] = valueAt(api, "kRackMount/kRackMountType", kFirstEffectRack + i) != 0;
    setValueAt(api, "kBackupKeySelect/kKeySelectEff", 0, otherEffect(unit, mounted));
}

// The nearest other unit that has an effect mounted: the next one, from the last unit backwards.
int otherEffect(int unit, const std::array<bool, 4>& mounted) {
    const int count = int(mounted.size());
    // Modulo 4, a step of 3 is one step back. Unit 1 tries 2, 3 and 0, unit 3 tries 2, 1 and 0. If
    // only unit 1 is mounted, unit 3 goes to (3 + 3) % 4 = 2, then to (2 + 3) % 4 = 1 and stops.
    const int step = unit == count - 1 ? count - 1 : 1;
    int other = (unit + step) % count;
    const int first = other;
    while (other != unit && !mounted[other]) other = (other + step) % count;
    // Back at the start, no other unit is mounted. The first one tried is returned then, 2 for
    // unit 1, so the result always differs from the unit given, as the caller needs a change.
    return other == unit ? first : other;
}

// ---- All eight

constexpr int tops[rackCount] = {32, 103, 174, 245, 332, 403, 474, 545};

// The headings fit the tops above: strips 61 high stand 71 apart, but the fifth follows the fourth
// after 87, which leaves 306 to 332 free for the second heading at 314.
std::vector<Paint> pageGround() {
    using namespace print;
    return {{"talvo_rack_bak_racks",
             panelGround({}, "",
                         {ground(), heading("RACKS 1-4   GRAPHIC EQUALIZERS", {10, 14, 513, 11}),
                          heading("RACKS 5-8   GRAPHIC EQUALIZERS AND EFFECTS", {10, 314, 513, 11})})}};
}
// The page has no rows of its own, as its content is the strips that are placed at the tops.
constexpr Form page{"GEQEffect", "GEQ/EFFECT",          {536, 640}, [] { return std::vector<Row>(); },
                    pageGround,  "talvo_rack_bak_racks"};

QWidget* openedSlots(AddOn& addOn, Result&) { return new UnitPage<Slot>(addOn, page, tops); }

} // namespace rack
