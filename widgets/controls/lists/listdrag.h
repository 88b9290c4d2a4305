#pragma once

#include <QByteArray>
#include <QString>

#include <optional>
#include <vector>

// The rows of a list on their way to another place: where they come from, and the entries' whole records.
struct ListDrag {
    struct Source {
        quint32 list = 0; // its serial number in this program
        quint32 row = 0;  // and the row's, which it keeps at any place
    };
    std::vector<Source> sources;
    std::vector<QByteArray> records;

    // Stands for a row without data. Only this one byte does: a record may begin with it.
    static const QByteArray noData;

    // Only lists of one content type exchange rows.
    static QString format(int contentType);
    QByteArray encoded() const;
    // Nothing for data that is damaged or comes from another program, even another editor: its rows are not
    // ours.
    static std::optional<ListDrag> decoded(const QByteArray& data);
};

// Moves a block of rows into a gap; the rows in between close up. Returns for each place the row that comes
// there, from the first that changes on.
struct BlockMove {
    int first = 0;
    std::vector<int> from;
    int to = 0; // where the block begins then

    BlockMove(int block, int count, int gap);
};
