/*
 * Lays out areas in which channels are assigned to eight groups, prints their pictures and runs
 * the window around them. One Assignment describes an area: rows() turns it into widgets and
 * pictures() draws what these refer to, both measuring by columnsOf(), so that heads, numbers and
 * cells line up. The window finds the widgets by the same part() names, puts each grid into a
 * scrolling view, ties its cursor to the heads, and fits the areas to its width in resizeEvent().
 */
#include "addons/common/assignmentwindow.h"

#include "addons/common/assignmentgrid.h"
#include "memapi/channels.h"
#include "utilities/userdialogs.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/controls/cursorlabel.h"
#include "widgets/controls/grid/grid.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/forms/panelart.h"

#include <QPainter>
#include <QPointer>

using namespace assignments;
using namespace forms;

namespace {

constexpr int groups = 8;
constexpr int margin = 11, titleHeight = 24, headWidth = 125, clearWidth = 45, bodyHeight = 173,
              scrollBar = 16;

// QColor::darker(240) divides the brightness by 2.4, so the cursor keeps the hue of the marks.
QColor cursorOf(const Assignment& area) { return area.colour.darker(240); }

struct Column {
    QString text;
    const char* kind;
};

// The columns follow the order of channels.h. Halves of a stereo input share a number: channel 51
// is number 3 of its kind, hence "2R".
std::vector<Column> columnsOf(unsigned kinds) {
    std::vector<Column> columns;
    for (int channel = 0; channel < channels::count; ++channel) {
        const channels::KindInfo& info = channels::infoOf(channel);
        if (!(info.kind & kinds)) continue;
        const int number = channel - info.first;
        const char* const side = number % 2 ? "R" : "L";
        switch (info.kind) {
        case channels::Input:
            columns.push_back({QString::number(number + 1), "INPUT"});
            break;
        case channels::StereoInput:
            columns.push_back({QString::number(number / 2 + 1) + side, "ST IN"});
            break;
        case channels::Mix:
            columns.push_back({QString::number(number + 1), "MIX"});
            break;
        case channels::Matrix:
            columns.push_back({QString::number(number + 1), "MATRIX"});
            break;
        case channels::Stereo:
            columns.push_back({side, "STEREO"});
            break;
        default:
            columns.push_back({"C", "STEREO"});
        }
    }
    return columns;
}

// Inputs with stereo inputs make 56 columns, so this is 797 + 13 = 810, and fullWidth() is 1002.
// An area needs at least one kind, as no columns would give -1.
int widthOf(const Assignment& area) { return columnLeft(int(columnsOf(area.kinds).size()) - 1) + cell; }

int fullWidth(const Assignment& area) { return widthOf(area) + headWidth + clearWidth + 2 * margin; }

// The names of the kinds of channels, over their columns.
Print kindNames(unsigned kinds) {
    // The columns are kept by value, as the Print is called after this function has returned.
    return [columns = columnsOf(kinds)](QPainter& painter, const Plan&) {
        for (std::size_t first = 0, next; first < columns.size(); first = next) {
            next = first;
            while (next < columns.size() && columns[next].kind == columns[first].kind) ++next;
            // A box ends with the last cell of its run: eight columns from 0 on give 101 + 13 =
            // 114. Runs of up to four columns stay below 60 and have their name centred.
            const int left = columnLeft(int(first));
            const QRectF box(left, 1, columnLeft(int(next) - 1) + cell - left, 12);
            painter.fillRect(box, theme::keyFoot);
            theme::drawText(painter, box.adjusted(4, 0, -4, 0), columns[first].kind, theme::legend,
                            theme::legendSize, box.width() < 60 ? Qt::AlignCenter : Qt::AlignLeft);
        }
    };
}

Print words(const QRectF& box, const QString& text, Qt::Alignment alignment) {
    return [=](QPainter& painter, const Plan&) {
        theme::drawText(painter, box, text, theme::caption, theme::captionSize, alignment);
    };
}

// Comes first among the prints of a ground: it fills the whole plan and would cover what was there
// before.
Print panelColour() {
    return [](QPainter& painter, const Plan& plan) { painter.fillRect(plan.whole(), theme::panel); };
}

} // namespace

