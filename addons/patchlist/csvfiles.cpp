#include "addons/patchlist/csvfiles.h"

#include "addons/common/patchconfirm.h"
#include "memapi/channels.h"
#include "memapi/parameternamed.h"
#include "memapi/paramtext.h"
#include "memapi/patchindex.h"
#include "memapi/valuetables.h"
#include "platform/openfile.h"
#include "platform/savefile.h"

#include <algorithm>
#include <array>
#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>
#include <QStringDecoder>
#include <set>

namespace csvfiles {
namespace {

QString tr(const char* text) { return QCoreApplication::translate("csvfiles", text); }

// ---- Codes, all of four characters

using Codes = std::vector<QByteArray>;

// "CH 1" to "CH48": the number stands at the right.
void number(Codes& codes, const QByteArray& name, int count) {
    for (int n = 1; n <= count; ++n)
        codes.push_back(name + QByteArray::number(n).rightJustified(4 - name.size(), ' '));
}
void pairs(Codes& codes, const QByteArray& name, int count) {
    for (int n = 1; n <= count; ++n)
        for (const char side : {'L', 'R'}) codes.push_back(name + QByteArray::number(n) + side);
}

// The racks' outputs go by the name of a fourth slot.
const Codes& inputSources() {
    static const Codes all = [] {
        Codes codes{"NONE"};
        number(codes, "AD", 48);
        pairs(codes, "AD", 4);
        for (const char* slot : {"S1", "S2", "S3", "S4"}) number(codes, slot, 16);
        return codes;
    }();
    return all;
}

const Codes& outputSources() {
    static const Codes all = [] {
        Codes codes{"NONE"};
        number(codes, "MX", 16);
        number(codes, "MT", 8);
        codes.insert(codes.end(), {"ST L", "ST R", "ST C", "MONL", "MONR", "MONC"});
        number(codes, "DI", 48);
        number(codes, "IC", 48);
        number(codes, "IM", 16);
        number(codes, "IMT", 8);
        codes.insert(codes.end(), {"IS L", "IS R", "IS C"});
        number(codes, "CM", 16);
        number(codes, "CMT", 8);
        codes.insert(codes.end(), {"CS L", "CS R", "CS C", "CC L", "CC R"});
        return codes;
    }();
    return all;
}

// ---- Lines

std::vector<Line> patches(std::initializer_list<PatchRun> runs, const Codes& codes, const Codes& values) {
    std::vector<Line> lines;
    for (const PatchRun& run : runs)
        for (int i = 0; i < run.size(); ++i)
            lines.push_back({codes.at(lines.size()), *::patches::destination({&run, 1}, i), &values});
    return lines;
}

std::vector<Line> inputPatches(IMemAPI&) {
    Codes codes;
    number(codes, "CH", 48);
    pairs(codes, "ST", 4);
    number(codes, "IC", 48);
    return patches({::patches::inputs, ::patches::inputInserts}, codes, inputSources());
}

std::vector<Line> outputPatches(IMemAPI&) {
    using namespace ::patches;
    Codes codes;
    number(codes, "OM", 16);
    for (const char* slot : {"S1", "S2", "S3"}) number(codes, slot, 16);
    pairs(codes, "RK", 8);
    codes.insert(codes.end(), {"2D L", "2D R"});
    return csvfiles::patches({omniOutputs, slotOutputs, rackInputs, digitalOutputs}, codes, outputSources());
}

constexpr ParameterNamed firstHalf = "kNameInputChannel/kNameShort1"; // of a name

template <int first, int count> std::vector<Line> names(IMemAPI& api) {
    const int end = std::min<int>(first + count, api.MAPI_numChannels(firstHalf.element, nullptr));
    std::vector<Line> lines;
    for (int channel = first; channel < end; ++channel)
        lines.push_back({"_" + QByteArray::number(channel - first + 1).rightJustified(2, '0'),
                         firstHalf.on(channel), nullptr});
    return lines;
}

// The smaller console lacks what has a higher number than its last input.
bool isIn(bool model48, const QByteArray& code) {
    return code.right(2).toInt() <= channels::inputsOf(model48);
}
bool isThere(IMemAPI& api, const QByteArray& code) { return isIn(channels::isModel48(api), code); }

// Half a name, as the files have it.
QByteArray lettersOf(int half) {
    QString letters;
    appendCharacters(letters, quint32(half));
    return letters.toLatin1().leftJustified(kCharactersPerParameter);
}

// ---- Reading

// The console's files have four characters for each name, whatever these are. A spreadsheet's names may have
// more columns beside them, and one that has a comma stands between quotation marks.
QString nameIn(const QString& columns, QChar separator, bool hasMore) {
    if (columns.size() == kCharactersPerParameter && !hasMore) return columns;
    static const QRegularExpression quoted("^\"((?:[^\"]|\"\")*)\"");
    const QRegularExpressionMatch match = quoted.match(columns);
    return match.hasMatch() ? match.captured(1).replace("\"\"", "\"") : columns.section(separator, 0, 0);
}

// False for another name of a channel that this console lacks.
bool readName(IMemAPI& api, const Line& line, QString name, std::vector<ParameterChange>& changes) {
    // A spreadsheet has cut the console's names at their commas.
    const QString letters = QString::fromLatin1(lettersOf(valueAt(api, line.at)));
    if (nameIn(letters, u',', true).trimmed() == name.trimmed()) name = letters;
    for (const int half : {0, 1}) {
        const IMemAPI::TSingleBaseAddress at = firstHalf.next(half).on(line.at.channel);
        const int now = valueAt(api, at), next = int(packCharacters(name, half, u' '));
        const bool isSame = lettersOf(now) == lettersOf(next); // but for the padding
        if (!isThere(api, line.code)) return isSame;
        changes.push_back({at, isSame ? now : next});
    }
    return true;
}

// Names may stand in any order, and not all of them need be there. A file that was cut ends within a row.
QString readNames(IMemAPI& api, std::vector<Line> lines, const QStringList& rows,
                  std::vector<ParameterChange>& changes) {
    static const QRegularExpression form("^ *(_\\d\\d) *[,;](.*)"), separators("[,;]");
    const QChar separator = rows.front().contains(u';') ? u';' : u','; // of further columns
    const bool hasMore = rows.front().count(separators) > 1;
    QStringList strange;
    for (qsizetype i = 1; i < rows.size(); ++i) {
        const QString row = QString(rows[i]).remove(u'\t');
        if (QString(row).remove(u',').remove(u';').trimmed().isEmpty()) continue;
        const QRegularExpressionMatch match = form.match(row);
        const auto line = std::ranges::find(lines, match.captured(1).toLatin1(), &Line::code);
        const bool isCut = i + 1 == rows.size() && match.captured(2).size() < kCharactersPerParameter;
        const QString typed = nameIn(match.captured(2), separator, hasMore);
        const QString name = storable(typed);
        const bool isForeign = name != typed && QString(name).remove(u'?').trimmed().isEmpty();
        if (line == lines.end() || isCut || isForeign || !readName(api, *line, name, changes))
            strange << row.left(40);
        else
            lines.erase(line); // a second name for the same channel is none of its own
    }
    return strange.isEmpty() ? QString()
                             : tr("lines without a channel of their own, or without a whole name in the "
                                  "console's letters, were left out: %1.")
                                   .arg(listed(strange, "; "));
}

// A spreadsheet continues "S2 9" with "S2 10".
QByteArray plain(QByteArray code) { return code.replace(' ', "").toUpper(); }

int valueOf(const Line& line, const QByteArray& code) {
    if (const auto found = std::ranges::find(*line.values, code, plain); found != line.values->end())
        return int(found - line.values->begin());
    // Other programs call the racks by their name.
    static const QRegularExpression rack("^RK([1-8])([LR])$");
    const QRegularExpressionMatch match = rack.match(QString::fromLatin1(code));
    if (line.values != &inputSources() || !match.hasMatch()) return -1;
    return ::patches::RackOuts + 2 * (match.captured(1).toInt() - 1) + (match.captured(2) == "R");
}

QString readPatches(IMemAPI& api, const std::vector<Line>& lines, const QStringList& rows,
                    std::vector<ParameterChange>& changes) {
    // A patch file counts only if all its lines are there, in their order.
    std::vector<QByteArray> sources;
    bool isOfSmaller = true; // which leaves blank what it lacks
    for (const Line& line : lines) {
        QByteArray row = rows.value(qsizetype(sources.size()) + 1).toUtf8();
        const QByteArrayList columns = row.replace(';', ',').split(',');
        if (plain(columns.front()) != plain(line.code))
            return tr("line %1 should begin with \"%2,\". Nothing was taken from this file.")
                .arg(QString::number(sources.size() + 2), QString::fromLatin1(line.code));
        sources.push_back(columns.value(1).trimmed());
        isOfSmaller &= isIn(false, line.code) || sources.back().isEmpty();
    }

    QStringList unknown;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const Line& line = lines[i];
        if (isOfSmaller && !isIn(false, line.code)) continue;
        const int value = valueOf(line, plain(sources[i]));
        if (isThere(api, line.code) && value >= 0 && isThere(api, line.values->at(std::size_t(value))))
            changes.push_back({line.at, value});
        else if (value != valueAt(api, line.at))
            unknown << QString::fromUtf8(line.code + " (" + sources[i].left(40) + ")");
    }
    return unknown.isEmpty() ? QString()
                             : tr("lines that fit no channel and source of this console were left out: %1.")
                                   .arg(listed(unknown, ", "));
}

// Each program ends its lines in its own way, and some have eight bits for an "ö".
QStringList rowsOf(const QByteArray& content) {
    QStringDecoder utf8(QStringDecoder::Utf8);
    QString text = utf8(content);
    if (utf8.hasError()) text = QStringDecoder("windows-1252")(content);
    return text.replace("\r\n", "\n").replace(u'\r', u'\n').split(u'\n');
}

// ---- What would change

bool isPatch(const ParameterChange& change) { return change.at.element != firstHalf.element; }
bool isOutput(const ParameterChange& change) {
    return std::ranges::any_of(::patches::outputPorts,
                               [&](const PatchRun& run) { return run.first.element == change.at.element; });
}

// The console's files have four letters of each name. The others stay, unless this may be the name of another
// channel by now that begins with the same ones: rows have moved, or that channel's source has come here.
// Returns the names that stay so while more of them change, as those may be of another band.
QStringList keepWholeNames(IMemAPI& api, std::vector<ParameterChange>& changes) {
    constexpr ParameterNamed input = "kPatchInInput/kPatchIn";
    struct Channel {
        QByteArray name; // as far as the files know
        int source;
    };
    std::array<Channel, channels::inputCount> now, next;
    for (int i = 0; i < channels::inputCount; ++i)
        now[i] = {lettersOf(valueAt(api, firstHalf, i)), valueAt(api, input, i)};
    next = now;
    for (const auto& [at, value] : changes) {
        auto& [name, source] = next[at.channel];
        if (at.element == input.element) source = value;
        if (at.element != firstHalf.element) continue;
        name = at.parameter == firstHalf.parameter ? lettersOf(value) : name + lettersOf(value).trimmed();
    }
    const auto hasAnothersName = [&](int i) {
        return next[i].name != now[i].name && std::ranges::count(now, next[i].name, &Channel::name);
    };
    QStringList kept;
    std::erase_if(changes, [&](const ParameterChange& change) {
        const Channel &before = now[change.at.channel], &after = next[change.at.channel];
        if (isPatch(change) || change.at.parameter == firstHalf.parameter || after.name != before.name)
            return false;
        for (int i = 0; i < channels::inputCount; ++i) {
            const bool had = now[i].name == after.name, has = next[i].name == after.name;
            if ((had || has) && hasAnothersName(i)) return false;
            if (had && after.source != before.source && after.source == now[i].source) return false;
        }
        const QByteArray rest = lettersOf(valueAt(api, change.at));
        if (!rest.trimmed().isEmpty()) kept << (before.name + rest).trimmed();
        return true;
    });
    std::set<int> renamed;
    for (const ParameterChange& each : changes)
        if (const int i = each.at.channel; !isPatch(each) && each.value != valueAt(api, each.at))
            if (next[i].name != now[i].name) renamed.insert(i);
    return std::ssize(renamed) > kept.size() ? kept : QStringList();
}

// The places of each sort have their names in the order in which they are counted.
QString placeOf(IMemAPI& api, const ParameterChange& patch, std::span<const PatchRun> places, int names) {
    const auto key = [](const IMemAPI::TSingleBaseAddress& at) {
        return std::tuple(at.element, at.parameter, at.channel);
    };
    for (int number = 0; const auto at = ::patches::destination(places, number); ++number)
        if (key(*at) == key(patch.at)) return NSPatchCommon::textOf(api, names, number + 1).simplified();
    return {};
}

// The PA may hang on one of these.
bool isMain(int source) {
    using namespace channels;
    const int channel = ::patches::channelOfSource(source);
    return valid(channel) && kindOf(channel) & (Matrix | Stereo | Mono);
}

QStringList textsOf(IMemAPI& api, const std::vector<ParameterChange>& changes) {
    using namespace valuetable;
    QStringList texts;
    qsizetype mains = 0; // stand first
    for (const ParameterChange& each : changes) {
        const int now = valueAt(api, each.at);
        if (!isPatch(each) || now == each.value) continue;
        const QString port = placeOf(api, each, ::patches::outputPorts, OutputPorts);
        const int sources = port.isEmpty() ? InputPorts : Sources;
        const bool isFirst = !port.isEmpty() && (isMain(now) || isMain(each.value));
        texts.insert(
            isFirst ? mains++ : texts.size(),
            QString("%1: %2 -> %3")
                .arg(port.isEmpty() ? placeOf(api, each, ::patches::channelEntries, RackDestinations) : port,
                     NSPatchCommon::textOf(api, sources, now).simplified(),
                     NSPatchCommon::textOf(api, sources, each.value).simplified()));
    }
    return texts;
}

} // namespace

