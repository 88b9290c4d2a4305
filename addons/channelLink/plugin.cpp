/*
 * Shows which link group each of the 52 units belongs to and which settings the groups share, and
 * writes the user's changes to the memory. look() reads group numbers and masks into a View and
 * keeps the raw numbers in groups, which refresh() and clearAll() use later. In the other
 * direction a popup leads to join(), a key to share() and the clear key to clearAll(), which all
 * write through changeTogether(). Above the class, rows() and pictures() describe layout and
 * artwork, and masks ties key names to bits.
 */
#include "addons/common/editorwindow.h"
#include "addons/common/windowids.h"
#include "memapi/imemapixtnd.h"
#include "memapi/undostep.h"
#include "memapi/vocabulary.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/controls/popup.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

#include <QPainter>

using namespace forms;

namespace {

// The inputs, and the stereo inputs by pairs.
constexpr int units = 52, inputs = 48;
// A stereo unit stands for two channels and is addressed by the first: unit 48 is channel 48, 49
// is 50 and 51 is 54.
constexpr int channelOf(int unit) { return unit < inputs ? unit : 2 * unit - inputs; }

// Groups count from 1, "A". Stereo inputs without a group have a number of their own each.
constexpr ParameterNamed group = "kGroupID_Input/kGroupID";
constexpr int lastGroup = kFirstStereoGroup - 1;
// Inputs share 0, while unit 48 gets lastGroup + 1 and unit 51 lastGroup + 4.
constexpr int noGroupOf(int unit) { return unit < inputs ? 0 : lastGroup + 1 + unit - inputs; }

// ---- The map of the link groups, over the keys that say what the members of a group share

constexpr struct {
    const char* object;
    int left;
    const char* picture;
    const char* legend;
    QColor colour;
} shared[] = {
    {"ha_btn", 13, "talvo_link_btn_ha", "HA", theme::alert},
    {"eq_btn", 80, "talvo_link_btn_eq", "EQ", theme::processing},
    {"bynamics1_btn", 147, "talvo_link_btn_dynamics1", "DYNAMICS 1", theme::processing},
    {"bynamics2_btn", 214, "talvo_link_btn_dynamics2", "DYNAMICS 2", theme::processing},
    {"mix_on__btn", 284, "talvo_link_btn_mix_on", "MIX ON", theme::on},
    {"mix_send__btn", 346, "talvo_link_btn_mix_send", "MIX SEND", theme::on},
    {"matrix_on_btn", 416, "talvo_link_btn_matrix_on", "MATRIX ON", theme::on},
    {"matrix_send_btn", 478, "talvo_link_btn_matrix_send", "MATRIX SEND", theme::on},
    {"fader_btn", 548, "talvo_link_btn_fader", "FADER", theme::neutral},
    {"chon_btn", 615, "talvo_link_btn_ch_on", "CH ON", theme::on},
};

std::vector<Row> busRow(const char* object, int first, int top, const char* picture) {
    constexpr int lefts[] = {20, 103, 185, 268, 351, 434, 516, 599};
    std::vector<Row> rows;
    for (int i = 0; i < 8; ++i)
        rows.push_back(key(QString(object).arg(first + i), "linkParam_frame", {lefts[i], top, 67, 25},
                           QString(picture).arg(first + i)));
    return rows;
}

std::vector<Row> rows() {
    std::vector<Row> rows{
        frame("chLinkmap_frame", "", {11, 11, 686, 237}, "talvo_chLinkMapBak"),
        pushKey("clear_all_btn", "chLinkmap_frame", {610, 203, 63, 13}, "talvo_link_btn_clear_all"),
        frame("linkParam_frame", "", {11, 266, 686, 249}, "talvo_LinkParamBak"),
    };
    for (int unit = 0; unit < units; ++unit) {
        constexpr int tops[] = {53, 97, 141, 199};
        // Integer division does the grouping: unit 37 has column 5 on the third line, so left is
        // 13 + 205 + 2 = 220 and top is 141.
        const int column = unit % 16, left = 13 + 41 * column + column / 4 * 2, top = tops[unit / 16];
        rows.push_back(control(
            QString("number_%1").arg(unit + 1), "CTransLabel", "chLinkmap_frame", {left, top - 11, 39, 10},
            {},
            {{"text", unit < inputs ? QString::number(unit + 1) : QString("ST IN %1").arg(unit - inputs + 1)},
             {"textColor", theme::caption},
             {"alignment", int(Qt::AlignCenter)}}));
        rows.push_back(
            control(QString("link_btn_%1").arg(unit + 1), "CPopup", "chLinkmap_frame", {left, top, 39, 14},
                    {{"combinedImage", "talvo_menu"}},
                    {{"focusPolicy", Qt::TabFocus}, {"columnsCount", 6}, {"labelSize", QSize(36, 16)}}));
    }
    for (const auto& each : shared)
        rows.push_back(key(each.object, "linkParam_frame", {each.left, 27, 58, 31}, each.picture));
    return joined({rows, busRow("mix%1_btn", 1, 111, "talvo_link_btn_mix_%1"),
                   busRow("mix%1_btn", 9, 144, "talvo_link_btn_mix_%1"),
                   busRow("matrix%1_btn", 1, 201, "talvo_link_btn_matrix_%1")});
}

// A column for each value. Members of a group share letter and colour.
void groupMark(QPainter& painter, const art::Cell& cell) {
    // Values outside 1 to lastGroup are units without a group, whether 0 or a stereo number.
    const bool linked = cell.column >= 1 && cell.column <= lastGroup;
    art::drawWell(painter, cell.box);
    if (linked) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(theme::buses[(cell.column - 1) % 4]);
        painter.drawRoundedRect(cell.box.adjusted(1, 1, -1, -1), theme::radius, theme::radius);
    }
    art::drawChoiceMark(painter, cell.box.adjusted(30, 0, 0, 0), linked ? theme::darkLegend : theme::scale);
    theme::drawText(painter, cell.box.adjusted(2, 0, -8, 0),
                    linked ? QString(QChar('A' + cell.column - 1)) : QString("-"),
                    linked ? theme::darkLegend : theme::dim, linked ? 10 : theme::legendSize);
}

