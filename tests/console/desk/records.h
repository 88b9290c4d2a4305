#pragma once

#include <QByteArray>

#include <cstdint>
#include <functional>
#include <vector>

// The records of the console's memory, as the console reads and writes them. Only the description of the
// parameters is shared with the editor, not the code that lays out records.
namespace records {

// A value within a record.
struct Place {
    int module, parameter, instance;
    int offset; // byte
    int bit;    // within it, or -1
    int width;  // bytes
    bool isSigned;
};

// Kinds count as in bulk blocks: libraries from 0, collection -kind - 1 below. `part` is the kind of record
// within a library, `record` the channel, bus or share that it is for.
std::vector<Place> placesOf(int kind, int part, int record);

std::int32_t valueAt(const QByteArray& record, const Place& place);
void setValueAt(QByteArray& record, const Place& place, std::int32_t value);

using Read = std::function<std::int32_t(int module, int instance, int parameter)>;
QByteArray build(int kind, int part, int record, const Read& read);
bool isWhole(const QByteArray& record);

} // namespace records
