#include "platform/apilock.h"

#include <QtGlobal>

namespace {
thread_local int threadDepth = 0;
// The address of a thread's own counter names the thread.
void* self() { return &threadDepth; }
} // namespace

void ApiLock::lock() {
    mutex.lock();
    owner = self();
    ++depth;
    ++threadDepth;
}

void ApiLock::unlock() {
    Q_ASSERT(heldByThisThread());
    if (--depth == 0) owner = nullptr;
    --threadDepth;
    mutex.unlock();
}

bool ApiLock::tryLock() {
    if (!mutex.try_lock()) return false;
    owner = self();
    ++depth;
    ++threadDepth;
    return true;
}

bool ApiLock::heldByThisThread() const { return owner == self(); }

void ApiLock::assertNoneHeld([[maybe_unused]] const char* about) {
#ifndef QT_NO_DEBUG
    if (threadDepth != 0) qFatal("%s while this thread holds the API lock", about);
#endif
}
