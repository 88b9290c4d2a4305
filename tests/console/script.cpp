#include "tests/console/script.h"

#include "tests/console/simconsole.h"

#include <algorithm>
#include <map>
#include <optional>

namespace {

using Words = QList<QByteArray>;
using std::chrono::milliseconds;

struct Command {
    const char* name;
    const char* usage;
    int numbers; // how many numbers must follow; -1: the words are the command's own matter
    QByteArray (*run)(SimConsole&, const std::vector<int>&, const Words&);
};

constexpr int LiveScene = 512;     // as the target of a command
constexpr int overIndicators = 16; // a group of meters that are only on or off

constexpr char nothingThere[] = "? there is no such thing";

QByteArray ok() { return "ok"; }
QByteArray told(std::int32_t result) {
    return result ? QByteArray(nothingThere) + ", or it is protected" : ok();
}

// With the settings of whole channels, as its user would.
template <const char (&command)[9]>
QByteArray changeChannels(SimConsole& console, const std::vector<int>& numbers, const Words&) {
    return told(console.command("ChCPMvCl", command,
                                {numbers[0], numbers[1], numbers.size() > 2 ? numbers[2] : 0, 0}));
}
constexpr char Copy[] = "CHCOPY__", Paste[] = "CHPASTE_", Clear[] = "CHCLEAR_", Move[] = "CHMOVE__";

std::optional<bool> onOrOff(const Words& words) {
    if (words.size() != 1 || (words[0] != "on" && words[0] != "off")) return std::nullopt;
    return words[0] == "on";
}

QByteArray printLog(SimConsole& console) {
    const auto heard = console.heard();
    QByteArray text = QByteArray::number(qsizetype(heard.size())) + " messages";
    for (const auto& h : heard) {
        const auto since = std::chrono::duration_cast<milliseconds>(h.at - heard.front().at);
        text += "\n" + QByteArray::number(qint64(since.count())) + " ms: " + h.message.toHex(' ');
    }
    return text;
}

QByteArray setMeters(SimConsole& console, const Words& words) {
    if (words == Words{"move"}) {
        console.setLevels([step = 0](int group, int channel, int) mutable {
            const int level = (++step / 64 + channel * 7) % 128;
            return group == overIndicators ? level == 127 : level;
        });
        return ok();
    }
    bool isNumber = false;
    const int level = words.value(0).toInt(&isNumber);
    if (!isNumber) return "? meter LEVEL | move";
    console.setLevels(
        [level](int group, int, int) { return group == overIndicators ? level == 127 : level; });
    return ok();
}

template <SimConsole::Fault fault> QByteArray fail(SimConsole& c, const std::vector<int>& n, const Words&) {
    c.setFault(fault, n[0], n[1]);
    return ok();
}

template <SimConsole::Manner manner>
QByteArray behave(SimConsole& console, const std::vector<int>&, const Words& words) {
    const auto on = onOrOff(words);
    if (!on) return "? on | off";
    console.setManner(manner, *on);
    return ok();
}

constexpr Command Commands[] = {
    {"set", "ELEMENT PARAMETER CHANNEL VALUE: as its user would; 50 0 0 823 puts the fader of CH 1 to 0 dB",
     4,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         c.edit({n[0], n[1], n[2]}, n[3]);
         return ok();
     }},
    {"get", "ELEMENT PARAMETER CHANNEL", 3,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         return QByteArray::number(c.value({n[0], n[1], n[2]}));
     }},
    {"move", "KIND FROM TO: a channel, as its user would; inputs are kind 0, mixes 1, matrices 2", 3,
     changeChannels<Move>},
    {"copy", "KIND CHANNEL: its settings", 2, changeChannels<Copy>},
    {"paste", "KIND FIRST COUNT: what was copied", 3, changeChannels<Paste>},
    {"clear", "KIND FIRST COUNT: the settings of channels", 3, changeChannels<Clear>},
    {"store", "SCENE: as its user would", 1,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         return told(c.command("LibStr__", "SCENE___", {n[0], LiveScene}));
     }},
    {"unstore", "takes back the last store", 0,
     [](SimConsole& c, const std::vector<int>&, const Words&) {
         return told(c.command("LibStrUd", "SCENE___", {0, 0}));
     }},
    {"recall", "SCENE", 1,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         return told(c.command("LibRcl__", "SCENE___", {n[0], LiveScene}));
     }},
    {"cut", "SCENE: those behind it move up", 1,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         return told(c.command("LibCut__", "SCENE___", {n[0], 0, 0}));
     }},
    {"does", "COMMAND A B C: any other act in its list, such as LibClr__ 7 0 0 or LibPst__ 0 0 7", -1,
     [](SimConsole& c, const std::vector<int>&, const Words& w) {
         if (w.size() != 4) return QByteArray("? does COMMAND A B C");
         return told(c.command(w[0], "SCENE___", {w[1].toInt(), w[2].toInt(), w[3].toInt()}));
     }},
    {"fades", "jump | silent | told: how faders move after a recall, and whether it tells of it", -1,
     [](SimConsole& c, const std::vector<int>&, const Words& w) {
         using Fades = SimConsole::Fades;
         static const std::map<QByteArray, Fades> modes{
             {"jump", Fades::Jump}, {"silent", Fades::Silent}, {"told", Fades::Told}};
         const auto mode = modes.find(w.join(' '));
         if (mode == modes.end()) return QByteArray("? fades jump | silent | told");
         c.setFades(mode->second);
         return ok();
     }},
    {"late", "MS: after a recall of a scene was told, until it is done; 0 for at once", 1,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         c.setRecallDelay(milliseconds(n[0]));
         return ok();
     }},
    {"log", "what it heard", 0,
     [](SimConsole& c, const std::vector<int>&, const Words&) { return printLog(c); }},
    {"forget", "empties the log", 0,
     [](SimConsole& c, const std::vector<int>&, const Words&) {
         c.forget();
         return ok();
     }},
    {"alive", "MS: between two signs of life; 0 for none", 1,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         c.setAliveEvery(milliseconds(n[0]));
         return ok();
     }},
    {"silent", "on | off: hears, but says nothing", -1,
     [](SimConsole& c, const std::vector<int>&, const Words& w) {
         const auto on = onOrOff(w);
         if (!on) return QByteArray("? silent on | off");
         c.setSilent(*on);
         return ok();
     }},
    {"meter", "LEVEL | move", -1,
     [](SimConsole& c, const std::vector<int>&, const Words& w) { return setMeters(c, w); }},
    {"delay", "MS: before each answer", 1,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         c.setDelay(milliseconds(n[0]));
         return ok();
     }},
    {"cable", "BYTES: that it carries in a second, 3125 for MIDI; 0 for no limit", 1,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         c.setCable(n[0]);
         return ok();
     }},
    {"drop", "COUNT AFTER: loses answers", 2, fail<SimConsole::Fault::Drop>},
    {"repeat", "COUNT AFTER: says answers twice", 2, fail<SimConsole::Fault::Repeat>},
    {"corrupt", "COUNT AFTER: spoils checksums", 2, fail<SimConsole::Fault::Corrupt>},
    {"ignore", "ELEMENT PARAMETER CHANNEL: leaves questions about this value unanswered", 3,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         c.setUnknown({n[0], n[1], n[2]});
         return ok();
     }},
    {"twice", "on | off: answers each question about a value twice", -1,
     behave<SimConsole::Manner::AnswersTwice>},
    {"neighbours", "on | off: tells the next channel's value along with each that it is asked for", -1,
     behave<SimConsole::Manner::BringsNeighbours>},
    {"clock", "on | off: tells the time each second", -1, behave<SimConsole::Manner::TellsTime>},
    {"echo", "on | off: sends back whatever it hears", -1, behave<SimConsole::Manner::Echoes>},
    {"loading", "on | off: says so when it is asked", -1, behave<SimConsole::Manner::Loads>},
    {"hold", "ELEMENT PARAMETER CHANNEL VALUE: without a word, and whatever its range is", 4,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         c.hold({n[0], n[1], n[2]}, n[3]);
         return ok();
     }},
    {"restless", "ELEMENT PARAMETER CHANNEL | off: has another value whenever it is asked for", -1,
     [](SimConsole& c, const std::vector<int>&, const Words& w) {
         c.setRestless(w.size() == 3
                           ? std::optional<SimConsole::Address>({w[0].toInt(), w[1].toInt(), w[2].toInt()})
                           : std::nullopt);
         return ok();
     }},
    {"refuse", "CODE: the result of every command; 0 accepts", 1,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         c.setRefusal(n[0]);
         return ok();
     }},
    {"device", "NUMBER: 0 to 15", 1,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         if (n[0] < 0 || n[0] > 15) return QByteArray("? device 0 to 15");
         c.setDevice(n[0]);
         return ok();
     }},
    {"maker", "BYTE: of its messages, in hexadecimal", -1,
     [](SimConsole& c, const std::vector<int>&, const Words& w) {
         bool isNumber = false;
         const int byte = w.join(' ').toInt(&isNumber, 16);
         if (!isNumber || byte < 0 || byte > 0x7F) return QByteArray("? maker 00 to 7F");
         c.setMaker(std::uint8_t(byte));
         return ok();
     }},
    {"model", "32 | 48 channels", 1,
     [](SimConsole& c, const std::vector<int>& n, const Words&) {
         c.setModel(n[0] == 48);
         return ok();
     }},
    {"say", "BYTES: sends any message, in hexadecimal", -1,
     [](SimConsole& c, const std::vector<int>&, const Words& w) {
         c.say(QByteArray::fromHex(w.join()));
         return ok();
     }},
};

QByteArray help() {
    QByteArray text;
    for (const Command& c : Commands) text += QByteArray(c.name) + " " + c.usage + "\n";
    return text + "quit";
}

} // namespace

QByteArray runLine(SimConsole& console, const QByteArray& line) {
    Words words = line.simplified().split(' ');
    const QByteArray name = words.takeFirst();
    if (name.isEmpty()) return {};
    if (name == "help") return help();
    const auto command = std::ranges::find_if(Commands, [&](const Command& c) { return name == c.name; });
    if (command == std::end(Commands)) return "? unknown; try help";

    std::vector<int> numbers;
    bool valid = command->numbers < 0 || words.size() == command->numbers;
    if (command->numbers >= 0)
        for (const QByteArray& word : words) {
            bool isNumber = false;
            numbers.push_back(word.toInt(&isNumber));
            valid = valid && isNumber;
        }
    if (!valid) return QByteArray("? ") + command->name + " " + command->usage;
    const bool isAboutValue = QByteArrayView(command->usage).startsWith("ELEMENT");
    if (isAboutValue && numbers.size() >= 3 && !console.has({numbers[0], numbers[1], numbers[2]}))
        return nothingThere;
    return command->run(console, numbers, words);
}
