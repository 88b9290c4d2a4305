#pragma once

#include "addons/common/editorwindow.h"

// The meters of the console's channels side by side. They show the levels at the point of the signal's way
// that the console is set to.
namespace meterpage {

// Where a channel's levels are found.
struct Source {
    const char* level;           // module
    const char* sums = nullptr;  // of the overload sums, if it has any
    const char* fader = nullptr; // parameter
    std::array<const char*, 3> points;
};
extern const Source input, mix, matrix, stereo, monitor, cue;

// Channels of one kind in a line: eight stand together, with some room before the next eight.
struct Block {
    const Source& source;
    QString title; // with a number for each channel, or a list of names
    QPoint at;
    int count;
    int firstChannel = 0;
    int firstNumber = 1;
    std::vector<int> lefts = {}; // when they stand otherwise
};

struct Page {
    std::vector<Block> (*blocks)();
    ParameterNamed point; // chooses among the points
    const char* popup;    // names of its controls
    const char* points;
    const char* peakHold;
    int only48 = -1; // the block that a console with 32 inputs lacks
};

std::vector<forms::Row> rows(const Page& page);
std::vector<forms::Paint> pictures(const Page& page, const QString& ground);

class Window : public EditorWindow {
public:
    Window(AddOn& addOn, const forms::Form& form, const Page& page)
        : EditorWindow(addOn, form)
        , page(page) {}

protected:
    forms::View look(FollowedValues& values) override;

private:
    const Page& page;
};

} // namespace meterpage
