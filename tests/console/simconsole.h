#pragma once

#include "tests/console/store.h"

#include <QList>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <thread>
#include <vector>

// A console to test against. It keeps every value, block and library entry that it is sent, answers as the
// real one does, and says everything on a thread of its own.
//
// All operations may be called from any thread.
class SimConsole {
public:
    using Clock = std::chrono::steady_clock;
    using Address = wire::Address;
    // Takes one whole message, F0 to F7. Called on the console's thread, one at a time.
    using Send = std::function<void(const QByteArray& message)>;

    explicit SimConsole(Send send, std::unique_ptr<ConsoleStore> store = std::make_unique<PlainStore>());
    ~SimConsole();
    SimConsole(const SimConsole&) = delete;
    SimConsole& operator=(const SimConsole&) = delete;

    // One whole message from the editor, F0 to F7.
    void receive(const QByteArray& message);

    // The console's memory
    bool has(const Address& a) const;
    std::int32_t value(const Address& a) const;
    void setValue(const Address& a, std::int32_t v);
    QByteArray block(int type, int number) const;
    void setBlock(int type, int number, const QByteArray& data);
    void setModel(bool with48Channels);
    // For work on its store, while the console does nothing else.
    void meanwhile(const std::function<void()>& work);

    // Its user's acts
    void edit(const Address& a, std::int32_t v);
    // A command about library entries or pairs, as "LibStr__" with the name of a block and the operands.
    // LibAtrbt ends with a value. Not 0 when the console refuses it.
    std::int32_t command(const QByteArray& name, const QByteArray& block, std::initializer_list<int> operands,
                         std::optional<std::int32_t> value = {});
    void editAllChannels(int element, int parameter, const std::vector<std::int32_t>& values);
    void say(const QByteArray& message);
    void sayAlive();
    // Off with 0.
    void setAliveEvery(std::chrono::milliseconds interval);
    // Levels 0 to 127 of the meters that the editor asks for; by default all are 0.
    using Levels = std::function<int(int group, int channel, int point)>;
    void setLevels(Levels levels);

    // Whether faders travel after a recall, and whether it tells where they stand by then. The unit is what
    // one step of the scenes' fade times takes.
    enum class Fades { Jump, Silent, Told };
    void setFades(Fades fades, std::chrono::microseconds unit = std::chrono::milliseconds(10));
    // How long after a recall of a scene was told it is done. No message says that it is.
    void setRecallDelay(std::chrono::milliseconds delay);

    // Ways that other consoles have, and none of which is a fault.
    enum class Manner {
        AnswersTwice,
        BringsNeighbours, // the next channel's value with each that it is asked for
        TellsTime,        // each second
        Echoes,           // whatever it is sent
        Loads,            // and says so when it is asked
    };
    void setManner(Manner manner, bool on);
    // Holds something there that the editor may have never heard of, without a word.
    void hold(const Address& a, std::int32_t v);
    // Has another value there whenever it is asked for.
    void setRestless(std::optional<Address> a);

    // Faults
    void setDevice(int number);
    void setMaker(std::uint8_t byte);
    void setSilent(bool silent); // hears and remembers, but says nothing
    void setDelay(std::chrono::milliseconds delay);
    void setCable(int newBytesPerSecond) { bytesPerSecond = newBytesPerSecond; } // each way; 0 for no limit
    void setUnknown(const Address& a);  // has never heard of this value, either
    void setRefusal(std::int32_t code); // of every command that is answered by a result; 0 accepts
    enum class Fault { Drop, Repeat, Corrupt, Delay, Cut };
    // Befalls `count` of its answers and edits, after `skip` good ones. Corrupt spoils
    // the checksum of the next dump: other messages have none, so nobody would notice. Delay has a message
    // come after the next one. Cut loses its second half.
    // Without a part that a message must hold, it may hit a question that the editor asks by itself.
    void setFault(Fault fault, int count = 1, int skip = 0, const QByteArray& part = {});
    // A fault of what the console is sent, which it then hears wrongly or not at all.
    void setHearingFault(Fault fault, int count = 1, int skip = 0, const QByteArray& part = {});

    // The messages from the editor, in order
    struct Heard {
        Clock::time_point at;
        QByteArray message;
    };
    std::vector<Heard> heard() const;
    int changesHeard() const; // what it was asked isn't counted
    QList<QByteArray> messages() const;
    void forget();
    // False when fewer than `count` messages came in time.
    bool waitForMessages(std::size_t count, std::chrono::milliseconds atMost = std::chrono::seconds(20));
    // Returns once all that was to be said now has been said.
    void settle();
    bool hasSaidAll() const; // and has done all recalls

private:
    using Task = std::function<void()>;
    // The fault on one way of the line.
    struct Line {
        Fault fault = Fault::Drop;
        int left = 0, goodBefore = 0;
        QByteArray part, late;

        QList<QByteArray> pass(const QByteArray& message);
    };

    void run();
    void schedule(Clock::time_point when, Task task);
    QList<QByteArray> afterFaults(const QByteArray& message);
    void transmit(const QByteArray& message);
    void travel(const QByteArray& message) const; // takes as long as the cable does
    void repeatAlive(int generation);
    void repeatStreams();
    void repeatFades();
    void repeatTime();

    // Everything below is called under the mutex.
    void answer(const QByteArray& message);
    void tellFollowers();
    void moveFaders();
    void understand(const QByteArray& message);
    void takeDump(wire::Reader body);
    void takeChange(wire::Reader body);
    void takeCommand(wire::Reader body);
    std::int32_t obey(const QByteArray& command, const QByteArray& name, wire::Reader operands);
    void takeDumpRequest(wire::Reader body);
    void takeRequest(wire::Reader body);
    void tell(const Address& a);
    void beRestless();
    bool has(Manner manner) const { return manners.contains(manner); }
    void takeStreamRequest(wire::Reader body);
    void tellUse(const QByteArray& library, int start);
    QByteArray meters(const QByteArray& request) const;
    QByteArray timeCode() const;

    const Send send;
    mutable std::mutex mutex;
    std::condition_variable changed;

    const std::unique_ptr<ConsoleStore> store;
    struct Arriving {
        int next = 0; // packet
        QByteArray data;
    };
    std::map<std::pair<int, int>, Arriving> arriving; // by type and number
    std::vector<Heard> log;
    int changes = 0;

    wire::Device device = 0;
    bool silent = false;
    std::chrono::milliseconds delay{0};
    std::atomic<int> bytesPerSecond = 0;
    std::int32_t refusal = 0;
    std::set<Address> unknown;
    std::set<Manner> manners;
    std::optional<Address> restless;
    Line speaking, hearing;

    std::chrono::milliseconds aliveEvery{0};
    int aliveGeneration = 0;
    // Meters and time code are sent while the editor goes on asking: its request, and when it lapses.
    std::map<QByteArray, Clock::time_point> streams;
    QByteArray lastStreamed;
    bool streaming = false;
    Levels levels;
    int frame = 0, second = 0;

    Fades fades = Fades::Jump;
    bool fading = false; // looks after them again and again
    std::chrono::milliseconds recallDelay{0};
    int recallsToDo = 0;

    std::multimap<Clock::time_point, Task> agenda;
    int unsaid = 0; // answers on the agenda
    bool ending = false;
    std::thread thread;
};