QString listed(const QStringList& all, const QString& between) {
    constexpr int shown = 12;
    const auto more = all.size() - shown;
    return all.mid(0, shown).join(between) + (more > 0 ? between + tr("and %1 more").arg(more) : "");
}

std::span<const File> files() {
    static const File all[] = {
        {"INNAME.CSV", "IN,NAME", names<0, 48>},
        {"STNAME.CSV", "ST,NAME", names<48, 8>},
        {"FXNAME.CSV", "FX,NAME", names<56, 8>},
        {"INPATCH.CSV", "IN PATCH,SOURCE", inputPatches},
        {"OUTPATCH.CSV", "OUT PATCH,SOURCE", outputPatches},
    };
    return all;
}

QByteArray written(IMemAPI& api, const File& file) {
    const MemLocker lock(api);
    QByteArray content = QByteArray(file.head) + "\r\n";
    for (const Line& line : file.lines(api)) {
        const int value = valueAt(api, line.at);
        const bool isHere = isThere(api, line.code); // a larger console is to keep what this one lacks
        if (line.values)
            content += line.code + ',' + (isHere ? line.values->at(std::size_t(value)) : "    ") + "\r\n";
        else if (isHere)
            content += line.code + ',' + lettersOf(value) + "\r\n";
    }
    return content;
}

