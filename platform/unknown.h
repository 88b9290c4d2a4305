#pragma once

#include "platform/result.h"

#include <QUuid>

#include <atomic>
#include <utility>

using GUID = QUuid;
using IID = QUuid;

// Class and interface ids are written as everybody reads them: uuid(0x6E5CB24E, 0xA0BB, 0x400D, 0x9B75,
// 0x042334A0C76A).
constexpr QUuid uuid(uint a, ushort b, ushort c, ushort d, quint64 e) {
    return {a,
            b,
            c,
            uchar(d >> 8),
            uchar(d),
            uchar(e >> 40),
            uchar(e >> 32),
            uchar(e >> 24),
            uchar(e >> 16),
            uchar(e >> 8),
            uchar(e)};
}

inline constexpr IID IID_IUnknown = uuid(0, 0, 0, 0xC000, 0x000000000046);

// The root of every counted interface. There is no virtual destructor on purpose: objects end by Release, and
// the operations of derived interfaces follow these three directly.
class IUnknown {
public:
    virtual Result QueryInterface(const IID& id, void** out) = 0;
    virtual std::int32_t AddRef() = 0;
    virtual std::int32_t Release() = 0;

protected:
    ~IUnknown() = default;
};

// A counted pointer. Constructing from a raw pointer takes over the reference that the pointer came with;
// share() adds one.
template <class T> class ComPtr {
public:
    ComPtr() = default;
    explicit ComPtr(T* owned)
        : p(owned) {}
    ComPtr(const ComPtr& o)
        : p(o.p) {
        if (p) p->AddRef();
    }
    ComPtr(ComPtr&& o) noexcept
        : p(std::exchange(o.p, nullptr)) {}
    ComPtr& operator=(ComPtr o) noexcept {
        std::swap(p, o.p);
        return *this;
    }
    ~ComPtr() { reset(); }

    static ComPtr share(T* borrowed) {
        if (borrowed) borrowed->AddRef();
        return ComPtr(borrowed);
    }

    void reset() {
        if (T* old = std::exchange(p, nullptr)) old->Release();
    }
    T* get() const { return p; }
    T* operator->() const { return p; }
    T& operator*() const { return *p; }
    explicit operator bool() const { return p != nullptr; }

    // For calls that hand out an interface: object->QueryInterface(id, pointer.out()).
    void** out() {
        reset();
        return reinterpret_cast<void**>(&p);
    }

private:
    T* p = nullptr;
};

// The count behind AddRef and Release.
class RefCount {
public:
    explicit RefCount(std::int32_t start = 1)
        : count(start) {}
    std::int32_t add() { return ++count; }
    std::int32_t drop() { return --count; }
    std::int32_t value() const { return count; }

private:
    std::atomic<std::int32_t> count;
};

// An object with one interface, which ends with its last reference.
template <class Interface, const IID& interfaceId> class CountedObject : public Interface {
public:
    Result QueryInterface(const IID& id, void** out) override {
        const bool known = id == IID_IUnknown || id == interfaceId;
        *out = known ? static_cast<Interface*>(this) : nullptr;
        if (known) AddRef();
        return known ? S_OK : E_NOINTERFACE;
    }
    std::int32_t AddRef() override { return references.add(); }
    std::int32_t Release() override {
        const std::int32_t left = references.drop();
        if (left == 0) delete this;
        return left;
    }

protected:
    virtual ~CountedObject() = default;
    RefCount references;
};
