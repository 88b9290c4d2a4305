#pragma once

#include "tests/console/blocks.h"
#include "tests/console/wire.h"

#include <QByteArray>

#include <chrono>
#include <map>
#include <vector>

// A console's memory, and what changes it. The codes of results are those that travel.
class ConsoleStore {
public:
    virtual ~ConsoleStore() = default;

    virtual bool has(const wire::Address&) const { return true; }
    virtual std::int32_t value(const wire::Address& a) const = 0;
    // With whatever follows from it on a console.
    virtual void change(const wire::Address& a, std::int32_t v) = 0;
    // Keeps a value whatever its range is: the console may hold some that the editor has never heard of.
    virtual void hold(const wire::Address& a, std::int32_t v) { change(a, v); }
    // Empty for a library entry that is not in use.
    virtual QByteArray block(int type, int number) const = 0;
    virtual std::int32_t setBlock(int type, int number, const QByteArray& data) = 0;
    // A command about the entries of a library, or about pairs of channels. The operands start behind the
    // name of the block.
    virtual std::int32_t command(const QByteArray& name, const QByteArray& block, wire::Reader operands) = 0;
    // The values that an editor has to be told of after the last change or command, besides that itself.
    virtual std::vector<wire::Address> followers() const { return {}; }
    // After a recall, faders travel for as long as the scene says: what one step of its fade times takes.
    // With 0 they jump.
    virtual void setFadeUnit(std::chrono::microseconds) {}
    // Moves them on; returns those that have moved.
    virtual std::vector<wire::Address> travel() { return {}; }
};

// Keeps values and blocks as they came, beside each other: a dump of the input EQ library doesn't change the
// input EQ's parameters.
class PlainStore : public ConsoleStore {
public:
    std::int32_t value(const wire::Address& a) const override;
    void change(const wire::Address& a, std::int32_t v) override { values[a] = v; }
    QByteArray block(int type, int number) const override;
    std::int32_t setBlock(int type, int number, const QByteArray& data) override;
    std::int32_t command(const QByteArray& name, const QByteArray& block, wire::Reader operands) override;

private:
    using BlockKey = std::pair<int, int>; // type and number

    std::map<wire::Address, std::int32_t> values;
    std::map<BlockKey, QByteArray> blocks;
};
