/*
 * Paints the pictures that strips show. known() pairs names without their prefix with recipes;
 * picturesOf() goes through a form's rows, looks their pictures up there and composes section
 * backgrounds from the rows themselves. It returns the recipes it collects, except for fader caps,
 * which go straight to art::add() through addPicture(). addSendGrounds() adds the grounds of the
 * sends separately, laid out in the same steps as the rows from sends().
 */
#include "addons/common/stripparts.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/forms/panelart.h"

#include <QPainter>

namespace strips {

using namespace forms;

namespace {

// Shared by the cap's picture, the slot and the scale, so that these fit each other.
constexpr QSize faderCapSize{12, 19};

struct Known {
    const char* name;
    art::Recipe recipe;
    // Number of states in the picture, told apart by cell.row when painting. The switch has 2: row
    // 0 lights MIX, row 1 MTRX.
    int rows = 1;
};

// The sends to mixes and matrices as two halves of a switch, one of them lit.
void sendSwitch(QPainter& painter, const art::Cell& cell) {
    // Rounded down to keep the edges on whole pixels: a width of 43 gives halves of 21, with 1
    // pixel between them.
    const qreal half = std::floor(cell.box.width() / 2);
    for (int side = 0; side < 2; ++side) {
        const auto state = side == cell.row ? art::KeyState::on : art::KeyState::off;
        const QRectF box(side * (half + 1), 0, half, cell.box.height());
        art::drawKey(painter, box, theme::neutral, state);
        theme::drawText(painter, box.adjusted(1, 1, -1, -2), side ? "MTRX" : "MIX", art::keyLegend(state));
    }
}

// The table is static, so the pointers that find() hands out stay valid.
const std::vector<Known>& known() {
    using namespace art;
    static const std::vector<QString> groups{"1", "2", "3", "4", "5", "6", "7", "8"};
    static const std::vector<Known> all{
        {"btn_on", key("ON", theme::on), 3},
        {"btn_cue", key("CUE", theme::cue), 3},
        {"btn_sel", key("SEL", theme::select), 3},
        {"btn_hpf", key("HPF", theme::processing), 3},
        {"btn_eq", key("EQ", theme::processing), 3},
        {"btn_dyn_1", key("DYN 1", theme::processing), 3},
        {"btn_dyn_2", key("DYN 2", theme::processing), 3},
        {"btn_ins", key("INSERT", theme::processing), 3},
        {"btn_d_out", key("D.OUT", theme::processing), 3},
        {"btn_+48", key("48V", theme::alert), 3},
        {"btn_phase", key(glyph::polarity(), theme::cue), 3},
        {"btn_st", key("ST", theme::on), 3},
        {"btn_mono", key("MONO", theme::on), 3},
        {"btn_lcr", key("LCR", theme::on), 3},
        {"btn_mix_matrix", sendSwitch, 2},
        {"knob_ha_61", knob(theme::alert), 61},
        {"knob_st_61", knob(theme::neutral, RingFrom::centre), 61},
        {"knob_balance_61", knob(theme::processing, RingFrom::centre), 61},
        {"fdr_knob", faderCap()},
        {"fdr_st_knob", faderCap(theme::alert)},
        {"fdr_mono_knob", faderCap(theme::cue)},
        {"txt_r", lamp("R", theme::safe), 2},
        {"txt_m", lamp("M", theme::safe), 2},
        {"led_dot", dot(theme::on), 2},
        {"chno_dca_on", bits(groups, theme::cue, true)},
        {"chno_dca_off", bits(groups, theme::cue, false)},
        {"chno_mute_on", bits(groups, theme::alert, true)},
        {"chno_mute_off", bits(groups, theme::alert, false)},
        {"lmt_gate", gateStates(), 4},
        {"lmt_comp", reductionSteps(), 7},
        {"bak_eq_graph", equalizerGraph({36, 31})},
        {"bak_number", [](QPainter&, const Cell&) {}}, // numbers stand on the strip itself
    };
    return all;
}

const Known* find(const QString& name) {
    for (const Known& each : known())
        if (name == each.name) return &each;
    return nullptr;
}

// Sections are parted by a line at their top, strips by one at their right, and what follows a stereo pair in
// the same strip by one at its left.
void drawSection(QPainter& painter, const QRectF& whole) {
    painter.fillRect(whole, theme::ground);
    art::drawGroove(painter, {2, 0}, {whole.width() - 3, 0});
    painter.fillRect(QRectF(whole.width() - 1, 0, 1, whole.height()), theme::shadow);
    painter.fillRect(QRectF(0, 0, 0.5, whole.height()), theme::hairline);
    // Starts at the third column, since the two of a pair aren't parted. A section 54 or 108 wide
    // gets no groove here; one of 162 gets a single one at 108.
    for (int x = 2 * width; x < whole.width(); x += width)
        art::drawGroove(painter, QPointF(x, 2), QPointF(x, whole.height()));
}

art::Recipe sectionGround(const std::vector<Row>& rows, const Row& panel) {
    std::vector<Print> prints{
        [](QPainter& painter, const Plan& plan) { drawSection(painter, plan.whole()); }};
    for (const Row& row : rows) {
        if (row.parent != panel.object || row.type != "CFader") continue;
        // The row is copied because the print is kept in the recipe and may run when the caller's
        // rows are gone.
        prints.push_back([fader = row](QPainter& painter, const Plan& plan) {
            painter.translate(plan.at(fader.object).topLeft());
            art::faderSlot(fader.rectangle.size(), faderCapSize.height())(painter, {});
        });
        prints.push_back(print::faderScale(row.object, faderCapSize.height()));
    }
    return panelGround(rows, panel.object, prints);
}

} // namespace

std::vector<Paint> picturesOf(const std::vector<Row>& rows, const QString& pictures) {
    std::vector<Paint> all;
    QSet<QString> done;
    for (const Row& row : rows) {
        for (const Image& image : row.pictures) {
            // art::find() covers pictures that were added before, done those met in this call,
            // which may not be added yet.
            if (art::find(image.name) || done.contains(image.name)) continue;
            done << image.name;
            if (qstrcmp(image.property, "thumbImage") == 0) {
                // mid() drops the prefix and the "_": "talvo_over_fdr_knob" becomes "fdr_knob".
                // The cap needs a size of its own, since the fader's rectangle is 14 by 138.
                addPicture(pictures, image.name.mid(pictures.size() + 1).toLatin1().constData(),
                           faderCapSize);
                continue;
            }
            if (const Known* picture = find(image.name.mid(pictures.size() + 1)))
                all.push_back({image.name, picture->recipe, picture->rows});
            else if (qstrcmp(image.property, "background") == 0)
                all.push_back({image.name, sectionGround(rows, row)});
        }
    }
    return all;
}

// name comes without the prefix and has to be one from known(); the picture is stored under the
// prefixed name.
void addPicture(const QString& pictures, const char* name, QSize size) {
    const Known* picture = find(name);
    const art::Picture all[] = {{pictures + '_' + name, picture->recipe, size, picture->rows}};
    art::add(all);
}

// A number and a well for every bar, where CCompositeAux draws it.
void addSendGrounds(const SendBlock& block, std::span<const SendSource> sources) {
    for (const SendSource& source : sources) {
        const auto paint = [block, source](QPainter& painter, const art::Cell& cell) {
            drawSection(painter, cell.box);
            const QStringList marks = source.marks ? QString(source.marks).split(';') : QStringList();
            if (source.title)
                theme::drawText(painter, QRectF(2, 3, cell.box.width() - 4, block.header - 2), source.title,
                                theme::caption, theme::captionSize);
            int top = block.header;
            for (int i = 0; i < source.count; ++i) {
                // With a header of 14 the first four wells stand at 18, 27, 36 and 45, and the
                // fifth at 58. Each group of four thus takes 40, like a layer in SendBlock.
                if (i % 4 == 0) top += 4;
                const int number = source.first + i;
                // Where marks has fewer entries than there are bars, value(i) yields an empty
                // text; the colour follows the number in either case.
                const QString mark = marks.isEmpty() ? QString::number(number) : marks.value(i);
                theme::drawText(painter, QRectF(1, top - 1, block.margin - 2, 9), mark, theme::bus(number),
                                theme::captionSize);
                art::drawWell(painter, QRectF(block.margin, top, cell.box.width() - block.margin - 3, 7));
                top += 9;
            }
        };
        // The name is stored without a prefix, because sends() refers to it that way.
        const art::Picture all[] = {{source.picture, paint, block.at.size()}};
        art::add(all);
    }
}

} // namespace strips
