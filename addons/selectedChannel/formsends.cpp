/*
 * Lays out the sends of a channel as grids of equal cells, one for each bus. sendRows goes through
 * groups, adds a frame for each entry and then calls sendCell for its buses, which derives names,
 * address, number and knob from the entry. The matrix and stereo groups start at the same corner,
 * so they can't both be shown. sendKnob also names the pictures in pictures.cpp, which keeps the
 * two sides equal.
 */
#include "addons/selectedChannel/form.h"
#include "memapi/channels.h"
#include "memapi/valuetables.h"

namespace selected {

using namespace forms;

namespace {

constexpr QSize cell{67, 38};
constexpr int pitch = cell.height() + 24, columnGap = 8;

// Sends to or from the buses 1 to `count`, in rows.
struct SendGroup {
    QString family; // begins the names of the widgets
    int left, count, columns;
    const char* address; // "%1" is the bus, "%2" On, Pos or Level, and "%3" the bus's channel code
    const char* number;  // its picture
    QPoint slash = {};   // from the first bus of a pair, where pairs are marked
    QString (*knob)(int bus) = [](int bus) { return sendKnob(bus); };
};

// The mix slash starts at 68, in the gap to the right of a cell 67 wide; the matrix slash, at 62 -
// 23 = 39, falls just below a cell 38 high. A null point means no slash, as for stereo.
const SendGroup groups[] = {
    // On a matrix, these are the sends of the mixes into it.
    {"mix", 8, 16, 2, "FEkInputToMix/kMix%1%2;10FE;08%3kMixToMatrix/@kMatrix1%2;03FE;", "ch%1", {68, 8}},
    {"matrix",
     170,
     8,
     1,
     "FEkInputToMatrix/kMatrix%1%2;10FEkMixToMatrix/kMatrix%1%2;08FE;03FEkStereoToMatrix/kMatrix%1%2",
     "ch%1",
     {3, pitch - 23}},
    {"stereo",
     170,
     3,
     1,
     "FEkInputToMatrix;10FEkMixToMatrix;08%3kStereoToMatrix/@kMatrix1%2",
     "lrm_%1",
     {},
     [](int bus) { return QString("talvo_slch_knob_%1_61").arg(bus == 3 ? "mono_yellow" : "stereo"); }},
};

std::vector<Row> sendCell(const SendGroup& group, int bus, QPoint at) {
    const auto name = [&](const char* part) { return QString("%1%2_%3").arg(group.family, part).arg(bus); };
    // replace fills a mark wherever it occurs and passes over one that isn't there, such as %3 in
    // the matrix address. The channel code is asked for with a number from 0, hence bus - 1.
    const auto address = [&](const char* parameter) {
        return QString(group.address)
            .replace("%1", QString::number(bus))
            .replace("%2", parameter)
            .replace("%3", channels::code(bus - 1));
    };
    const QString frameName = name("DialFrame");
    // The numbers of two columns stand back to back.
    const bool numberAtRight = group.columns == 2 && bus % 2;
    // Mix bus 1 has its controls from 0 and its number at 56, bus 2 its number at 0 and its
    // controls from 12, so the pair reads 1 / 2 across the slash.
    const int left = numberAtRight ? 0 : 12;
    const auto button = [&](const char* part, int top, const QString& picture, const char* parameter) {
        return key(name(part), frameName, {left + 31, top, 24, 11}, picture, address(parameter),
                   {{"hasDisableImage", true}});
    };
    return {
        frame(frameName, group.family + "Sends", {at, cell}),
        words(name("DialNumber"), frameName, {numberAtRight ? 56 : 0, 8, 11, 9},
              "talvo_slch_txt_" + QString(group.number).arg(bus)),
        button("On", 14, "talvo_slch_btn_on", "On"),
        button("Pre", 0, "talvo_slch_btn_pre", "Pos"),
        shownBy(name("DialDisplay"), dial(name("Dial"), frameName, {left + 2, 1, 25, 25}, group.knob(bus),
                                          valuetable::Level, address("Level"))),
        display(name("DialDisplay"), frameName, {left, 29, 55, 9}, "talvo_slch_txtbox_m",
                {{"editFormat", "%.2f"}}),
    };
}

} // namespace

QString sendKnob(int bus, bool pan) {
    // Integer division finds the first bus of each four: bus 7 gives 6 / 4 * 4 + 1 = 5, and so
    // talvo_slch_knob_mix5_8_61.
    const int first = (bus - 1) / 4 * 4 + 1;
    return QString("talvo_slch_knob_%1%2_%3_61").arg(pan ? "pan" : "mix").arg(first).arg(first + 3);
}

std::vector<Row> sendRows() {
    std::vector<Row> rows;
    for (const SendGroup& group : groups) {
        // The count has to be a multiple of the columns, or the frame would be a line too low. For
        // mix, 16 / 2 = 8 lines make it 7 * 62 + 38 = 472 high.
        const int across = cell.width() + columnGap, lines = group.count / group.columns;
        rows.push_back(frame(
            group.family + "Sends", "",
            {group.left, 128, group.columns * across - columnGap, (lines - 1) * pitch + cell.height()}));
        for (int i = 0; i < group.count; ++i) {
            const QPoint at(i % group.columns * across, i / group.columns * pitch);
            rows = joined({rows, sendCell(group, i + 1, at)});
            if (i % 2 == 0 && !group.slash.isNull())
                rows.push_back(words(QString("%1Pair_%2").arg(group.family).arg(i + 1),
                                     group.family + "Sends", {at + group.slash, QSize(7, 9)},
                                     "talvo_slch_txt_slash"));
        }
    }
    return rows;
}

} // namespace selected
