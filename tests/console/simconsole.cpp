#include "tests/console/simconsole.h"

#include "tests/console/blocks.h"

using namespace std::chrono_literals;
using wire::Reader;
using wire::Writer;

namespace {

constexpr auto StreamInterval = 40ms; // 25 frames a second
constexpr auto FadeInterval = 40ms;
constexpr auto StreamLapse = 10s; // the editor asks again every 8 s
constexpr int MeterData = 0x21, TimeCode = 0x2B;
constexpr int OverIndicators = 16; // the meter group that holds 24 bits in each of 5 rows
constexpr SimConsole::Address ModelName{437, 1, 0};
constexpr SimConsole::Address LoadingStatus{461, 3, 0}, Seconds{293, 0, 5};
constexpr int EntryAttribute = 325;
constexpr int ChecksumError = -2, OutOfOrder = -6;

} // namespace

SimConsole::SimConsole(Send send, std::unique_ptr<ConsoleStore> store)
    : send(std::move(send))
    , store(std::move(store)) {
    setModel(true);
    thread = std::thread([this] { run(); });
}

SimConsole::~SimConsole() {
    {
        const std::lock_guard lock(mutex);
        ending = true;
    }
    changed.notify_all();
    thread.join();
}

// ---- its own thread

void SimConsole::run() {
    std::unique_lock lock(mutex);
    while (!ending) {
        if (agenda.empty()) {
            changed.wait(lock);
        } else if (const auto next = agenda.begin(); next->first > Clock::now()) {
            changed.wait_until(lock, Clock::time_point(next->first));
        } else {
            const Task task = std::move(next->second);
            agenda.erase(next);
            lock.unlock();
            task();
            lock.lock();
        }
    }
}

void SimConsole::schedule(Clock::time_point when, Task task) {
    agenda.emplace(when, std::move(task));
    changed.notify_all();
}

void SimConsole::answer(const QByteArray& message) {
    ++unsaid;
    schedule(Clock::now() + delay, [this, message] {
        for (const QByteArray& m : afterFaults(message)) transmit(m);
        const std::lock_guard lock(mutex);
        --unsaid;
        changed.notify_all();
    });
}

QList<QByteArray> SimConsole::Line::pass(const QByteArray& message) {
    if (!late.isEmpty()) return {message, std::exchange(late, {})};
    if (left == 0 || !message.contains(part) || goodBefore-- > 0) return {message};
    const bool isDump = message.size() > 2 && wire::kindOf(message) == wire::Dump;
    if (fault == Fault::Corrupt && !isDump) {
        goodBefore = 0;
        return {message};
    }
    --left;
    goodBefore = 0;
    QByteArray wrong = message;
    switch (fault) {
    case Fault::Drop:
        return {};
    case Fault::Repeat:
        return {message, message};
    case Fault::Delay:
        late = message;
        return {};
    case Fault::Cut:
        return {message.first(message.size() / 2) + '\xF7'};
    case Fault::Corrupt:
        wrong[wrong.size() - 2] = char(wrong[wrong.size() - 2] ^ 1);
        break;
    }
    return {wrong};
}

QList<QByteArray> SimConsole::afterFaults(const QByteArray& message) {
    const std::lock_guard lock(mutex);
    return speaking.pass(message);
}

void SimConsole::transmit(const QByteArray& message) {
    {
        const std::lock_guard lock(mutex);
        if (silent) return;
    }
    travel(message);
    send(message);
}

void SimConsole::travel(const QByteArray& message) const {
    const int speed = bytesPerSecond;
    if (speed > 0) std::this_thread::sleep_for(1s * double(message.size()) / speed);
}

void SimConsole::settle() {
    std::unique_lock lock(mutex);
    changed.wait(lock, [this] { return unsaid == 0; });
}

bool SimConsole::hasSaidAll() const {
    const std::lock_guard lock(mutex);
    return unsaid == 0 && recallsToDo == 0;
}

// ---- what the console holds

bool SimConsole::has(const Address& a) const {
    const std::lock_guard lock(mutex);
    return store->has(a);
}

std::int32_t SimConsole::value(const Address& a) const {
    const std::lock_guard lock(mutex);
    return store->value(a);
}