std::vector<Paint> pictures() {
    using namespace print;
    // talvo_menu needs lastGroup + 5 columns: 0 for none, the groups, and four for the stereo
    // pairs' own numbers. With fewer, refresh() would ask for an image that isn't there.
    std::vector<Paint> all{
        {"talvo_chLinkMapBak",
         panelGround(rows(), "chLinkmap_frame",
                     {plate({}), heading("LINK GROUPS OF THE INPUTS", {8, 12, 664, 12})})},
        {"talvo_LinkParamBak", panelGround(rows(), "linkParam_frame",
                                           {plate({}), heading("LINKED PARAMETERS", {8, 8, 664, 12}),
                                            heading("LINKED MIX SENDS", {8, 88, 664, 12}),
                                            heading("LINKED MATRIX SENDS", {8, 181, 664, 12})})},
        {"talvo_menu", groupMark, 1, lastGroup + 5},
        {"talvo_link_btn_clear_all", art::key("CLEAR ALL", theme::alert), 2},
    };
    for (const auto& each : shared) all.push_back({each.picture, art::key(each.legend, each.colour), 3});
    for (int mix = 1; mix <= 16; ++mix)
        all.push_back({QString("talvo_link_btn_mix_%1").arg(mix),
                       art::key(QString("MIX %1").arg(mix), theme::bus(mix)), 3});
    for (int matrix = 1; matrix <= 8; ++matrix)
        all.push_back({QString("talvo_link_btn_matrix_%1").arg(matrix),
                       art::key(QString("MATRIX %1").arg(matrix), theme::bus(matrix)), 3});
    return all;
}

constexpr Form form{"ChannelLink", "Channel Link", {710, 526}, rows, pictures};

// ---- The window

QStringList busKeys() {
    // The position in the list is the bit in the mask: mix_send__btn is 0, mix1_btn 4 and
    // matrix1_btn 20.
    QStringList keys{"mix_send__btn", "mix_on__btn", "matrix_send_btn", "matrix_on_btn"};
    for (int mix = 1; mix <= 16; ++mix) keys << QString("mix%1_btn").arg(mix);
    for (int matrix = 1; matrix <= 8; ++matrix) keys << QString("matrix%1_btn").arg(matrix);
    return keys;
}

// Keys and the mask whose bits they switch, from bit 0.
const struct Mask {
    ParameterNamed parameter;
    // The order counts here, not the place in the window: bynamics1_btn is bit 1 and eq_btn bit 3.
    QStringList keys;
} masks[] = {{"kGroupSelectorMask/kSelectorMask",
              {"ha_btn", "bynamics1_btn", "bynamics2_btn", "eq_btn", "chon_btn", "fader_btn"}},
             {"kGroupSelectorMask/kMixMatrixSelectorMask", busKeys()}};