// ---- The form

std::vector<Row> Assignment::rows() const {
    const int width = widthOf(*this), count = int(columnsOf(kinds).size());
    const QString plate = part("_frame"), heads = part("_group"), body = part("_grid"),
                  clears = part("_clears");
    // The steps of the groups' label repeat the distances of rowTop(), with 17 from the fourth row
    // (45) to the fifth (62). Change both together, or the heads no longer stand beside their
    // cells.
    std::vector<Row> rows{
        control(plate, "CFrame", "", {at, QSize(fullWidth(*this), titleHeight + bodyHeight + scrollBar + 6)},
                {},
                {{"xRnd", 1}, {"yRnd", 4}, {"insideColor", theme::panel}, {"textColor", theme::hairline}}),
        control(part("_title"), "QLabel", plate, {margin, 5, 300, 16}, {},
                {{"text", title}, {"textColor", theme::legend}, {"font", theme::font(10)}}),
        frame(heads, plate, {margin, titleHeight, headWidth, bodyHeight}, part("_bak_row_header")),
        control(
            part("_groups"), "CCursorLabel", heads, {0, top, 54, rowTop(groups - 1) + cell},
            {{"unlit", part("_group_num_list_off")}, {"lit", part("_group_num_list_on")}},
            {{"cells", groups}, {"cellSize", QSize(54, cell)}, {"steps", "15;15;15;17"}, {"vertical", true}}),
        frame(body, plate, {margin + headWidth, titleHeight, width, bodyHeight}, part("_upper")),
        control(part("_channels"), "CCursorLabel", body, {0, 15, width, cell},
                {{"unlit", part("_ch_list_off")}, {"lit", part("_ch_list_on")}},
                {{"cells", count}, {"steps", columnSteps}}),
        grid(part("_cGrid"), body, {0, top, width, rowTop(groups - 1) + cell}, address, cursorOf(*this),
             groups, count, {{"multiMode", true}}),
        frame(clears, plate, {margin + headWidth + width, titleHeight, clearWidth, bodyHeight}),
    };
    // A key is 11 high and starts one pixel below the top of its row, which centres it on a cell
    // of 13. The names count from 1, as the constructor expects.
    for (int group = 0; group < groups; ++group)
        rows.push_back(pushKey(part("_clear%1").arg(group + 1), clears, {4, top + 1 + rowTop(group), 40, 11},
                               "assignment_btn_clear"));
    return rows;
}

std::vector<Paint> Assignment::pictures(std::vector<Row> (*form)(), const char* headsText,
                                        const char* footText) const {
    std::vector<Head> numbers, names;
    const std::vector<Column> columns = columnsOf(kinds);
    for (int i = 0; i < int(columns.size()); ++i)
        numbers.push_back({QRectF(columnLeft(i), 0, cell, cell), columns[i].text});
    for (int i = 0; i < groups; ++i)
        names.push_back({QRectF(0, rowTop(i), 54, cell), QString(group).arg(i + 1)});
    const QColor cursor = cursorOf(*this);
    // 17 above the cells is 15, level with the channel numbers that rows() puts there.
    const auto headWords = words({headLeft, top - 17, 64, cell}, headsText, Qt::AlignCenter);
    const auto footWords =
        words({headLeft, qreal(foot), 64, cell}, footText, Qt::AlignRight | Qt::AlignVCenter);
    return {
        {part("_bak_row_header"), panelGround(form(), part("_group"), {panelColour(), headWords, footWords})},
        {part("_upper"), panelGround(form(), part("_grid"), {panelColour(), kindNames(kinds)})},
        {part("_ch_list_off"), strip(numbers, false, cursor)},
        {part("_ch_list_on"), strip(numbers, true, cursor)},
        {part("_group_num_list_off"), strip(names, false, cursor)},
        {part("_group_num_list_on"), strip(names, true, cursor)},
        {"assignment_btn_clear", art::key("CLEAR", theme::alert), 2},
    };
}

