#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

// Bytes from one thread to another, without a lock. Exactly one thread writes and exactly one reads; each may
// act on an old count of the other, which only makes it see less room or fewer bytes.
class CircularBuffer {
public:
    explicit CircularBuffer(std::int32_t size);

    std::int32_t avail() const { return stored.load(std::memory_order_acquire); }
    std::int32_t head() const { return headIndex; }
    std::int32_t tail() const { return tailIndex; }

    // Returns how many bytes there was room for.
    std::int32_t write(const unsigned char* data, std::int32_t length);
    // Returns how many bytes were there. Null data skips them.
    std::int32_t read(unsigned char* data, std::int32_t length);

    // -- an interface for others: nothing in this program calls these --
    // The next bytes where they lie, when that many are stored in one piece; else null. They stay in the
    // buffer until they are skipped.
    const unsigned char* contiguous(std::int32_t length) const;

private:
    const std::int32_t size;
    const std::unique_ptr<unsigned char[]> data;
    std::atomic<std::int32_t> headIndex = 0; // moved by the writer only
    std::atomic<std::int32_t> tailIndex = 0; // moved by the reader only
    std::atomic<std::int32_t> stored = 0;
};
