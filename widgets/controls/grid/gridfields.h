#pragma once

#include <QString>

#include <array>
#include <map>
#include <vector>

// What the fields of a grid stand for in the values of its channels.
class GridFields {
public:
    // Values that no field stands for; the fields behind them move up.
    void remove(int first, int last);
    int value(int field) const;

    // The bit of a field in its channel's value. 0 for a field that no bit is left for.
    quint32 mask(int channel, int field) const;
    int firstBit = 1; // the bit of field 0, counted from 1
    // Gives ranges of channels another order of the bits: "0,35:0,12,1;36,47:0,11,12". Adds to what was set.
    void addBitOrder(const QString& text);

private:
    struct Range {
        quint16 first;
        quint16 count;
    };
    struct BitOrder {
        int firstChannel;
        int lastChannel;
        std::array<int, 32> bits;
    };
    std::vector<Range> m_removed;
    std::vector<BitOrder> m_orders;
};

// Values that name a row of the grid: each kind of parameter counts its rows from a number of its own.
class GridRowValues {
public:
    void setOffset(short element, int offset, int alternative);
    int offset(short element, int row, bool ignoreThreshold) const;
    // Rows from here on take the alternative offset, where there is one.
    quint16 threshold = 65535;

    // Two rows change places, and so do two values.
    void swap(unsigned row1, unsigned value1, unsigned row2, unsigned value2);
    unsigned row(unsigned row) const { return image(m_rows, row); }
    unsigned value(unsigned value) const { return image(m_values, value); }

private:
    using Images = std::map<unsigned, unsigned>;
    static unsigned image(const Images& images, unsigned number);

    std::map<short, int> m_offsets;
    std::map<short, int> m_alternatives;
    Images m_rows;
    Images m_values;
};
