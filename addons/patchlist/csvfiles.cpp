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
#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>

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

template <int first, int count> std::vector<Line> names(IMemAPI& api) {
    constexpr ParameterNamed name = "kNameInputChannel/kNameShort1";
    const int end = std::min<int>(first + count, api.MAPI_numChannels(name.element, nullptr));
    std::vector<Line> lines;
    for (int channel = first; channel < end; ++channel)
        lines.push_back({"_" + QByteArray::number(channel - first + 1).rightJustified(2, '0'),
                         name.on(channel), nullptr});
    return lines;
}

// ---- Reading

// A name has room for the first half of the console's names. A new one has no other half.
void readName(IMemAPI& api, const Line& line, QString text, std::vector<ParameterChange>& changes) {
    for (QChar& c : text)
        if (c < u' ' || c > u'~') c = u' ';
    const int name = int(packCharacters(text, 0, u' '));
    QString before;
    appendCharacters(before, quint32(valueAt(api, line.at)));
    if (before.leftJustified(kCharactersPerParameter) == text.leftJustified(kCharactersPerParameter)) return;
    changes.push_back({line.at, name});
    auto rest = line.at;
    ++rest.parameter;
    changes.push_back({rest, int(packCharacters(u"", 0, u' '))});
}

// The console's files have four characters for each name, whatever these are. A spreadsheet may have filled
// more columns, and puts a name that has a comma between quotation marks.
QString nameIn(const QString& columns) {
    if (columns.size() <= kCharactersPerParameter && !columns.endsWith(u',')) return columns;
    static const QRegularExpression quoted("^\"((?:[^\"]|\"\")*)\"");
    const QRegularExpressionMatch match = quoted.match(columns);
    return (match.hasMatch() ? match.captured(1).replace("\"\"", "\"") : columns.section(u',', 0, 0))
        .left(kCharactersPerParameter);
}

// Names may stand in any order, and not all of them need be there. A file that was cut ends within a row.
QString readNames(IMemAPI& api, const std::vector<Line>& lines, const QByteArrayList& rows,
                  std::vector<ParameterChange>& changes) {
    static const QRegularExpression form("^ *(_\\d\\d) *,(.*)");
    QStringList strange;
    for (qsizetype i = 0; i < rows.size(); ++i) {
        QByteArray row = rows[i];
        row.replace('\t', "");
        if (QByteArray(row).replace(',', "").trimmed().isEmpty()) continue;
        const QRegularExpressionMatch match = form.match(QString::fromUtf8(row));
        const auto line = std::ranges::find(lines, match.captured(1).toLatin1(), &Line::code);
        const bool isCut = i + 1 == rows.size() && match.captured(2).size() < kCharactersPerParameter;
        if (match.hasMatch() && line != lines.end() && !isCut)
            readName(api, *line, nameIn(match.captured(2)), changes);
        else
            strange << QString::fromUtf8(row);
    }
    return strange.isEmpty() ? QString()
                             : tr("lines that name no channel, or end within a name, were left out: %1.")
                                   .arg(strange.join("; "));
}

int valueOf(const Line& line, const QByteArray& code, int highest) {
    const Codes& codes = *line.values;
    const auto end = codes.begin() + std::min<qsizetype>(highest + 1, codes.size());
    if (const auto found = std::find(codes.begin(), end, code); found != end)
        return int(found - codes.begin());
    // Other programs call the racks by their name.
    static const QRegularExpression rack("^RK([1-8])([LR])$");
    const QRegularExpressionMatch match = rack.match(QString::fromLatin1(code));
    if (line.values != &inputSources() || !match.hasMatch()) return -1;
    return ::patches::RackOuts + 2 * (match.captured(1).toInt() - 1) + (match.captured(2) == "R");
}

QString readPatches(IMemAPI& api, const std::vector<Line>& lines, const QByteArrayList& rows,
                    std::vector<ParameterChange>& changes) {
    // A patch file counts only if all its lines are there, in their order.
    std::vector<QByteArray> values;
    for (const Line& line : lines) {
        const QByteArray row = rows.value(qsizetype(values.size()));
        if (!row.startsWith(line.code + ','))
            return tr("line %1 should begin with \"%2,\". Nothing was taken from this file.")
                .arg(QString::number(values.size() + 2), QString::fromLatin1(line.code));
        values.push_back(row.mid(line.code.size() + 1));
    }

    constexpr int longest = 31;
    QStringList unknown;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const Line& line = lines[i];
        if (values[i].size() > longest)
            return tr("line %1 is too long. Only the lines before it were taken.").arg(i + 2);
        const int highest = api.MAPI_maxValue(line.at.element, line.at.parameter, 0, nullptr);
        const int value = valueOf(line, values[i].leftJustified(4).left(4), highest);
        if (value >= 0)
            changes.push_back({line.at, value});
        else
            unknown << QString::fromLatin1(line.code + " (" + values[i] + ")");
    }
    return unknown.isEmpty() ? QString() : tr("unknown sources were left out: %1.").arg(unknown.join(", "));
}

