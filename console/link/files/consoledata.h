#pragma once

#include "console/link/protocol/bulkblocks.h"
#include "console/SourceFiles/rules/password.h"
#include "platform/result.h"
#include "utilities/container.h"

#include <QStringList>

#include <map>
#include <vector>

class CCollectionBase;
class CMixerMemory;

// The memory's records as a file holds them: a console file has settings, scenes and libraries, a user key
// file what belongs to one user of the console. All operations run under the API lock.
class ConsoleData {
public:
    enum File : unsigned char { UserKeyFile = 0x04, ConsoleFile = 0x05 };

    // The administrator's password isn't the one in the memory, but that of the file.
    static QByteArray save(CMixerMemory& memory, File file, const QByteArray& name,
                           PackedPassword administrator);

    // Reads and checks the whole file; anything but S_OK says what is wrong with it. The rest of a file of
    // which only some records were refused can still be used.
    static Result read(const QByteArray& bytes, File file, CMixerMemory& memory, ConsoleData& data);
    // The entries of its libraries as they are in the file, with library and number. Without the lock.
    using Entries = std::multimap<QByteArray, std::pair<int, int>>;
    static Entries entriesIn(const QByteArray& bytes);
    QStringList refused; // which records, and why
    // Stores what was read: shown everywhere, but not sent to the console. The memory keeps its
    // administrator's password.
    Result apply(CMixerMemory& memory) const;

    PackedPassword administrator; // that of the file

private:
    struct Record {
        const TBulkBlockInfo* row;
        int index; // an entry, or a record of the live values
        bool isEntry;
        std::vector<std::byte> data = {}; // empty: so is the entry

        Result take(const CMwtDataDecoder::Record& found, CMixerMemory& memory);
    };
    std::vector<Record> records;
};
