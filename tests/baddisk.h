#pragma once

#include <dlfcn.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>

// Makes all disks fail for a while. Full or pulled out, they take only the first 1000 bytes of a file; worn
// out, they take everything and keep nothing. It stands before two functions of the system, so that only one
// source of a test program can have it.
class BadDisk {
public:
    enum Fault { None, Full, PulledOut, WornOut };
    explicit BadDisk(Fault fault) { present = fault; }
    ~BadDisk() { present = None; }

    inline static std::atomic<Fault> present = None;
};

extern "C" int fsync(int file) {
    static const auto usual = reinterpret_cast<decltype(&fsync)>(dlsym(RTLD_NEXT, "fsync"));
    if (BadDisk::present != BadDisk::WornOut) return usual(file);
    errno = EIO;
    return -1;
}

extern "C" ssize_t write(int file, const void* bytes, std::size_t size) {
    static const auto usual = reinterpret_cast<decltype(&write)>(dlsym(RTLD_NEXT, "write"));
    struct stat kind {};
    const bool fails = BadDisk::present == BadDisk::Full || BadDisk::present == BadDisk::PulledOut;
    if (fails && file > STDERR_FILENO && fstat(file, &kind) == 0 && S_ISREG(kind.st_mode)) {
        const off_t room = 1000 - lseek(file, 0, SEEK_CUR);
        errno = BadDisk::present == BadDisk::Full ? ENOSPC : EIO;
        if (room <= 0) return -1;
        size = std::min(size, std::size_t(room));
    }
    return usual(file, bytes, size);
}
