#include "utilities/container.h"

#include <QtEndian>

#include <algorithm>

namespace {

enum RecordType : char { ContainerRecord = 1, DirectoryRecord = 2, DataRecord = 3 };
enum Flag : unsigned char { HasName = 0x40, HoldsContainers = 0x80 };

constexpr unsigned short kContainerVersion = 0x0200;
constexpr unsigned short kVersionOfUnknownKinds = 0x0100;
constexpr int kNameLength = 32;
constexpr std::size_t kRecordHeader = 8; // type, padding, length
constexpr std::size_t kShortHeader = 8, kNamedHeader = kShortHeader + kNameLength;
constexpr std::size_t kDirectoryEntry = 8;

// Kinds of containers that hold others, and of those that hold data.
constexpr unsigned char outerKinds[] = {0x00, 0x02, 0x03, 0x04, 0x05};
constexpr unsigned char dataKinds[] = {
    0x10, 0x12, 0x20, 0x31, 0x32, 0x33, 0x34, 0x35, 0x36, 0x37, 0x38, 0x39, 0x3A, 0x3B,
    0x3C, 0x3D, 0x3E, 0x40, 0x41, 0x42, 0x43, 0x44, 0x45, 0x46, 0x47, 0x48, 0x49, 0x4A,
    0x50, 0x51, 0x52, 0x53, 0x54, 0x60, 0x70, 0xF0, 0xF1, 0xF2, 0xF3, 0xF4,
};

bool isOuter(unsigned char kind) { return std::ranges::find(outerKinds, kind) != std::end(outerKinds); }
bool isKnown(unsigned char kind) {
    return isOuter(kind) || std::ranges::find(dataKinds, kind) != std::end(dataKinds);
}

template <class T> void put(QByteArray& image, T value) {
    char bytes[sizeof value];
    qToBigEndian(value, bytes);
    image.append(bytes, sizeof bytes);
}

void putRecordHeader(QByteArray& image, RecordType type, std::size_t length, char padding = 0) {
    image.append(type).append(padding).append(2, '\0');
    put(image, quint32(length));
}

} // namespace

QString contentOfKind(unsigned char kind) {
    switch (kind) {
    case 0x04:
        return "User Keys";
    case 0x05:
        return "Console File";
    case 0x10:
        return "Scene Memory";
    case 0x31:
        return "Input EQ Library";
    case 0x34:
        return "Effect Library";
    case 0x35:
        return "Input Channel Library";
    case 0x36:
        return "GEQ Library";
    case 0x3C:
        return "Output EQ Library";
    case 0x3D:
        return "Output Channel Library";
    case 0x3E:
        return "Dynamics Library";
    default:
        return {};
    }
}

// ---- Writing

std::size_t CMwtMemRec::GetSize() const { return kRecordHeader + std::size_t(data.size() + data.size() % 2); }

void CMwtMemRec::Assemble(QByteArray& image) const {
    const int padding = data.size() % 2;
    putRecordHeader(image, DataRecord, std::size_t(data.size() + padding), char(padding));
    image.append(data).append(padding, '\0');
}

CMwtFile::CMwtFile(unsigned short id, unsigned char kind)
    : CMwtRecHdr(kind)
    , kind(kind)
    , id(id) {}

CMwtFile::CMwtFile(const QByteArray& name, unsigned char kind)
    : CMwtRecHdr(kind)
    , kind(kind)
    , id(0)
    , name(name.leftJustified(kNameLength, '\0', true)) {}

bool CMwtFile::AddRecord(unsigned char recordKind, short recordTag, const QByteArray& data) {
    if (!isOuter(kind)) {
        if (recordKind != kind) return false;
        AddData(recordTag, data);
        return true;
    }
    if (isOuter(recordKind)) return false;
    if (!filling || filling->kind != recordKind) {
        auto added = std::make_unique<CMwtFile>(id, recordKind);
        filling = added.get();
        entries.push_back(std::move(added));
    }
    filling->AddData(recordTag, data);
    return true;
}

void CMwtFile::AddData(short recordTag, const QByteArray& data) {
    entries.push_back(std::make_unique<CMwtMemRec>(recordTag, data));
}

std::size_t CMwtFile::GetSize() const {
    std::size_t size = 2 * kRecordHeader + (name ? kNamedHeader : kShortHeader);
    for (const auto& entry : entries) size += kDirectoryEntry + entry->GetSize();
    return size;
}

void CMwtFile::Assemble(QByteArray& image) const {
    putRecordHeader(image, ContainerRecord, name ? kNamedHeader : kShortHeader);
    put(image, isKnown(kind) ? kContainerVersion : kVersionOfUnknownKinds);
    image.append(char(kind)).append(char((isOuter(kind) ? HoldsContainers : 0) | (name ? HasName : 0)));
    put(image, quint16(entries.size()));
    put(image, id);
    if (name) image.append(*name);

    putRecordHeader(image, DirectoryRecord, kDirectoryEntry * entries.size());
    std::size_t body = std::size_t(image.size()) + kDirectoryEntry * entries.size();
    for (const auto& entry : entries) {
        put(image, qint16(entry->tag));
        put(image, quint16(0));
        put(image, quint32(body));
        body += entry->GetSize();
    }
    for (const auto& entry : entries) entry->Assemble(image);
}

bool CMwtDataEncoder::Start(unsigned short id, unsigned char kind) {
    root = isKnown(kind) ? std::make_unique<CMwtFile>(id, kind) : nullptr;
    return root != nullptr;
}

bool CMwtDataEncoder::Start(const QByteArray& name, unsigned char kind) {
    root = isKnown(kind) ? std::make_unique<CMwtFile>(name, kind) : nullptr;
    return root != nullptr;
}

