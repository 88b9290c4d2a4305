/*
 * Lays out, reads and builds the byte records of libraries and collections. placesOf turns a
 * description into a list of places, and all else works from that list, so reading and writing
 * agree on every offset. Numbers are big-endian. A record ends with a checksum over all that comes
 * before.
 */
#include "tests/console/desk/records.h"

#include "console/SourceFiles/memorydescription.h"

namespace records {

namespace {

constexpr int VersionAt = 16, AttributeAt = 18, KindAt = 19, CompressedFromAt = 24, BodyAt = 28;

const RecordKind& kindOf(int kind, int part) {
    return kind < 0 ? CollectionDesc[std::size_t(-kind - 1)]
                    : LibraryDesc[std::size_t(kind)].kinds[std::size_t(part)];
}

std::uint32_t wordAt(const QByteArray& record, qsizetype at) {
    std::uint32_t word = 0;
    for (qsizetype i = at; i < at + 4; ++i) word = word << 8 | std::uint8_t(record[i]);
    return word;
}

void put(QByteArray& record, qsizetype at, int width, std::uint32_t value) {
    for (int i = width - 1; i >= 0; --i, value >>= 8) record[at + i] = char(value);
}

// Adds up the 32-bit words, wrapping, and inverts the sum: words 1 and 2 give 0xFFFFFFFC. The size
// has to be a multiple of 4.
std::uint32_t checksum(const QByteArray& record) {
    std::uint32_t sum = 0;
    for (qsizetype at = 0; at < record.size() - 4; at += 4) sum += wordAt(record, at);
    return ~sum;
}

} // namespace

std::vector<Place> placesOf(int kind, int part, int record) {
    const RecordKind& description = kindOf(kind, part);
    std::vector<Place> places;
    int offset = 0;
    for (const RecordField& field : description.fields) {
        int count = field.instances, first = 0;
        if (field.mode == InstanceMode::Record) first = record;
        if (field.mode == InstanceMode::Context) first = description.context;
        // The instances are split evenly: with 8 of them and 2 records, record 1 gets 4 to 7.
        if (field.mode == InstanceMode::Share) {
            count /= description.records;
            first = record * count;
        }
        for (int p = field.firstParameter; p <= field.lastParameter; ++p) {
            // The code holds the width in bytes, plus 128 if signed: 130 is a signed value of 2
            // bytes. Width 0 means single bits, packed from the lowest up.
            const int code = valueTypeOf(field.module, p).kind;
            const int width = code % 128;
            // Wider values start at a multiple of their width: 4 bytes due at offset 5 go to 8.
            if (width > 1 && offset % width) offset += width - offset % width;
            for (int i = 0; i < count; ++i)
                places.push_back({field.module, p, first + i, width ? offset + i * width : offset + i / 8,
                                  width ? -1 : i % 8, width, code >= 128});
            // Bits fill whole bytes, so 10 of them take 2.
            offset += width ? count * width : (count + 7) / 8;
        }
    }
    return places;
}

std::int32_t valueAt(const QByteArray& record, const Place& place) {
    if (place.bit >= 0) return std::uint8_t(record[place.offset]) >> place.bit & 1;
    std::uint32_t value = 0;
    for (int i = 0; i < place.width; ++i) value = value << 8 | std::uint8_t(record[place.offset + i]);
    // Narrow signed values need their sign extended: a byte of 0xFF is -1, not 255.
    if (place.isSigned && place.width == 1) return std::int8_t(value);
    if (place.isSigned && place.width == 2) return std::int16_t(value);
    return std::int32_t(value);
}

void setValueAt(QByteArray& record, const Place& place, std::int32_t value) {
    if (place.bit < 0) return put(record, place.offset, place.width, std::uint32_t(value));
    const int mask = 1 << place.bit;
    record[place.offset] = char(value ? record[place.offset] | mask : record[place.offset] & ~mask);
}

QByteArray build(int kind, int part, int record, const Read& read) {
    const std::vector<Place> places = placesOf(kind, part, record);
    QByteArray data(places.back().offset + places.back().width, '\0'); // the checksum comes last
    for (const Place& place : places)
        setValueAt(data, place, read(place.module, place.instance, place.parameter));
    constexpr int mix = 0, mixCompressedFrom = 523;
    // The header goes over whatever the places have put there, and the checksum comes after it
    // because it covers the header too.
    put(data, VersionAt, 2, kindOf(kind, part).layout);
    data[AttributeAt] = '\0';
    data[KindAt] = char(part);
    put(data, CompressedFromAt, 4, kind == mix ? mixCompressedFrom : BodyAt);
    put(data, data.size() - 4, 4, checksum(data));
    return data;
}

bool isWhole(const QByteArray& record) {
    // The size is tested first, which keeps wordAt and checksum within the record.
    return record.size() > BodyAt && record.size() % 4 == 0 &&
           wordAt(record, record.size() - 4) == checksum(record);
}

} // namespace records
