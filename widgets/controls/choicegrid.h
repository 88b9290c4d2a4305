#pragma once

#include <QStringList>

#include <vector>

// How the choices of a popup stand in rows and columns. Each group starts a new row and spreads evenly over
// as many rows as it needs.
class ChoiceGrid {
public:
    // Labels that begin alike for so many characters belong together, unless sizes are given: the last of
    // them goes on for the groups behind it, and a size of 0 asks for the comparison.
    struct Grouping {
        bool on = true;
        int matchCount = 1;
        std::vector<int> sizes;
    };
    enum class Step { Left, Right, Up, Down };

    ChoiceGrid(const QStringList& labels, int columns, const Grouping& grouping);

    int rows() const { return int(m_rows.size()); }
    int columns() const { return m_columns; } // of the longest row
    // The choice in a cell, or -1.
    int at(int row, int column) const;
    // Where an arrow key leads from a choice: along the list, or down and up the columns.
    int moved(int from, Step step) const;

private:
    int m_columns = 0;
    int m_count = 0;
    std::vector<std::vector<int>> m_rows;
};
