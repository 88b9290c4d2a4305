#include "tests/console/store.h"

std::int32_t PlainStore::value(const wire::Address& a) const {
    const auto found = values.find(a);
    return found == values.end() ? 0 : found->second;
}

QByteArray PlainStore::block(int type, int number) const {
    if (const auto found = blocks.find({type, number}); found != blocks.end()) return found->second;
    const wire::BlockRun* const run = number < 0x200 ? nullptr : wire::runOf(type, number);
    return QByteArray(run ? run->size : 0, '\0');
}

std::int32_t PlainStore::setBlock(int type, int number, const QByteArray& data) {
    blocks[{type, number}] = data;
    return 0;
}

std::int32_t PlainStore::command(const QByteArray& name, const QByteArray& block, wire::Reader operands) {
    const wire::BlockRun* const library = wire::libraryNamed(block);
    if (!library) return 0;
    const int entry = operands.word();
    const BlockKey stored{library->type, entry};
    const BlockKey current{library->type, wire::blockOfTarget(*library, operands.word())};
    if (name == "LibStr__") blocks[stored] = this->block(current.first, current.second);
    if (name == "LibRcl__" && blocks.contains(stored)) blocks[current] = blocks[stored];
    if (name == "LibClr__") blocks.erase(stored);
    return 0;
}
