#pragma once

#include <QString>

#include <vector>

// The columns or the rows of a grid, in pixels. Behind each cell lies a grid line; the last one falls outside
// the grid.
class GridAxis {
public:
    struct CCellProp {
        int cell = 13;
        int line = 1;
    };

    int count() const { return int(m_cells.size()); }
    void setCount(int count);
    int start(int index) const; // 0 before the first; the end of all behind the last
    int end(int index) const { return start(index) + cell(index); }
    int length() const { return m_cells.empty() ? 0 : end(count() - 1); }
    int cell(int index) const { return valid(index) ? m_cells[index].cell : 0; }
    int line(int index) const { return valid(index) ? m_cells[index].line : 0; }
    // The cell under a pixel. The pixels of a line belong to the cell behind it, those behind the last cell
    // to none: the count.
    int at(int pixel) const;

    void setCell(int index, int pixels) { setPixels(&CCellProp::cell, index, pixels); }
    void setLine(int index, int pixels) { setPixels(&CCellProp::line, index, pixels); }
    // All cells get this size, their lines these sizes in turn.
    void setStyle(int cell, const std::vector<int>& lines);
    // From lists like "13,,5": what is missing or out of range takes the usual size.
    void setCells(const QString& sizes) { setSizes(&CCellProp::cell, sizes, 2, 50); }
    void setLines(const QString& sizes) { setSizes(&CCellProp::line, sizes, 1, 14); }

private:
    bool valid(int index) const { return index >= 0 && index < count(); }
    void setPixels(int CCellProp::*part, int index, int pixels);
    void setSizes(int CCellProp::*part, const QString& sizes, int least, int most);
    void measure();

    std::vector<CCellProp> m_cells;
    std::vector<int> m_starts{0}; // one more than cells
};
