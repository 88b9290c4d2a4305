#include "utilities/circularbuffer.h"

#include <algorithm>
#include <cstring>

CircularBuffer::CircularBuffer(std::int32_t size)
    : size(std::max(size, 1))
    , data(std::make_unique<unsigned char[]>(std::size_t(this->size))) {}

std::int32_t CircularBuffer::write(const unsigned char* source, std::int32_t length) {
    length = std::min(length, size - avail());
    if (!source || length <= 0) return 0;
    const std::int32_t head = headIndex;
    const std::int32_t first = std::min(length, size - head);
    std::memcpy(data.get() + head, source, std::size_t(first));
    std::memcpy(data.get(), source + first, std::size_t(length - first));
    headIndex = (head + length) % size;
    stored.fetch_add(length, std::memory_order_release);
    return length;
}

std::int32_t CircularBuffer::read(unsigned char* target, std::int32_t length) {
    length = std::min(length, avail());
    if (length <= 0) return 0;
    const std::int32_t tail = tailIndex;
    const std::int32_t first = std::min(length, size - tail);
    if (target) {
        std::memcpy(target, data.get() + tail, std::size_t(first));
        std::memcpy(target + first, data.get(), std::size_t(length - first));
    }
    tailIndex = (tail + length) % size;
    stored.fetch_sub(length, std::memory_order_release);
    return length;
}

const unsigned char* CircularBuffer::contiguous(std::int32_t length) const {
    const std::int32_t tail = tailIndex;
    if (length < 1 || length > avail() || length > size - tail) return nullptr;
    return data.get() + tail;
}