// Each program ends its lines in its own way.
QByteArrayList rowsOf(QByteArray content) {
    return content.replace("\r\n", "\n").replace('\r', '\n').split('\n');
}

// Half a row would give its channel another name.
QByteArray wholeRowsOf(const QByteArray& content, const QByteArray& rest) {
    const auto endsRow = [](char c) { return c == '\r' || c == '\n'; };
    if (endsRow(rest.front())) return content;
    return content.first(std::find_if(content.rbegin(), content.rend(), endsRow).base() - content.begin());
}

// Lines are counted as a spreadsheet does.
QString tellLeftOut(const QByteArray& content, qsizetype taken) {
    while (QByteArrayView(content).sliced(taken, 1).trimmed().isEmpty()) ++taken;
    return tr("it is longer than the console's files. Line %1 (%2) and all after it were left out.")
        .arg(QString::number(rowsOf(content.first(taken)).size()),
             QString::fromUtf8(rowsOf(content.sliced(taken)).front().left(40)));
}

// ---- What would change

bool isPatch(const ParameterChange& change) {
    constexpr ParameterNamed name = "kNameInputChannel/kNameShort1";
    return change.at.element != name.element;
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

QStringList textsOf(IMemAPI& api, const std::vector<ParameterChange>& changes) {
    using namespace valuetable;
    QStringList texts;
    for (const ParameterChange& each : changes) {
        const int now = valueAt(api, each.at);
        if (!isPatch(each) || now == each.value) continue;
        const QString port = placeOf(api, each, ::patches::outputPorts, OutputPorts);
        if (port.isEmpty() && !channels::exists(each.at.channel, channels::isModel48(api))) continue;
        const int sources = port.isEmpty() ? InputPorts : Sources;
        texts << QString("%1: %2 -> %3")
                     .arg(port.isEmpty() ? placeOf(api, each, ::patches::channelEntries, RackDestinations)
                                         : port,
                          NSPatchCommon::textOf(api, sources, now).simplified(),
                          NSPatchCommon::textOf(api, sources, each.value).simplified());
    }
    return texts;
}

} // namespace

std::span<const File> files() {
    static const File all[] = {
        {"INNAME.CSV", "IN,NAME", 489, names<0, 48>},
        {"STNAME.CSV", "ST,NAME", 89, names<48, 8>},
        {"FXNAME.CSV", "FX,NAME", 89, names<56, 8>},
        {"INPATCH.CSV", "IN PATCH,SOURCE", 2503, inputPatches},
        {"OUTPATCH.CSV", "OUT PATCH,SOURCE", 1525, outputPatches},
    };
    return all;
}

QByteArray written(IMemAPI& api, const File& file) {
    const MemLocker lock(api);
    QByteArray content = QByteArray(file.head) + "\r\n";
    for (const Line& line : file.lines(api)) {
        const int value = valueAt(api, line.at);
        QString name;
        if (!line.values) appendCharacters(name, quint32(value));
        content += line.code + ',' +
                   (line.values ? line.values->at(std::size_t(value)) : name.toLatin1().leftJustified(4)) +
                   "\r\n";
    }
    return content;
}

QString read(IMemAPI& api, const File& file, const QByteArray& content,
             std::vector<ParameterChange>& changes) {
    QByteArrayList rows = rowsOf(content);
    if (const QByteArray first = rows.takeFirst(); !first.startsWith(file.head))
        return tr("the first line should be %1 instead of \"%2\". Nothing was taken from this file.")
            .arg(file.head, QString::fromUtf8(first.left(40)));
    if (rows.join().trimmed().isEmpty()) return {};
    const std::vector<Line> lines = file.lines(api);
    return (lines.empty() || !lines.front().values ? readNames : readPatches)(api, lines, rows, changes);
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
        if (const QString reason = whyNotOpened(source); !reason.isEmpty()) {
            tell(tr("it can't be read: %1").arg(reason));
            continue;
        }
        constexpr char byteOrderMark[] = "\xEF\xBB\xBF"; // with which spreadsheets begin
        if (source.peek(3) == byteOrderMark) source.skip(3);
        const QByteArray content = source.read(file.largest), rest = source.read(file.largest);
        const bool isTooLong = content.startsWith(file.head) && !rest.trimmed().isEmpty();
        const QByteArray taken = isTooLong ? wholeRowsOf(content, rest) : content;
        tell(read(api, file, taken, changes));
        if (isTooLong) tell(tellLeftOut(content + rest, taken.size()));
    }
    if (!any)
        return tr("There is none of these files in %1: %2.")
            .arg(QDir::toNativeSeparators(folder), names.join(", "));
    for (QStringList agreed, next; !(next = textsOf(api, changes)).isEmpty() && next != agreed;
         agreed = next) {
        const Patches answer = ask(next);
        if (answer == Patches::Cancel) return {};
        if (answer == Patches::Keep) std::erase_if(changes, isPatch);
    }
    // An equalizer is patched into the insert that it is given as its source. So what the inserts are to take
    // comes last.
    std::ranges::stable_partition(changes, [](const ParameterChange& change) {
        return change.at.element == ::patches::rackInputs.first.element;
    });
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