// ---- The window

AssignmentWindow::AssignmentWindow(AddOn& addOn, const Form& form, std::span<const Assignment> areas)
    : EditorWindow(addOn, form)
    , areas(areas) {
    setMinimumSize(530, form.size.height());
    setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    setAutoFillBackground(true);
    setPalette(QPalette(theme::keyTop, theme::ground));

    // The click handlers below keep references to these elements, and the window keeps the span,
    // so the array of areas must outlive the window.
    for (const Assignment& area : areas) {
        auto* view = new GridView(ui.get(area.part("_frame")));
        view->setObjectName(area.part("_view"));
        view->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        // The view takes over the body with all that stands in it, so the channel numbers scroll
        // along with the cells, while heads and clear keys stay in the frame.
        view->setWidget(ui.get(area.part("_grid")));

        auto* grid = ui.get<CGrid>(area.part("_cGrid"));
        outfit(*grid, addOn, area.colour);
        grid->setAutoUpdates(true);
        auto* columns = ui.get<CCursorLabel>(area.part("_channels"));
        auto* rows = ui.get<CCursorLabel>(area.part("_groups"));
        connect(grid, &CGrid::cursorMoved, this, [=](int column, int row) {
            columns->setCursorCell(column);
            rows->setCursorCell(row);
        });
        connect(grid, &CGrid::cursorOff, columns, &CCursorLabel::clearCursorCell);
        connect(grid, &CGrid::cursorOff, rows, &CCursorLabel::clearCursorCell);
        for (int group = 1; group <= groups; ++group)
            onClick(area.part("_clear%1").arg(group), [this, &area, group] { clear(area, group); });
    }
    // The keyboard goes to the first grid, so there must be at least one area.
    setFocusProxy(ui.get(areas.front().part("_cGrid")));
    resize(753, form.size.height());
}

void AssignmentWindow::clear(const Assignment& area, int group) {
    // The grid could be deleted while the question is open. The QPointer is then null, which is
    // why it is tested after the answer. Keys and question count groups from 1, the grid's rows
    // from 0.
    const QPointer grid(ui.get<CGrid>(area.part("_cGrid")));
    const QString question = QString(area.question).arg(group);
    if (UserDialogs::current().confirm(this, "CONFIRMATION", question) && grid) grid->clearRow(group - 1);
}

// The smaller console has no inputs from 33 to 48.
View AssignmentWindow::look(FollowedValues& values) {
    View view;
    const bool model48 = values.isModel48();
    for (const Assignment& area : areas)
        if (area.kinds & channels::Input)
            view.properties[area.part("_cGrid.disabledRects")] = model48 ? "" : "(32, 0, 16, 8)";
    return view;
}

void AssignmentWindow::resizeEvent(QResizeEvent* event) {
    EditorWindow::resizeEvent(event);
    for (const Assignment& area : areas) {
        // An area never grows beyond its full width, and keeps the same distance from both edges
        // of a narrow window. At 753 with x = 8, an area of 1002 shrinks to 737; the clear keys
        // move to 681, and the view gets 545 for 810 pixels of columns, so it scrolls. At full
        // width the view is just as wide as the columns.
        const int width = std::min(fullWidth(area), this->width() - 2 * area.at.x());
        const int right = width - margin - clearWidth;
        ui.get(area.part("_frame"))->resize(width, titleHeight + bodyHeight + scrollBar + 6);
        ui.get(area.part("_clears"))->move(right, titleHeight);
        findChild<QScrollArea*>(area.part("_view"))
            ->setGeometry(margin + headWidth, titleHeight, right - margin - headWidth,
                          bodyHeight + scrollBar);
    }
}