class ChannelLink : public EditorWindow {
public:
    explicit ChannelLink(AddOn& addOn)
        : EditorWindow(addOn, form) {
        setAutoFillBackground(true);
        setPalette(QPalette(theme::keyTop, theme::ground));
        setFocus(); // or "Clear all" would have the keys
        for (int unit = 0; unit < units; ++unit)
            connect(popup(unit), &CPopup::rawSelectionChanged, this, [this, unit](int chosen) {
                // Selections that change while arranging() are skipped, or showing a value could
                // write it back. Negative indexes are skipped too.
                if (!arranging() && chosen >= 0) join(unit, chosen);
            });
        // The members would take over what others send to another bus than the user has pressed.
        for (const Mask& mask : masks)
            for (int bit = 0; bit < mask.keys.size(); ++bit) {
                auto* const key = ui.get<COnOffButton>(mask.keys[bit]);
                connect(key, &QAbstractButton::pressed, key, [key] { key->lookAgain(); });
                // The lambda may keep a reference to mask because masks has static storage and
                // outlives the window.
                onClick(mask.keys[bit], [this, &mask, bit, key](bool on) {
                    // When the key reports hasLost(), the click writes nothing and the window is
                    // only arranged again.
                    key->hasLost() ? arrange() : share(mask, bit, on);
                });
            }
        onClick("clear_all_btn", [this] { clearAll(); });
    }

protected:
    View look(FollowedValues& values) override {
        View view;
        const bool model48 = values.isModel48();
        QString letters = "NONE";
        // The index of a label is its group number: NONE is 0 and A is 1. Without model48 the list
        // ends at R, which is 18.
        for (char letter = 'A'; letter <= (model48 ? 'Z' : 'R'); ++letter) letters += QString(";") + letter;
        for (int unit = 0; unit < units; ++unit) {
            const QString object = popup(unit)->objectName();
            // The raw number is kept, since the selection below turns a stereo pair's own number
            // into 0.
            groups[unit] = values.value(group, channelOf(unit));
            view.choices[object] = {.labels = letters, .groups = "1;6;6;6;6;2"};
            view.selections[object] = groups[unit] <= lastGroup ? groups[unit] : 0;
            // Without model48, units 32 to 47 are hidden together with their numbers, while the
            // stereo units stay.
            view.shown[object] = view.shown[QString("number_%1").arg(unit + 1)] =
                model48 || unit < 32 || unit >= inputs;
        }
        for (const Mask& mask : masks) {
            // Both masks are read on channel 0, where share() writes them as well. Unsigned, so
            // that the shift to the right brings in zeros.
            const auto bits = unsigned(values.value(mask.parameter, 0));
            for (int bit = 0; bit < mask.keys.size(); ++bit) view.on[mask.keys[bit]] = bits >> bit & 1;
        }
        return view;
    }

    void refresh() override {
        EditorWindow::refresh();
        // The image goes by the raw number and not by the selection, so a stereo pair without a
        // group uses its own column beyond lastGroup, which groupMark() draws like column 0.
        for (int unit = 0; unit < units; ++unit) popup(unit)->setCurrentImage(groups[unit]);
    }

private:
    CPopup* popup(int unit) const { return ui.get<CPopup>("link_btn_%1", unit + 1); }

    ParameterChange change(ParameterNamed parameter, int channel, int value) const {
        return {parameter.on(channel), value};
    }
    void join(int unit, int chosen) {
        // Index 0 is NONE and must become the number that means no group for this unit. For unit
        // 49 that is lastGroup + 2 on channel 50, while choosing C there writes 3.
        makeLink(change(group, channelOf(unit), chosen ? chosen : noGroupOf(unit)));
        arrange(); // the console may have refused
    }
    void clearAll() {
        std::vector<ParameterChange> changes;
        // Goes by the numbers that look() last read. Units already without a group are left out,
        // and the rest are changed in one call.
        for (int unit = 0; unit < units; ++unit)
            if (groups[unit] > 0 && groups[unit] <= lastGroup)
                changes.push_back(change(group, channelOf(unit), noGroupOf(unit)));
        changeTogether(*memory(), changes);
    }
    void share(const Mask& mask, int bit, bool on) {
        const MemLocker lock(*memory()); // or a bit that the console changes meanwhile would be lost
        ParameterChange shared = change(mask.parameter, 0, 0);
        // Read from the memory under the lock rather than from the keys, so that the other bits
        // are current.
        const auto bits = unsigned(valueAt(*memory(), shared.at));
        // With bits at 9, switching bit 1 on gives 11, and switching bit 3 off gives 1.
        shared.value = int(on ? bits | 1u << bit : bits & ~(1u << bit));
        makeLink(shared);
    }
    // Members take over the settings of the first one.
    void makeLink(const ParameterChange& link) { changeTogether(*memory(), {&link, 1}); }

    // Raw group number of each unit, including the stereo numbers above lastGroup. Filled by
    // look(), and zero until then.
    std::array<int, units> groups{};
};

constexpr AddOnEntry entries[] = {{.caption = "ChannelLInk", .open = opened<ChannelLink>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_ChannelLink, entries); }
