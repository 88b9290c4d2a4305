#include "addons/selectedChannel/form.h"

namespace selected {

// Print beside controls that not every channel has comes and goes with them, and lies below them.
std::vector<forms::Row> rows() {
    const auto patch = [](const char* object, int top) {
        return forms::words(object, "", {181, top, 57, 9}, "talvo_slch_txt_patch");
    };
    return forms::joined({{patch("csOutPatchLabel", 40), patch("csInPatchLabel", 58)},
                          inputRows(),
                          equalizerRows(),
                          dynamicsRows(),
                          outputRows(),
                          channelRows(),
                          sendRows()});
}

const forms::Form form{"selectedChannel", "Selected Channel",   QSize(825, 615), rows,
                       pictures,          "talvo_slch_bak_main"};

std::vector<forms::Row> valueDial(const QString& object, const QString& parent, QPoint at, int tableId,
                                  const QString& address, const QString& knob,
                                  const forms::Settings& display) {
    const QString below = QString(object).remove("Dial") + "Display";
    return {
        forms::shownBy(below, forms::dial(object, parent, {at, QSize(25, 25)}, knob, tableId, address)),
        forms::display(below, parent, {at + QPoint(-4, 28), QSize(33, 9)}, "talvo_slch_txtbox_s", display)};
}

} // namespace selected
