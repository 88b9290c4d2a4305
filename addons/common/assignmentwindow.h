#pragma once

#include "addons/common/editorwindow.h"
#include "widgets/forms/rows.h"

#include <span>

// A grid that assigns channels to the console's eight groups of one kind, with the groups' heads at its left,
// and at its right a key for each group that takes all of its channels out.
struct Assignment {
    const char* name;     // begins the names of the widgets
    const char* title;    // over the area
    unsigned kinds;       // of channels, see channels.h
    const char* address;  // of the first group's parameter
    const char* group;    // "MUTE %1"
    const char* question; // "Clear DCA %1 Assigns?"
    QColor colour;        // of the marks
    QPoint at;

    // Heads of the groups stand in "NAME_group", 125 wide, beside their numbers; what belongs to the columns
    // in "NAME_grid", under the cells.
    static constexpr int top = 32, headLeft = 57, foot = 156;
    std::vector<forms::Row> rows() const;
    // `heads` and `foot` are printed over the groups' heads and beside what stands under the cells.
    std::vector<forms::Paint> pictures(std::vector<forms::Row> (*form)(), const char* heads,
                                       const char* foot) const;
    QString part(const char* what) const { return QString(name) + what; }
};

// Assignment grids one below the other. The widest scroll sideways in a narrow window, while the groups'
// heads stay.
class AssignmentWindow : public EditorWindow {
public:
    AssignmentWindow(AddOn& addOn, const forms::Form& form, std::span<const Assignment> areas);

protected:
    forms::View look(FollowedValues& values) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void clear(const Assignment& area, int group);

    const std::span<const Assignment> areas;
};