QString read(IMemAPI& api, const File& file, const QByteArray& content,
             std::vector<ParameterChange>& changes) {
    const QStringList rows = rowsOf(content);
    if (const QString& first = rows.front(); !QString(first).replace(u';', u',').startsWith(file.head))
        return tr("the first line should be %1 instead of \"%2\". Nothing was taken from this file.")
            .arg(file.head, first.left(40));
    if (rows.mid(1).join(QString()).trimmed().isEmpty()) return {};
    const std::vector<Line> lines = file.lines(api);
    return lines.empty() || !lines.front().values ? readNames(api, lines, rows, changes)
                                                  : readPatches(api, lines, rows, changes);
}

QString importFrom(IMemAPI& api, const QString& folder,
                   const std::function<Patches(const QStringList& changes)>& ask) {
    QStringList failures, names;
    std::vector<ParameterChange> changes;
    bool any = false;
    for (const File& file : files()) {
        names << file.name;
        // Spreadsheets save "INNAME.csv", maybe beside an older "INNAME.CSV".
        const QFileInfoList found = QDir(folder).entryInfoList({file.name}, QDir::Files, QDir::Time);
        if (found.isEmpty()) continue;
        any = true;
        QFile source(found.front().filePath());
        const auto tell = [&](const QString& failure) {
            if (!failure.isEmpty()) failures << QString("%1: %2").arg(found.front().fileName(), failure);
        };
        if (found.size() > 1) tell(tr("it was taken, as it is newer than %1.").arg(found[1].fileName()));
        constexpr qint64 largest = 4 << 20; // a spreadsheet may save a million empty rows
        if (const QString reason = whyNotOpened(source, largest); !reason.isEmpty()) {
            tell(tr("it can't be read: %1").arg(reason));
            continue;
        }
        tell(read(api, file, source.readAll(), changes));
    }
    if (!any)
        return tr("There is none of these files in %1: %2.")
            .arg(QDir::toNativeSeparators(folder), names.join(", "));
    // Outputs matter most in the question. And an equalizer is patched into the insert that it is given as
    // its source, so what the inserts are to take comes later.
    std::ranges::stable_partition(changes, isOutput);
    for (QStringList agreed, next; !(next = textsOf(api, changes)).isEmpty() && next != agreed;
         agreed = next) {
        const Patches answer = ask(next);
        if (answer == Patches::Cancel) return {};
        if (answer == Patches::Keep) std::erase_if(changes, isPatch);
    }
    if (const QStringList kept = keepWholeNames(api, changes); !kept.isEmpty())
        failures << tr("The files have four letters of each name. These keep their others: %1.")
                        .arg(listed(kept, ", "));
    if (!changes.empty()) changeTogether(api, changes);
    return failures.join("\n");
}

QString exportTo(IMemAPI& api, const QString& folder, const std::function<Overwrite(const QString&)>& ask) {
    QStringList failures;
    bool all = false;
    for (const File& file : files()) {
        const QString path = QDir(folder).filePath(file.name);
        if (!all && QFile::exists(path)) {
            const Overwrite answer = ask(path);
            if (answer == Overwrite::Cancel) break;
            if (answer == Overwrite::No) continue;
            all = answer == Overwrite::YesToAll;
        }
        QSaveFile target(path);
        const QString reason = whyNotSaved(target, written(api, file));
        if (!reason.isEmpty()) failures << QString("%1: %2").arg(file.name, reason);
    }
    return failures.join("\n");
}

} // namespace csvfiles
