#pragma once

#include "platform/com.h"

#include <QByteArray>

#include <algorithm>

// A stream over bytes in memory. It lives on the stack of whoever lends it to the editor for one call.
class MemoryStream final : public IStream {
public:
    explicit MemoryStream(QByteArray content = {})
        : content(std::move(content)) {}

    const QByteArray& bytes() const { return content; }

    Result QueryInterface(const IID&, void** out) override {
        *out = nullptr;
        return E_NOINTERFACE;
    }
    std::int32_t AddRef() override { return 1; }
    std::int32_t Release() override { return 1; }

    Result Read(void* data, quint32 size, quint32* count) override {
        const auto there = quint32(std::min<qsizetype>(size, content.size() - at));
        std::copy_n(content.constData() + at, there, static_cast<char*>(data));
        at += there;
        if (count) *count = there;
        return there == size ? S_OK : S_FALSE;
    }
    Result Write(const void* data, quint32 size, quint32* count) override {
        content.append(static_cast<const char*>(data), size);
        if (count) *count = size;
        return S_OK;
    }

private:
    QByteArray content;
    qsizetype at = 0;
};
