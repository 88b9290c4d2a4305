#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

class StdIMemAPI;

// Tells where the memory has changed. Called under the API lock.
class ChangeSource {
public:
    // Appends the observer keys of all parameters that were marked, since the last call, as not yet told to
    // their observers or not yet sent to the console. A key may come more than once.
    virtual void takeChangedAddresses(std::vector<unsigned>& keys) = 0;

    struct Marked {
        bool unsent = false;
        bool untold = false;
        unsigned value = 0; // of a parameter that is to be sent
    };
    // Says what a parameter is marked for, and takes the marks away.
    virtual Marked takeMarks(unsigned key) = 0;

protected:
    ~ChangeSource() = default;
};

// Carries stored changes onward: values marked as not sent go to the console, and the observers of all marked
// parameters are told. Whoever stores a change calls either processSingleElement(), to have it done at once,
// or alert(), to have it done by the task's own thread.
//
// The thread holds the API lock for a few values at a time.
class MemAPITask {
public:
    explicit MemAPITask(StdIMemAPI& api);
    ~MemAPITask();

    // From any thread.
    void alert();
    // Distributes the changes of one element on the calling thread, and leaves the others to the task's own.
    void processSingleElement(int element);
    // Distributes every change there is, for a moment in which nothing may be under way.
    void processAll();
    // Takes note of what was changed up to now, and leaves it to be distributed. Under the API lock.
    void collect();
    // Tells the observers of a parameter, whether it is marked or not. False when there are none or when
    // notifications are suspended; in that case they are told afterwards.
    bool alertProxy(int element, int parameter, int channel);

    // Returns at once; the destructor waits. Not under the API lock.
    void requestTermination();

    // -- an interface for others: nothing in this program calls these --
    bool wakeRequest() const { return work; }

private:
    void run();
    bool distributeSome();
    void distribute(unsigned key);

    StdIMemAPI& api;
    // Under the API lock. In descending order, so that the next one is taken from the end.
    std::vector<unsigned> changes;
    std::vector<unsigned> fresh;

    std::mutex mutex;
    std::condition_variable wake;
    std::atomic<bool> work = false;
    std::atomic<bool> stopping = false;
    std::thread thread;
};
