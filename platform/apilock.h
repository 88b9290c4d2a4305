#pragma once

#include "platform/result.h"

#include <atomic>
#include <mutex>

// The recursive lock around the memory image.
//
// While a thread holds one it must not wait for the console, for the GUI thread or for another thread, nor
// sleep, show a dialog or run an event loop: whoever is to answer may need the lock first. Everything that
// waits calls assertNoneHeld(). Order of locks: synchronisation slot, this lock, then leaf locks.
class ApiLock {
public:
    void lock();
    void unlock();
    bool tryLock();

    bool heldByThisThread() const;

    // Stops a debug build with the reason when the calling thread holds a lock.
    static void assertNoneHeld(const char* about);

private:
    std::recursive_mutex mutex;
    std::atomic<void*> owner = nullptr;
    int depth = 0;
};

using ApiLocker = std::lock_guard<ApiLock>;
