// Time stands still while a thread of the program works, and flies as soon as all of them wait. So an evening
// beside a slow cable takes no longer than the work in it, and nothing is given up only because the machine
// is busy. Only one thread works at a time, and which is the next is up to dice that always fall the same
// way: so an evening can be played again, together with all that crossed in it.
//
// The program has these functions in place of the system's, and so have its libraries. Other programs don't
// wait along, so it must not wait for any. Nor can it have the thread sanitizer, which sees only half of Qt's
// locks.
#include "tests/equality/hurry.h"

#include <dlfcn.h>
#include <linux/futex.h>
#include <poll.h>
#include <pthread.h>
#include <sys/eventfd.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdarg>
#include <cstdint>
#include <cstdlib>
#include <ctime>
#include <vector>

namespace {

using namespace std::chrono_literals;
using Time = std::chrono::nanoseconds;
constexpr Time never = Time::max();
constexpr timespec atOnce{};

// The functions that those at the end have replaced
struct System {
#define SYSTEMS(name) decltype(&::name) name = reinterpret_cast<decltype(&::name)>(dlsym(RTLD_NEXT, #name))
    SYSTEMS(ppoll);
    SYSTEMS(pthread_create);
    SYSTEMS(pthread_join);
    SYSTEMS(pthread_mutex_trylock);
    SYSTEMS(pthread_mutex_unlock);
    SYSTEMS(syscall);
#undef SYSTEMS
};
const System& system() {
    static const System all;
    return all;
}

Time of(const timespec& time) { return std::chrono::seconds(time.tv_sec) + Time(time.tv_nsec); }

// Who waits is ready to go on when it's due, when somebody calls or when a file is ready, whichever comes
// first.
struct Thread {
    Time due{};
    const void* call = nullptr;
    pollfd* files = nullptr;
    nfds_t fileCount = 0;
    bool isCalled = false;
    int hasTurn = false;
};

// All this belongs to the thread that has its turn.
constinit Time flown = 24h; // as if the computer had been started yesterday
constinit Time slept = 0h;
constexpr Time firstDay = 55 * 365 * 24h; // by the calendar
constinit Thread first;
constinit thread_local Thread* self = &first;
std::vector<Thread*>& waiting() { // some wait until the program has ended
    static auto& all = *new std::vector<Thread*>;
    return all;
}
std::vector<pthread_t>& running() {
    static auto& all = *new std::vector<pthread_t>;
    return all;
}
std::uint32_t dice() {
    static std::uint32_t last = 1;
    last ^= last << 13;
    last ^= last >> 17;
    return last ^= last << 5;
}

// Each look takes some time, for those who look until it is late.
Time now() { return flown += 1us; }

bool isReady(const Thread& each) {
    return each.isCalled || each.due <= flown ||
           (each.files && system().ppoll(each.files, each.fileCount, &atOnce, nullptr) != 0);
}

Thread& next() {
    for (std::vector<Thread*> ready;;) {
        std::ranges::copy_if(waiting(), std::back_inserter(ready),
                             [](Thread* each) { return isReady(*each); });
        if (!ready.empty()) {
            Thread* const chosen = ready[dice() % ready.size()];
            std::erase(waiting(), chosen);
            return *chosen;
        }
        flown = (*std::ranges::min_element(waiting(), {}, &Thread::due))->due;
        if (flown != never) continue;
        static constexpr char text[] = "Every thread waits for ever.\n";
        system().syscall(SYS_write, STDERR_FILENO, text, sizeof text - 1);
        std::abort();
    }
}

void giveTurn(Thread& to) {
    std::atomic_ref(to.hasTurn) = true;
    system().syscall(SYS_futex, &to.hasTurn, FUTEX_WAKE_PRIVATE, 1, nullptr, nullptr, 0);
}

void awaitTurn() {
    const std::atomic_ref hasTurn(self->hasTurn);
    while (!hasTurn.exchange(false))
        system().syscall(SYS_futex, &self->hasTurn, FUTEX_WAIT_PRIVATE, 0, nullptr, nullptr, 0);
}

// Whether somebody has called
bool wait(Time due, const void* call = nullptr, pollfd* files = nullptr, nfds_t fileCount = 0) {
    *self = {due, call, files, fileCount};
    waiting().push_back(self);
    if (Thread& other = next(); &other != self) giveTurn(other), awaitTurn();
    return self->isCalled;
}

int call(const void* which, std::size_t atMost = SIZE_MAX) {
    int called = 0;
    for (Thread* const each : waiting()) {
        if (each->call != which || each->isCalled || !atMost) continue;
        each->isCalled = true;
        --atMost;
        ++called;
    }
    return called;
}

// By the clock that stands still while the computer sleeps
Time when(clockid_t clock, const timespec& time) {
    return of(time) - (clock == CLOCK_REALTIME ? firstDay + slept : 0h);
}

int waitFor(pthread_cond_t* condition, pthread_mutex_t* mutex, Time due) {
    pthread_mutex_unlock(mutex);
    const bool isCalled = wait(due, condition);
    pthread_mutex_lock(mutex);
    return isCalled ? 0 : ETIMEDOUT;
}

long waitForWord(const int* word, int operation, int value, const timespec* time) {
    if (*word != value) return errno = EAGAIN, -1;
    const bool isUntil = operation == FUTEX_WAIT_BITSET;
    return wait(!time ? never : isUntil ? of(*time) : now() + of(*time), word) ? 0 : (errno = ETIMEDOUT, -1);
}

// A thread has come to its end when all that it kept for itself is gone, too.
void end(void* thread);
pthread_key_t lastOfAll() {
    static const pthread_key_t key = [] {
        pthread_key_t made;
        pthread_key_create(&made, end);
        return made;
    }();
    return key;
}
void end(void* thread) {
    if (self->due != never) { // others may still come in this round
        self->due = never;
        pthread_setspecific(lastOfAll(), thread);
        return;
    }
    std::erase(running(), pthread_self());
    call(reinterpret_cast<const void*>(pthread_self()));
    delete self;
    giveTurn(next());
}

// In the end the address sanitizer looks for what was left, while nobody may go on.
constinit bool isOver = false;
[[gnu::destructor]] void programEnds() { isOver = true; }

struct Start {
    void* (*run)(void*);
    void* with;
    Thread* thread;
};

} // namespace