bool CMwtDataEncoder::SetData(unsigned char kind, short tag, const QByteArray& data) {
    return root && root->AddRecord(kind, tag, data);
}

QByteArray CMwtDataEncoder::End() const {
    QByteArray image;
    if (!root) return image;
    image.reserve(qsizetype(root->GetSize()));
    root->Assemble(image);
    return image;
}

// ---- Reading

namespace {

// Reads numbers one after the other; once one would lie beyond the file, all are 0 and it fails.
class Reader {
public:
    Reader(const QByteArray& file, std::size_t offset)
        : file(file)
        , at(offset) {}

    template <class T> T take() {
        if (!has(sizeof(T))) return fail<T>();
        const T value = qFromBigEndian<T>(file.constData() + at);
        at += sizeof(T);
        return value;
    }
    QByteArray takeBytes(std::size_t count) {
        if (!has(count)) return fail<QByteArray>();
        const auto bytes = QByteArray::fromRawData(file.constData() + at, qsizetype(count));
        at += count;
        return bytes;
    }
    bool has(std::size_t count) const {
        const auto size = std::size_t(file.size());
        return ok && at <= size && count <= size - at;
    }
    explicit operator bool() const { return ok; }
    std::size_t position() const { return at; }

private:
    template <class T> T fail() {
        ok = false;
        return {};
    }

    const QByteArray& file;
    std::size_t at;
    bool ok = true;
};

} // namespace

bool CMwtDataDecoder::Start(const QByteArray& bytes, bool* tooNew) {
    if (tooNew) *tooNew = false;
    file = bytes;
    isDamaged = false;
    root = leaf = {};
    readUpTo = 0;
    const auto opened = open(0, tooNew);
    if (!opened) return false;
    root = *opened;
    if (!isOuter(root.kind)) {
        leaf = root;
        root.entriesLeft = 0;
    }
    return true;
}

std::optional<CMwtDataDecoder::Container> CMwtDataDecoder::open(std::size_t offset, bool* tooNew) {
    if (offset < readUpTo) return {};
    Reader in(file, offset);
    const auto type = in.take<quint8>();
    in.takeBytes(3);
    const auto length = in.take<quint32>();
    const auto version = in.take<quint16>();
    if (!in || type != ContainerRecord || (length != kShortHeader && length != kNamedHeader)) return {};
    if (version > kContainerVersion) {
        if (tooNew) *tooNew = true;
        return {};
    }
    Container container;
    container.kind = in.take<quint8>();
    const auto flags = in.take<quint8>();
    container.entriesLeft = in.take<quint16>();
    container.id = in.take<quint16>();
    const bool named = length == kNamedHeader;
    if (flags != ((isOuter(container.kind) ? HoldsContainers : 0) | (named ? HasName : 0))) return {};
    if (named) {
        const QByteArray name = in.takeBytes(kNameLength);
        container.name = QByteArray(name.constData(), qsizetype(qstrnlen(name.constData(), name.size())));
    }

    const auto directory = in.take<quint8>();
    in.takeBytes(3);
    const auto directoryLength = in.take<quint32>();
    if (directory != DirectoryRecord || directoryLength != container.entriesLeft * kDirectoryEntry ||
        !in.has(directoryLength))
        return {};
    container.nextEntry = in.position();
    readUpTo = in.position() + directoryLength;
    return container;
}

std::optional<CMwtDataDecoder::Entry> CMwtDataDecoder::takeEntry(Container& container) const {
    if (container.entriesLeft == 0) return {};
    --container.entriesLeft;
    Reader in(file, container.nextEntry);
    const auto tag = in.take<qint16>();
    in.take<quint16>();
    const auto offset = in.take<quint32>();
    container.nextEntry = in.position();
    return Entry{tag, offset};
}

CMwtDataDecoder::Record CMwtDataDecoder::fail(unsigned char kind, short tag, Fault fault) {
    isDamaged = true;
    return {.kind = kind, .tag = tag, .fault = fault};
}

// Goes on to the next sub-container, which may not hold further ones. Returns the record of one that can't be
// opened.
std::optional<CMwtDataDecoder::Record> CMwtDataDecoder::openNext() {
    const Entry entry = *takeEntry(root);
    const auto kind = static_cast<unsigned char>(entry.tag);
    bool tooNew = false;
    const auto opened = open(entry.offset, &tooNew);
    if (!opened || isOuter(opened->kind) || opened->kind != entry.tag)
        return fail(kind, Record::All, tooNew ? TooNew : Damaged);
    leaf = *opened;
    return {};
}

// A file that was cut still tells where its records lay: nothing is lost with one that had no data.
bool CMwtDataDecoder::wasEmpty(const Entry& entry) const {
    Container rest = leaf.entriesLeft ? leaf : root;
    const auto next = takeEntry(rest);
    return entry.offset >= std::size_t(file.size()) && next && next->offset == entry.offset + kRecordHeader;
}

std::optional<CMwtDataDecoder::Record> CMwtDataDecoder::GetData() {
    while (leaf.entriesLeft == 0) {
        if (root.entriesLeft == 0) return {};
        if (const auto unreadable = openNext()) return unreadable;
    }
    const Entry entry = *takeEntry(leaf);
    if (wasEmpty(entry)) return Record{leaf.kind, entry.tag};
    Reader in(file, entry.offset);
    const auto type = in.take<quint8>();
    const auto padding = in.take<quint8>();
    in.take<quint16>();
    const auto length = in.take<quint32>();
    const QByteArray stored = in.takeBytes(length);
    if (!in || entry.offset < readUpTo || type != DataRecord || padding > 1 || padding > length)
        return fail(leaf.kind, entry.tag);
    readUpTo = in.position();
    return Record{leaf.kind, entry.tag, stored.first(length - padding)};
}