void SimConsole::setValue(const Address& a, std::int32_t v) {
    const std::lock_guard lock(mutex);
    store->change(a, v);
}

QByteArray SimConsole::block(int type, int number) const {
    const std::lock_guard lock(mutex);
    return store->block(type, number);
}

void SimConsole::setBlock(int type, int number, const QByteArray& data) {
    const std::lock_guard lock(mutex);
    store->setBlock(type, number, data);
}

void SimConsole::setModel(bool with48Channels) {
    setValue(ModelName, with48Channels ? 0x2D343820 : 0x2D333220);
}

void SimConsole::meanwhile(const std::function<void()>& work) {
    const std::lock_guard lock(mutex);
    work();
}

// ---- what its user does

void SimConsole::edit(const Address& a, std::int32_t v) {
    const std::lock_guard lock(mutex);
    moveFaders();
    store->change(a, v);
    answer(wire::parameterChange(device, a, v));
    tellFollowers();
}

void SimConsole::tellFollowers() {
    for (const Address& each : store->followers())
        answer(wire::parameterChange(device, each, store->value(each)));
}

std::int32_t SimConsole::command(const QByteArray& name, const QByteArray& block,
                                 std::initializer_list<int> operands, std::optional<std::int32_t> value) {
    const std::lock_guard lock(mutex);
    moveFaders();
    Writer message = wire::command(device, name, block);
    for (const int operand : operands) message.word(operand);
    if (value) message.value(*value);
    const QByteArray whole = message.end();
    constexpr qsizetype head = 22; // up to the name of the block
    const std::int32_t result = obey(name, block, Reader(QByteArrayView(whole).sliced(head).chopped(1)));
    if (!result) answer(whole);
    tellFollowers();
    return result;
}

void SimConsole::editAllChannels(int element, int parameter, const std::vector<std::int32_t>& channelValues) {
    constexpr int EveryChannel = 126;
    const std::lock_guard lock(mutex);
    Writer change(wire::Change, device);
    change.byte(0x01).address({element, parameter, EveryChannel});
    for (int channel = 0; const std::int32_t v : channelValues) {
        store->change({element, parameter, channel++}, v);
        change.value(v);
    }
    answer(change.end());
}

void SimConsole::say(const QByteArray& message) {
    const std::lock_guard lock(mutex);
    answer(message);
}

void SimConsole::sayAlive() {
    const std::lock_guard lock(mutex);
    answer(wire::alive(device));
}

void SimConsole::setAliveEvery(std::chrono::milliseconds interval) {
    const std::lock_guard lock(mutex);
    aliveEvery = interval;
    const int generation = ++aliveGeneration;
    if (interval > 0ms) schedule(Clock::now(), [this, generation] { repeatAlive(generation); });
}

void SimConsole::repeatAlive(int generation) {
    QByteArray message;
    {
        const std::lock_guard lock(mutex);
        if (generation != aliveGeneration) return;
        message = wire::alive(device);
        schedule(Clock::now() + aliveEvery, [this, generation] { repeatAlive(generation); });
    }
    transmit(message);
}

void SimConsole::setLevels(Levels newLevels) {
    const std::lock_guard lock(mutex);
    levels = std::move(newLevels);
}

void SimConsole::setFades(Fades newFades, std::chrono::microseconds unit) {
    const std::lock_guard lock(mutex);
    fades = newFades;
    store->setFadeUnit(fades == Fades::Jump ? 0us : unit);
    moveFaders();
    if (fades != Fades::Jump && !std::exchange(fading, true))
        schedule(Clock::now(), [this] { repeatFades(); });
}

void SimConsole::setRecallDelay(std::chrono::milliseconds newDelay) {
    const std::lock_guard lock(mutex);
    recallDelay = newDelay;
}

void SimConsole::repeatFades() {
    const std::lock_guard lock(mutex);
    moveFaders();
    schedule(Clock::now() + FadeInterval, [this] { repeatFades(); });
}

void SimConsole::moveFaders() {
    for (const Address& each : store->travel())
        if (fades == Fades::Told) answer(wire::parameterChange(device, each, store->value(each)));
}

