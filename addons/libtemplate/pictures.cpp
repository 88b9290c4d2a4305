#include "addons/libtemplate/pictures.h"

#include "widgets/artwork/recipes.h"
#include "widgets/artwork/theme.h"

#include <QPainter>

namespace library {
namespace {

constexpr qreal keyText = 10.5, markText = 8, typeText = 10.5;
constexpr int rowHeight = 23;
constexpr QColor quietOnLight{38, 56, 78};

art::Recipe bigKey(const char* legend, const QColor& lit, qreal size = keyText) {
    return art::key([=](QPainter& painter, const QRectF& box,
                        const QColor& colour) { theme::drawText(painter, box, legend, colour, size); },
                    lit);
}

// Marks in rows: filled when on, outlined when off. The second half stands on the light ground of a selected
// row.
void drawWords(QPainter& painter, const QRectF& box, const QStringList& lines, const QColor& colour) {
    const qreal height = (box.height() - 2) / lines.size();
    for (int i = 0; i < lines.size(); ++i)
        theme::drawText(painter, {box.left() + 1, box.top() + 1 + i * height, box.width() - 2, height},
                        lines[i], colour, lines.size() > 1 ? 7 : markText);
}

art::Recipe mark(const QString& words, const QColor& lit, bool on) {
    return [lines = words.split('\n'), lit, on](QPainter& painter, const art::Cell& cell) {
        const bool selected = cell.row == 1;
        const QRectF box = cell.box.adjusted(2.5, 2.5, -3.5, -2.5);
        const QColor face = selected ? theme::darkLegend : lit;
        const QColor quiet = selected ? quietOnLight : theme::dim;
        painter.setPen(on ? QPen(Qt::NoPen) : QPen(quiet, 0.7));
        painter.setBrush(on ? QBrush(face) : QBrush(Qt::NoBrush));
        painter.drawRoundedRect(box, theme::radius, theme::radius);
        drawWords(painter, box, lines, on ? (selected ? theme::select : theme::darkLegend) : quiet);
    };
}

art::Recipe typeName(const QString& name) {
    return [name](QPainter& painter, const art::Cell& cell) {
        theme::drawText(painter, cell.box.adjusted(5, 0, -2, 0), name,
                        cell.row == 1 ? theme::darkLegend : theme::value, typeText, Qt::AlignLeft);
    };
}

void padlock(QPainter& painter, const art::Cell& cell) {
    const QColor colour = cell.row == 1 ? theme::darkLegend : theme::cue;
    const QPointF middle = cell.box.center();
    painter.setPen(QPen(colour, 1.8));
    painter.setBrush(Qt::NoBrush);
    painter.drawArc(QRectF(middle.x() - 3.5, middle.y() - 7, 7, 11), 0, 180 * 16);
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawRoundedRect(QRectF(middle.x() - 5.5, middle.y() - 1.5, 11, 8), 1.5, 1.5);
}

void dash(QPainter& painter, const art::Cell& cell) {
    painter.setPen(QPen(cell.row == 1 ? quietOnLight : theme::dim, 1.5));
    const QPointF middle = cell.box.center();
    painter.drawLine(middle - QPointF(4, 0), middle + QPointF(3, 0));
}

void headingLock(QPainter& painter, const art::Cell& cell) {
    painter.translate(cell.box.center());
    painter.scale(0.7, 0.7);
    painter.translate(-cell.box.center());
    padlock(painter, cell);
}

void conflict(QPainter& painter, const art::Cell& cell) {
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme::cue);
    painter.drawRoundedRect(cell.box, theme::radius, theme::radius);
    theme::drawText(painter, cell.box, "OTHER CHANNEL TYPE", theme::darkLegend, 9);
}

} // namespace

void addPictures() {
    const QSize mainKey{64, 34}, fileKey{52, 22}, targetKey{24, 20};
    const QSize focus{33, rowHeight}, fading{56, rowHeight}, sign{20, rowHeight}, type{100, rowHeight};
    std::vector<art::Picture> pictures{
        {"talvo_scen_btn_store", bigKey("STORE", theme::alert), mainKey, 4},
        {"talvo_scen_btn_recall", bigKey("RECALL", theme::on), mainKey, 4},
        {"talvo_scen_btn_clear", bigKey("CLEAR", theme::cue), mainKey, 4},
        {"talvo_scen_btn_undo", bigKey("UNDO", theme::select), mainKey, 4},
        {"talvo_scen_btn_protect", bigKey("PROTECT", theme::cue), mainKey, 4},
        {"talvo_scen_btn_open", bigKey("OPEN", theme::select, 9), fileKey, 2},
        {"talvo_scen_btn_close", bigKey("CLOSE", theme::select, 9), fileKey, 2},
        {"talvo_scen_btn_save", bigKey("SAVE", theme::select, 9), fileKey, 2},
        {"talvo_scen_btn_saveas", bigKey("SAVE AS", theme::select, 9), fileKey, 2},
        {"talvo_libr_ind_conflict", conflict, {130, 18}},
        {"talvo_scen_bak_rock", headingLock, {20, 14}},
        {"talvo_scen_btn_rock", padlock, sign, 2},
        {"talvo_libr_btn_r_on", mark("R", theme::alert, true), sign, 2},
        {"talvo_libr_btn_1_on", mark("1", theme::processing, true), sign, 2},
        {"talvo_libr_btn_2_on", mark("2", theme::processing, true), sign, 2},
        {"talvo_scen_btn_focus_outpatch_dis", dash, focus, 2},
    };
    for (int n = 1; n <= 8; ++n) {
        const QByteArray number = QByteArray::number(n);
        pictures.push_back(
            {"talvo_libr_btn_rackno_" + number, art::key(number, theme::select), targetKey, 4});
    }
    const struct {
        const char *part, *words;
    } focuses[] = {{"all", "ALL"},           {"rack", "RACK"},           {"ha", "HA"},
                   {"inpatch", "IN\nPATCH"}, {"outpatch", "OUT\nPATCH"}, {"in", "IN"},
                   {"out", "OUT"},           {"withsend", "WITH\nSEND"}, {"fading", "FADE"}};
    for (const auto& [part, words] : focuses)
        for (const bool on : {false, true})
            pictures.push_back({QString("talvo_scen_btn_focus_%1_%2").arg(part, on ? "on" : "off"),
                                mark(words, theme::on, on), qstrcmp(part, "fading") ? focus : fading, 2});
    const struct {
        const char *picture, *name;
    } types[] = {{"libr_txt_dynatype_gate", "GATE"},
                 {"libr_txt_dynatype_ducking", "DUCKING"},
                 {"libr_txt_dynatype_comp", "COMPRESSOR"},
                 {"libr_txt_dynatype_expand", "EXPANDER"},
                 {"libr_txt_dynatype_compa_h", "COMPANDER-H"},
                 {"libr_txt_dynatype_compa_s", "COMPANDER-S"},
                 {"libr_txt_dynatype_deesser", "DE-ESSER"},
                 {"scen_txt_31band", "31 BAND GEQ"},
                 {"scen_txt_varo15", "VARO15 GEQ"},
                 {"scen_txt_mix", "MIX"},
                 {"scen_txt_matrix", "MATRIX"},
                 {"scen_txt_stmono", "STEREO/MONO"}};
    for (const auto& [picture, name] : types)
        pictures.push_back({QString("talvo_") + picture, typeName(name), type, 2});
    art::add(pictures);
}

} // namespace library
