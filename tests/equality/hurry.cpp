// Time flies as soon as all threads of the program wait, and hardly passes while one of them works. So an
// evening beside a slow cable takes no longer than the work in it, and nothing is given up only because the
// machine is busy.
//
// The program has these functions in place of the system's, and so have its libraries. Other programs don't
// wait along, so it must not wait for any. Nor can it have the thread sanitizer, which sees only half of Qt's
// locks. A wait of another kind, such as for a mutex or for the end of a thread, counts as work.
#include <dlfcn.h>
#include <poll.h>
#include <pthread.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <ctime>
#include <memory>
#include <mutex>
#include <vector>

// The function that one here has replaced
#define SYSTEMS(name)                                                                                        \
    ([] {                                                                                                    \
        static const auto found = reinterpret_cast<decltype(&::name)>(dlsym(RTLD_NEXT, #name));              \
        return found;                                                                                        \
    }())

namespace {

using namespace std::chrono_literals;
using Time = std::chrono::nanoseconds;
constexpr Time never = Time::max();
constexpr timespec atOnce{};

Time of(const timespec& time) { return std::chrono::seconds(time.tv_sec) + Time(time.tv_nsec); }

Time bySystem(clockid_t clock) {
    timespec time;
    SYSTEMS(clock_gettime)(clock, &time);
    return of(time);
}

std::atomic<Time> flown{24h}; // as if the computer had been started yesterday

Time now() { return bySystem(CLOCK_MONOTONIC) / 20 + flown.load(); }

// When a clock will show that
Time when(clockid_t clock, const timespec& time) {
    return clock == CLOCK_REALTIME ? now() + of(time) - bySystem(clock) : of(time);
}

struct Wait {
    Time due = never;
    const void* condition = nullptr;
    std::vector<pollfd> files{}; // the last one is there to end the wait
    bool isLate = false;
    std::atomic<int> isOver = false;
};

std::mutex guard;             // of all that follows
int awake = 1;                // threads
std::vector<Wait*>& waits() { // some last until the program has ended
    static auto& all = *new std::vector<Wait*>;
    return all;
}

void end(Wait& wait) {
    std::erase(waits(), &wait);
    ++awake; // though it may take long to get a processor
    wait.isOver = true;
}

void wake(Wait& wait) {
    end(wait);
    wait.isOver.notify_one();
    if (!wait.files.empty()) eventfd_write(wait.files.back().fd, 1);
}

void wakeAllDue() {
    const Time time = now();
    for (Wait* const each : std::vector(waits())) {
        if (each->due > time) continue;
        each->isLate = true;
        wake(*each);
    }
}

void fly() {
    Time next = never;
    for (Wait* const each : waits()) {
        std::vector<pollfd>& files = each->files;
        const bool goesOn = !files.empty() && SYSTEMS(ppoll)(files.data(), files.size(), &atOnce, nullptr);
        if (goesOn) return;
        next = std::min(next, each->due);
    }
    if (next != never) flown = flown.load() + std::max(next - now(), 0ns);
}

void fallAsleep() {
    if (--awake == 0) fly();
    wakeAllDue();
}

void begin(Wait& wait) {
    const std::lock_guard lock(guard);
    waits().push_back(&wait);
    fallAsleep();
}

void await(Wait& wait) {
    wait.isOver.wait(false);
    const std::lock_guard lock(guard); // whoever has ended it still looks at it
}

int sleepUntil(Time due) {
    Wait wait{.due = due};
    begin(wait);
    await(wait);
    return 0;
}

int waitFor(pthread_cond_t* condition, pthread_mutex_t* mutex, Time due) {
    Wait wait{.due = due, .condition = condition};
    begin(wait);
    pthread_mutex_unlock(mutex);
    await(wait);
    pthread_mutex_lock(mutex);
    return wait.isLate ? ETIMEDOUT : 0;
}

int tell(const pthread_cond_t* condition, std::size_t atMost) {
    const std::lock_guard lock(guard);
    for (Wait* const each : std::vector(waits())) {
        if (each->condition != condition) continue;
        wake(*each);
        if (--atMost == 0) break;
    }
    return 0;
}

// For those who wait while somebody works for long
void* watch(void*) {
    constexpr timespec pause{0, 1'000'000};
    for (;;) {
        SYSTEMS(nanosleep)(&pause, nullptr);
        const std::lock_guard lock(guard);
        wakeAllDue();
    }
}

[[maybe_unused]] const int watching = [] {
    pthread_t thread;
    return SYSTEMS(pthread_create)(&thread, nullptr, watch, nullptr);
}();

struct Thread {
    void* (*const run)(void*);
    void* const with;
    ~Thread() {
        const std::lock_guard lock(guard);
        fallAsleep();
    }
};

} // namespace

extern "C" {

int pthread_create(pthread_t* id, const pthread_attr_t* how, void* (*run)(void*), void* with) {
    std::unique_lock lock(guard);
    ++awake;
    lock.unlock();
    std::unique_ptr<Thread> thread(new Thread{run, with});
    const auto start = [](void* given) {
        const std::unique_ptr<Thread> thread(static_cast<Thread*>(given));
        return thread->run(thread->with);
    };
    const int result = SYSTEMS(pthread_create)(id, how, start, thread.get());
    if (result == 0) thread.release();
    return result;
}

int clock_gettime(clockid_t clock, timespec* time) noexcept {
    const bool isSteady = clock == CLOCK_MONOTONIC || clock == CLOCK_MONOTONIC_RAW ||
                          clock == CLOCK_MONOTONIC_COARSE || clock == CLOCK_BOOTTIME;
    if (!isSteady) return SYSTEMS(clock_gettime)(clock, time);
    const Time t = now();
    *time = {t / 1s, (t % 1s).count()};
    return 0;
}

int nanosleep(const timespec* time, timespec*) { return sleepUntil(now() + of(*time)); }
int clock_nanosleep(clockid_t clock, int flags, const timespec* time, timespec*) {
    return sleepUntil(flags & TIMER_ABSTIME ? when(clock, *time) : now() + of(*time));
}

int pthread_cond_wait(pthread_cond_t* condition, pthread_mutex_t* mutex) {
    return waitFor(condition, mutex, never);
}
int pthread_cond_clockwait(pthread_cond_t* condition, pthread_mutex_t* mutex, clockid_t clock,
                           const timespec* until) {
    return waitFor(condition, mutex, when(clock, *until));
}
// Which clock it means was told when the condition was made. No computer has run for half the time since
// 1970.
int pthread_cond_timedwait(pthread_cond_t* condition, pthread_mutex_t* mutex, const timespec* until) {
    const bool isSteady = of(*until) < bySystem(CLOCK_REALTIME) / 2;
    return waitFor(condition, mutex, when(isSteady ? CLOCK_MONOTONIC : CLOCK_REALTIME, *until));
}
int pthread_cond_signal(pthread_cond_t* condition) noexcept { return tell(condition, 1); }
int pthread_cond_broadcast(pthread_cond_t* condition) noexcept { return tell(condition, SIZE_MAX); }

int ppoll(pollfd* files, nfds_t count, const timespec* time, const sigset_t* mask) {
    const int ready = SYSTEMS(ppoll)(files, count, &atOnce, mask);
    if (ready != 0 || (time && of(*time) == 0s)) return ready;
    std::vector<pollfd> all(files, files + count);
    all.push_back({eventfd(0, EFD_CLOEXEC), POLLIN, 0});
    Wait wait{.due = time ? now() + of(*time) : never, .files = all};
    begin(wait);
    SYSTEMS(ppoll)(all.data(), all.size(), nullptr, mask);
    std::unique_lock lock(guard);
    if (!wait.isOver) end(wait);
    lock.unlock();
    close(all.back().fd);
    return SYSTEMS(ppoll)(files, count, &atOnce, mask);
}
int poll(pollfd* files, nfds_t count, int milliseconds) {
    const timespec time{milliseconds / 1000, milliseconds % 1000 * 1'000'000};
    return ppoll(files, count, milliseconds < 0 ? nullptr : &time, nullptr);
}
}
