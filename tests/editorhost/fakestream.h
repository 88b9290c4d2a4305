#pragma once

#include "platform/com.h"

#include <QByteArray>

#include <algorithm>
#include <cstring>

// A stream that fails at one of its operations, or hands out less than was asked for.
class FakeStream final : public IStream {
public:
    explicit FakeStream(const QByteArray& content = {})
        : content(content) {}

    Result QueryInterface(const IID&, void**) override { return E_NOINTERFACE; }
    std::int32_t AddRef() override { return 2; }
    std::int32_t Release() override { return 1; }
    Result Read(void* data, quint32 size, quint32* count) override {
        largest = std::max(largest, size);
        *count = std::min(size, quint32(content.size() - position));
        std::memcpy(data, content.constData() + position, *count);
        position += *count;
        return *count == size ? S_OK : S_FALSE;
    }
    Result Write(const void* data, quint32 size, quint32* count) override {
        if (++operations == failing) return E_FAIL;
        *count = size;
        content.append(static_cast<const char*>(data), size);
        return S_OK;
    }

    QByteArray content;
    qsizetype position = 0;
    quint32 largest = 0;
    int operations = 0;
    int failing = 0;
};