// ---- its manners

void SimConsole::setManner(Manner manner, bool on) {
    const std::lock_guard lock(mutex);
    const bool before = has(manner);
    on ? void(manners.insert(manner)) : void(manners.erase(manner));
    if (manner == Manner::Loads) store->change(LoadingStatus, on);
    if (manner == Manner::TellsTime && on && !before) schedule(Clock::now(), [this] { repeatTime(); });
}

void SimConsole::repeatTime() {
    const std::lock_guard lock(mutex);
    if (!has(Manner::TellsTime)) return;
    answer(wire::parameterChange(device, Seconds, ++second % 60));
    schedule(Clock::now() + 1s, [this] { repeatTime(); });
}

void SimConsole::hold(const Address& a, std::int32_t v) {
    const std::lock_guard lock(mutex);
    store->hold(a, v);
}

void SimConsole::setRestless(std::optional<Address> a) {
    const std::lock_guard lock(mutex);
    restless = a;
}

void SimConsole::beRestless() {
    if (restless) store->change(*restless, (store->value(*restless) + 1) % 60);
}

// ---- what goes wrong

void SimConsole::setDevice(int number) {
    const std::lock_guard lock(mutex);
    device.number = number;
}

void SimConsole::setMaker(std::uint8_t byte) {
    const std::lock_guard lock(mutex);
    device.maker = byte;
}

void SimConsole::setSilent(bool on) {
    const std::lock_guard lock(mutex);
    silent = on;
}

void SimConsole::setDelay(std::chrono::milliseconds newDelay) {
    const std::lock_guard lock(mutex);
    delay = newDelay;
}

void SimConsole::setUnknown(const Address& a) {
    const std::lock_guard lock(mutex);
    unknown.insert(a);
}

void SimConsole::setRefusal(std::int32_t code) {
    const std::lock_guard lock(mutex);
    refusal = code;
}

void SimConsole::setFault(Fault newFault, int count, int skip, const QByteArray& part) {
    const std::lock_guard lock(mutex);
    speaking = {newFault, count, skip, part, {}};
}

void SimConsole::setHearingFault(Fault newFault, int count, int skip, const QByteArray& part) {
    const std::lock_guard lock(mutex);
    hearing = {newFault, count, skip, part, {}};
}

// ---- what it heard

int SimConsole::changesHeard() const {
    const std::lock_guard lock(mutex);
    return changes;
}

std::vector<SimConsole::Heard> SimConsole::heard() const {
    const std::lock_guard lock(mutex);
    return log;
}

QList<QByteArray> SimConsole::messages() const {
    QList<QByteArray> all;
    for (const Heard& h : heard()) all.append(h.message);
    return all;
}

void SimConsole::forget() {
    const std::lock_guard lock(mutex);
    log.clear();
}

bool SimConsole::waitForMessages(std::size_t count, std::chrono::milliseconds atMost) {
    std::unique_lock lock(mutex);
    return changed.wait_until(lock, Clock::now() + atMost, [&] { return log.size() >= count; });
}

void SimConsole::receive(const QByteArray& message) {
    travel(message);
    const std::lock_guard lock(mutex);
    log.push_back({Clock::now(), message});
    const int kind = message.size() > 2 ? message[2] & 0xF0 : 0;
    changes += kind != wire::Request && kind != wire::DumpRequest;
    for (const QByteArray& m : hearing.pass(message)) {
        if (has(Manner::Echoes)) answer(m);
        understand(m);
    }
    changed.notify_all();
}

void SimConsole::understand(const QByteArray& message) {
    moveFaders();
    Reader header(message);
    if (header.byte() != 0xF0 || header.byte() != device.maker || !message.endsWith('\xF7')) return;
    const int status = header.byte();
    if ((status & 0x0F) != device.number || header.byte() != wire::Family) return;
    const Reader body(header.remaining().chopped(1));
    if ((status & 0xF0) == wire::Dump) return takeDump(body);

    Reader behindModel = body;
    if (behindModel.byte() != wire::Model) return;
    switch (status & 0xF0) {
    case wire::Change: {
        Reader rest = behindModel;
        const int command = rest.byte();
        if (command == 0x01) takeChange(rest);
        if (command == 0x00) takeCommand(rest);
        break;
    }
    case wire::DumpRequest:
        takeDumpRequest(behindModel);
        break;
    case wire::Request:
        takeRequest(behindModel);
        break;
    }
}

