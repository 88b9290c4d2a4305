#pragma once

#include "platform/result.h"

#include <QByteArray>
#include <QString>

#include <memory>
#include <optional>
#include <vector>

// The form of console, user key and library files: records of bytes in a container, which may hold them in
// sub-containers by kind. All numbers are stored most significant byte first.
//
//   container  1, 0, 0, 0, header length (8; 40 with a name), version, kind, flags, number of entries, id,
//              32 bytes of name if it has one, then the directory
//   directory  2, 0, 0, 0, length, and for each entry: tag, 0, 0, where its body lies in the file
//   data       3, pad, 0, 0, stored length, the bytes, with one 0 more after an odd number

// The answers about a file, or a part of it, that a later program has written, and about one for other
// things.
inline constexpr Result kLaterVersion = -9;
inline constexpr Result kOtherKind = -7;

// What every record has in common.
class CMwtRecHdr {
public:
    explicit CMwtRecHdr(short tag)
        : tag(tag) {}
    virtual ~CMwtRecHdr() = default;

    virtual std::size_t GetSize() const = 0;
    virtual void Assemble(QByteArray& image) const = 0; // appends the record

    const short tag;
};

class CMwtMemRec final : public CMwtRecHdr {
public:
    CMwtMemRec(short tag, QByteArray data)
        : CMwtRecHdr(tag)
        , data(std::move(data)) {}

    std::size_t GetSize() const override;
    void Assemble(QByteArray& image) const override;

private:
    const QByteArray data;
};

class CMwtFile final : public CMwtRecHdr {
public:
    CMwtFile(unsigned short id, unsigned char kind);
    // The name has at most 32 bytes; what is beyond is cut off.
    CMwtFile(const QByteArray& name, unsigned char kind);

    // Records of one kind that follow each other share a sub-container. False for a kind that this container
    // can't hold.
    bool AddRecord(unsigned char kind, short tag, const QByteArray& data);
    void AddData(short tag, const QByteArray& data);
    std::size_t GetSize() const override;
    void Assemble(QByteArray& image) const override;

private:
    const unsigned char kind;
    const unsigned short id;
    const std::optional<QByteArray> name;
    std::vector<std::unique_ptr<CMwtRecHdr>> entries;
    CMwtFile* filling = nullptr;
};

// What a file of this kind holds, as its user calls it; empty for what no file has.
QString contentOfKind(unsigned char kind);

// Start, then SetData for each record, then End.
class CMwtDataEncoder {
public:
    // False for a kind that no file has.
    bool Start(unsigned short id, unsigned char kind);
    bool Start(const QByteArray& name, unsigned char kind);
    // False when the container can't hold this kind; nothing is added then.
    bool SetData(unsigned char kind, short tag, const QByteArray& data);
    // The whole file; empty before Start.
    QByteArray End() const;

private:
    std::unique_ptr<CMwtFile> root;
};

// Start, then GetData until it returns nothing. Never reads beyond the file, whatever it says. A record that
// can't be read doesn't cost those behind it.
class CMwtDataDecoder {
public:
    enum Fault : unsigned char { Whole, Damaged, TooNew };
    struct Record {
        static constexpr short All = -1; // in place of a tag: a sub-container that can't be opened
        unsigned char kind = 0;
        short tag = 0;
        QByteArray data = {}; // none unless it is whole
        Fault fault = Whole;
    };

    // False for what is no container, and for one of a later version, which tooNew tells.
    bool Start(const QByteArray& file, bool* tooNew = nullptr);
    // Of the container itself.
    unsigned char kind() const { return root.kind; }
    unsigned short id() const { return root.id; }
    const QByteArray& name() const { return root.name; } // without the zeros behind it

    std::optional<Record> GetData();
    // Whether any of the records so far wasn't whole.
    bool damaged() const { return isDamaged; }

private:
    struct Container {
        unsigned char kind = 0;
        unsigned short id = 0;
        QByteArray name;
        std::size_t nextEntry = 0; // where it lies in the directory
        unsigned entriesLeft = 0;
    };
    struct Entry {
        short tag;
        std::size_t offset;
    };

    std::optional<Container> open(std::size_t offset, bool* tooNew);
    std::optional<Entry> takeEntry(Container& container) const;
    bool wasEmpty(const Entry& entry) const;
    std::optional<Record> openNext();
    Record fail(unsigned char kind, short tag, Fault fault = Damaged);

    QByteArray file;
    Container root;
    Container leaf;           // the one that is being read
    std::size_t readUpTo = 0; // records follow each other, so that no file can lead in circles
    bool isDamaged = false;
};