void sleepDeeply(Time time) { slept += time; }

extern "C" {

int pthread_create(pthread_t* id, const pthread_attr_t* how, void* (*run)(void*), void* with) {
    const auto start = [](void* given) {
        const Start start = *static_cast<Start*>(given);
        delete static_cast<Start*>(given);
        self = start.thread;
        awaitTurn();
        pthread_setspecific(lastOfAll(), self);
        return start.run(start.with);
    };
    auto* const thread = new Thread;
    if (const int failure = system().pthread_create(id, how, start, new Start{run, with, thread}))
        return failure;
    waiting().push_back(thread);
    running().push_back(*id);
    return 0;
}
int pthread_join(pthread_t id, void** result) {
    while (std::ranges::count(running(), id)) wait(never, reinterpret_cast<const void*>(id));
    return system().pthread_join(id, result);
}

int clock_gettime(clockid_t clock, timespec* time) noexcept {
    const bool isOfDay = clock == CLOCK_REALTIME || clock == CLOCK_REALTIME_COARSE;
    const Time t = now() + (isOfDay ? firstDay + slept : clock == CLOCK_BOOTTIME ? slept : 0h);
    *time = {t / 1s, (t % 1s).count()};
    return 0;
}
int nanosleep(const timespec* time, timespec*) { return wait(now() + of(*time)); }
int clock_nanosleep(clockid_t clock, int flags, const timespec* time, timespec*) {
    return wait(flags & TIMER_ABSTIME ? when(clock, *time) : now() + of(*time));
}
int sched_yield() noexcept { return isOver ? int(system().syscall(SYS_sched_yield)) : wait(now()); }

int pthread_mutex_lock(pthread_mutex_t* mutex) noexcept {
    if (dice() % 64 == 0) wait(flown); // so that all orders come
    for (;;) {
        const int result = system().pthread_mutex_trylock(mutex);
        if (result != EBUSY) return result;
        wait(never, mutex);
    }
}
int pthread_mutex_unlock(pthread_mutex_t* mutex) noexcept {
    const int result = system().pthread_mutex_unlock(mutex);
    call(mutex);
    return result;
}

int pthread_cond_wait(pthread_cond_t* condition, pthread_mutex_t* mutex) {
    return waitFor(condition, mutex, never);
}
int pthread_cond_clockwait(pthread_cond_t* condition, pthread_mutex_t* mutex, clockid_t clock,
                           const timespec* until) {
    return waitFor(condition, mutex, when(clock, *until));
}
// Which clock it means was told when the condition was made. No computer has run for so long.
int pthread_cond_timedwait(pthread_cond_t* condition, pthread_mutex_t* mutex, const timespec* until) {
    const bool isSteady = of(*until) < firstDay;
    return waitFor(condition, mutex, when(isSteady ? CLOCK_MONOTONIC : CLOCK_REALTIME, *until));
}
int pthread_cond_signal(pthread_cond_t* condition) noexcept { return call(condition, 1), 0; }
int pthread_cond_broadcast(pthread_cond_t* condition) noexcept { return call(condition), 0; }

int ppoll(pollfd* files, nfds_t count, const timespec* time, const sigset_t* mask) {
    wait(time ? now() + of(*time) : never, nullptr, files, count);
    return system().ppoll(files, count, &atOnce, mask);
}
int poll(pollfd* files, nfds_t count, int milliseconds) {
    const timespec time{milliseconds / 1000, milliseconds % 1000 * 1'000'000};
    return ppoll(files, count, milliseconds < 0 ? nullptr : &time, nullptr);
}

// Qt's mutexes and the standard library's atomics wait by this one.
long syscall(long number, ...) noexcept {
    va_list list;
    va_start(list, number);
    long with[6];
    for (long& each : with) each = va_arg(list, long);
    va_end(list);
    const auto* const word = reinterpret_cast<const int*>(with[0]);
    const int operation = number == SYS_futex ? int(with[1]) & FUTEX_CMD_MASK : -1;
    if (operation == FUTEX_WAIT || operation == FUTEX_WAIT_BITSET)
        return waitForWord(word, operation, int(with[2]), reinterpret_cast<const timespec*>(with[3]));
    if (operation == FUTEX_WAKE) return call(word, std::size_t(with[2]));
    if (operation == FUTEX_WAKE_OP) call(word), call(reinterpret_cast<const int*>(with[4]));
    return system().syscall(number, with[0], with[1], with[2], with[3], with[4], with[5]);
}
}