void SimConsole::takeChange(Reader body) {
    const Address a = body.address();
    const std::int32_t v = body.value();
    if (body.atEnd()) store->change(a, v);
}

void SimConsole::takeRequest(Reader body) {
    const Reader whole = body;
    switch (body.byte()) {
    case 0x01: {
        const Address a = body.address();
        if (body.atEnd() && !unknown.contains(a)) tell(a);
        break;
    }
    case 0x00:
        if (body.name() == "LibExist") {
            const QByteArray library = body.name();
            const int start = body.word();
            if (body.atEnd()) tellUse(library, start);
        }
        break;
    case MeterData:
    case TimeCode:
        takeStreamRequest(whole);
        break;
    }
}

void SimConsole::tell(const Address& a) {
    if (a == restless) beRestless();
    const QByteArray told = wire::parameterChange(device, a, store->value(a));
    answer(told);
    if (has(Manner::AnswersTwice)) answer(told);
    const Address next{a.element, a.parameter, a.channel + 1};
    if (has(Manner::BringsNeighbours)) answer(wire::parameterChange(device, next, store->value(next)));
}

void SimConsole::tellUse(const QByteArray& library, int start) {
    const wire::BlockRun* run = wire::libraryNamed(library);
    if (!run) return;
    const auto used = [&](int entry) { return !store->block(run->type, entry).isEmpty(); };
    int first = start;
    while (first < 0x200 && !used(first)) ++first;
    const bool more = first < 0x200;
    int last = first;
    while (more && last + 1 < 0x200 && used(last + 1)) ++last;
    answer(wire::command(device, "LibExist", library)
               .byte(more)
               .word(start)
               .word(more ? first : 0)
               .word(more ? last : 0)
               .end());
}

// ---- blocks

void SimConsole::takeDumpRequest(Reader body) {
    const int type = body.byte();
    const int number = body.word();
    if (!body.atEnd()) return;
    beRestless();
    for (const QByteArray& packet : wire::dump(device, type, number, store->block(type, number)))
        answer(packet);
}

void SimConsole::takeDump(Reader body) {
    const int count = body.word();
    const QByteArrayView counted = body.remaining().chopped(body.remaining().isEmpty() ? 0 : 1);
    if (!body.ok() || counted.size() != count || body.byte() != wire::Model) return;
    const int type = body.byte();
    const int number = body.word();
    const int last = body.byte();
    const int index = body.byte();
    const wire::BlockRun* run = wire::runOf(type, number);
    if (!body.ok() || body.remaining().isEmpty() || !run) return;

    Arriving& dump = arriving[{type, number}];
    if (index == 0) dump = {};
    std::int32_t result = refusal;
    if (wire::checksum(counted) != std::uint8_t(body.remaining().back())) result = ChecksumError;
    if (index != dump.next) result = OutOfOrder;
    if (!result) {
        dump.data += wire::unpack(body.remaining().chopped(1));
        ++dump.next;
    }
    if (index < last) {
        // Only the last packet's answer carries a result, so a bad one before it is left unanswered.
        if (!result) answer(wire::command(device, "RBulkPkt", run->name).word(number).word(0).end());
        return;
    }
    if (!result) result = store->setBlock(type, number, dump.data);
    arriving.erase({type, number});
    answer(wire::command(device, "RBulkRcv", run->name).word(number).result(result).end());
}

// ---- library commands

std::int32_t SimConsole::obey(const QByteArray& command, const QByteArray& name, Reader operands) {
    const bool recalls = name == "SCENE___" && (command == "LibRcl__" || command == "LibRclUd");
    if (!recalls || recallDelay == 0ms) return store->command(command, name, operands);
    ++recallsToDo;
    schedule(Clock::now() + recallDelay, [=, this, numbers = operands.remaining().toByteArray()] {
        const std::lock_guard lock(mutex);
        --recallsToDo;
        moveFaders();
        store->command(command, name, Reader(numbers));
    });
    return 0;
}

