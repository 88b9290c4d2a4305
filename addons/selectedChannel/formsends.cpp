#include "addons/selectedChannel/form.h"
#include "memapi/channels.h"
#include "memapi/valuetables.h"

namespace selected {

using namespace forms;

namespace {

constexpr QSize cell{67, 38};
constexpr int pitch = cell.height() + 24;

struct Send {
    QString family; // begins the names of the cell's widgets
    QString group;
    int bus;
    QPoint at; // of the cell in its group
    bool numberAtRight = false;
    QString number; // pictures
    QString knob;
    // The address of one of the send's parameters: On, Pos or Level.
    std::function<QString(const QString&)> address;
};

std::vector<Row> sendCell(const Send& send) {
    const auto name = [&](const char* part) {
        return QString("%1%2_%3").arg(send.family, part).arg(send.bus);
    };
    const QString frameName = name("DialFrame");
    const int left = send.numberAtRight ? 0 : 12;
    const auto button = [&](const char* part, int top, const QString& picture, const QString& parameter) {
        return key(name(part), frameName, {left + 31, top, 24, 11}, picture, send.address(parameter),
                   {{"hasDisableImage", true}});
    };
    return {
        frame(frameName, send.group, {send.at, cell}),
        words(name("DialNumber"), frameName, {send.numberAtRight ? 56 : 0, 8, 11, 9}, send.number),
        button("On", 14, "talvo_slch_btn_on", "On"),
        button("Pre", 0, "talvo_slch_btn_pre", "Pos"),
        shownBy(name("DialDisplay"), dial(name("Dial"), frameName, {left + 2, 1, 25, 25}, send.knob,
                                          valuetable::Level, send.address("Level"))),
        display(name("DialDisplay"), frameName, {left, 29, 55, 9}, "talvo_slch_txtbox_m",
                {{"editFormat", "%.2f"}}),
    };
}

std::vector<Row> mixSends() {
    std::vector<Row> rows = {
        frame("mixSends", "", {8, 128, 2 * cell.width() + 8, 7 * pitch + cell.height()})};
    for (int bus = 1; bus <= 16; ++bus) {
        const bool odd = bus % 2;
        const QPoint at(odd ? 0 : cell.width() + 8, (bus - 1) / 2 * pitch);
        // On a matrix, these are the sends of the mixes into it.
        const auto address = [bus](const QString& parameter) {
            return QString("FEkInputToMix/kMix%1%2;10FE;08%3kMixToMatrix/@kMatrix1%2;03FE;")
                .arg(bus)
                .arg(parameter, channels::code(bus - 1));
        };
        rows = joined({rows, sendCell({"mix", "mixSends", bus, at, odd,
                                       QString("talvo_slch_txt_ch%1").arg(bus), sendKnob(bus), address})});
        if (odd)
            rows.push_back(words(QString("mixPair_%1").arg(bus), "mixSends",
                                 {at + QPoint(68, 8), QSize(7, 9)}, "talvo_slch_txt_slash"));
    }
    return rows;
}

std::vector<Row> matrixSends() {
    std::vector<Row> rows = {frame("matrixSends", "", {170, 128, cell.width(), 7 * pitch + cell.height()})};
    for (int bus = 1; bus <= 8; ++bus) {
        const QPoint at(0, (bus - 1) * pitch);
        const auto address = [bus](const QString& parameter) {
            return QString("FEkInputToMatrix/%1;10FEkMixToMatrix/%1;08FE;03FEkStereoToMatrix/%1")
                .arg(QString("kMatrix%1%2").arg(bus).arg(parameter));
        };
        rows = joined({rows, sendCell({"matrix", "matrixSends", bus, at, false,
                                       QString("talvo_slch_txt_ch%1").arg(bus), sendKnob(bus), address})});
        if (bus % 2)
            rows.push_back(words(QString("matrixPair_%1").arg(bus), "matrixSends",
                                 {at + QPoint(3, pitch - 23), QSize(7, 9)}, "talvo_slch_txt_slash"));
    }
    return rows;
}

std::vector<Row> stereoSends() {
    std::vector<Row> rows = {frame("stereoSends", "", {170, 128, cell.width(), 2 * pitch + cell.height()})};
    for (int bus = 1; bus <= 3; ++bus) {
        const auto address = [bus](const QString& parameter) {
            return QString("FEkInputToMatrix;10FEkMixToMatrix;08%1kStereoToMatrix/@kMatrix1%2")
                .arg(channels::code(bus - 1), parameter);
        };
        rows =
            joined({rows, sendCell({"stereo",
                                    "stereoSends",
                                    bus,
                                    {0, (bus - 1) * pitch},
                                    false,
                                    QString("talvo_slch_txt_lrm_%1").arg(bus),
                                    bus == 3 ? "talvo_slch_knob_mono_yellow_61" : "talvo_slch_knob_stereo_61",
                                    address})});
    }
    return rows;
}

} // namespace

QString sendKnob(int bus, bool pan) {
    const int first = (bus - 1) / 4 * 4 + 1;
    return QString("talvo_slch_knob_%1%2_%3_61").arg(pan ? "pan" : "mix").arg(first).arg(first + 3);
}

std::vector<Row> sendRows() { return joined({mixSends(), matrixSends(), stereoSends()}); }

} // namespace selected