void SimConsole::takeCommand(Reader body) {
    const QByteArray command = body.name();
    const QByteArray name = body.name();
    const Reader operands = body;
    const int entry = body.word();
    const int second = body.word();
    if (!body.ok()) return;
    const std::int32_t result = refusal ? refusal : obey(command, name, operands);
    if (!wire::libraryNamed(name)) return;
    if (command == "LibStr__")
        answer(wire::command(device, "RLibStr_", name).word(entry).word(second).result(result).end());
    if (command == "LibClr__")
        answer(wire::command(device, "RLibClr_", name).word(entry).word(0).word(0).result(result).end());
    if (command == "LibAtrbt" && second == EntryAttribute && body.word() == 0)
        answer(wire::command(device, "RLibAtrb", name).result(result).end());
}

// ---- meters and time code

void SimConsole::takeStreamRequest(Reader body) {
    const QByteArray request = body.remaining().toByteArray();
    const int kind = body.byte();
    const bool stop = body.byte() == 0x7F;
    if (!body.ok()) return;
    if (stop)
        std::erase_if(streams, [&](const auto& s) { return s.first.front() == kind; });
    else
        streams[request] = Clock::now() + StreamLapse;
    if (streaming || streams.empty()) return;
    streaming = true;
    schedule(Clock::now(), [this] { repeatStreams(); });
}

// Levels and time code give way to everything else, and newer ones take their place. So they never queue,
// however slow the cable is.
void SimConsole::repeatStreams() {
    std::unique_lock lock(mutex);
    std::erase_if(streams, [now = Clock::now()](const auto& s) { return s.second < now; });
    streaming = !streams.empty();
    if (!streaming) return;
    ++frame;
    schedule(Clock::now() + StreamInterval, [this] { repeatStreams(); });
    for (auto left = streams.size(); left > 0 && !streams.empty(); --left) {
        const auto next = streams.upper_bound(lastStreamed);
        lastStreamed = next == streams.end() ? streams.begin()->first : next->first;
        const QByteArray message = lastStreamed.front() == TimeCode ? timeCode() : meters(lastStreamed);
        lock.unlock();
        transmit(message);
        lock.lock();
        if (unsaid > 0) break;
    }
}

QByteArray SimConsole::timeCode() const {
    const int seconds = frame / 25;
    return Writer(wire::Change, device)
        .byte(TimeCode)
        .byte(seconds / 3600 % 24)
        .byte(seconds / 60 % 60)
        .byte(seconds % 60)
        .byte(frame % 25)
        .end();
}

// Gain reduction grows with the level, up to 24 dB, and is told the other way round.
static bool showsReduction(int group, int point) {
    switch (group) {
    case 0: // inputs
        return point == 7 || point == 8;
    case 1: // mixes, matrices, stereo outputs
    case 2:
    case 3:
        return point == 5;
    case 15: // effects
        return point <= 7;
    default:
        return false;
    }
}

QByteArray SimConsole::meters(const QByteArray& request) const {
    Reader r(request);
    r.byte();
    const int group = r.byte();
    const int point = r.byte();
    const int high = r.byte();
    r.byte();
    const int channels = high << 8 | r.byte();
    const auto level = [&](int channel, int p) {
        const int own = levels ? levels(group, channel, p) & 0x7F : 0;
        return showsReduction(group, p) ? 0x7F - own / 4 : own;
    };

    Writer data(wire::Change, device);
    data.byte(MeterData).byte(group).byte(point).byte(0x7F);
    if (group != OverIndicators) {
        for (int channel = 0; channel < channels; ++channel) data.byte(level(channel, point));
        return data.end();
    }
    for (int row = 0; row < 5; ++row) {
        int bits = 0;
        for (int column = 0; column < 24; ++column) bits |= (level(column, row) ? 1 : 0) << column;
        data.byte(bits >> 21 & 0x7F).byte(bits >> 14 & 0x7F).byte(bits >> 7 & 0x7F).byte(bits & 0x7F);
    }
    return data.end();
}
