#include "addons/libtemplate/cells.h"

#include "addons/common/followedvalues.h"
#include "addons/libtemplate/row.h"
#include "utilities/entryquestion.h"
#include "utilities/userdialogs.h"
#include "widgets/artwork/art.h"
#include "widgets/controls/lists/list.h"

#include <QDateTime>

#include <vector>

namespace library {
namespace {

using Row = CLibTemplateListItem;

// Tells why an entry can't be changed, if so.
bool mayChange(const Row& row) {
    const char* const fault = row.isReadOnly()    ? "Read only"
                              : row.isProtected() ? "Protected"
                              : row.isOnlyThere() ? "It is only at the console so far"
                                                  : nullptr;
    if (fault) UserDialogs::current().fail(row.listView(), "Error", fault);
    return !fault;
}

Cell textCell(const char* property, int maxLength) {
    // Stored with blanks up to its full length.
    const auto text = [property](const Row& row) -> QString {
        if (property == QLatin1String("lib_title") && row.isOnlyThere()) return kEntryIsOnlyThere;
        QString text = row.value(property).toString();
        while (text.endsWith(' ')) text.chop(1);
        return text;
    };
    const auto clicked = [=](Row& row, const Cell::Click& at) {
        if (at.twice && mayChange(row)) at.list.doEditBox(&row, at.column, text(row), at.place, maxLength);
        return false; // the list writes what has been typed
    };
    return {.text = text, .clicked = clicked, .textProperty = property};
}

QString number(const Row& row) { return QString::asprintf("%03d", row.getLibIndex()); }

QString date(const Row& row) {
    const QDateTime time = row.value("lib_data_time").toDateTime();
    return time.isValid() ? time.toString("MM/dd/yyyy hh:mm:ss") : QString();
}

QString guard(const Row& row) {
    if (row.isReadOnly()) return "talvo_libr_btn_r_on";
    if (!row.isProtected()) return {};
    // Of the console's libraries, only the scenes can be unlocked here.
    const bool lock = row.side().file || row.side().kind.number == kSceneLibrary;
    return lock ? "talvo_scen_btn_rock" : "talvo_libr_btn_r_on";
}

// A mark that tells about the entry's data. A click on it counts as one on the data, though it changes none.
Cell dataCell(std::function<QString(const Row&)> picture) {
    return {.picture = std::move(picture), .clicked = [](Row& row, const Cell::Click& at) {
                return !at.twice && !row.isReadOnly() && !row.isProtected();
            }};
}

// The type of the entry's data. Initial data has none.
Cell typeCell(const std::vector<const char*>& types) {
    return dataCell([types](const Row& row) -> QString {
        if (!row.isValid() || (row.getLibIndex() == 0 && !row.side().file)) return {};
        const int type = row.value("lib_type").toInt();
        return type >= 0 && type < int(types.size()) ? types[type] : "";
    });
}

Cell dynamicsFitCell(bool second) {
    return dataCell([second](const Row& row) -> QString {
        if (!row.isValid() || !fitsDynamics(row.value("lib_type").toInt(), second, selectedChannel(row)))
            return {};
        return second ? "talvo_libr_btn_2_on" : "talvo_libr_btn_1_on";
    });
}

// A click gives the property its next value.
template <class IsOn, class Next, class IsAvailable>
Cell switchCell(const QString& name, const char* property, IsOn isOn, Next next, IsAvailable isAvailable) {
    const auto picture = [=](const Row& row) -> QString {
        if (!row.isValid()) return {};
        if (!isAvailable(row)) return "talvo_scen_btn_focus_outpatch_dis";
        return "talvo_scen_btn_focus_" + name + (isOn(row) ? "_on" : "_off");
    };
    const auto clicked = [=](Row& row, const Cell::Click&) {
        if (!mayChange(row) || !isAvailable(row)) return false;
        const int value = next(row);
        if (value == row.value(property).toInt()) return false;
        row.listView()->goClearAllUndo(true);
        row.edit(property, value);
        return true;
    };
    return {.picture = picture, .clicked = clicked};
}

// Which parts of a scene are recalled. The parts are bits; none of them means everything.
enum Focus { All = 0, HeadAmps = 1, InPatch = 2, OutPatch = 4, Racks = 8, In = 16, Out = 32, WithSend = 64 };
int focusOf(const Row& row) { return row.value("lib_focusrecall").toInt(); }

Cell focusCell(Focus part, const char* name) {
    const auto isOn = [part](const Row& row) { return part == All ? !focusOf(row) : focusOf(row) & part; };
    const auto isAvailable = [part](const Row& row) { return part != WithSend || (focusOf(row) & Out); };
    const auto next = [part](const Row& row) {
        const int changed = part == All ? 0 : focusOf(row) ^ part;
        return changed & Out ? changed : changed & ~WithSend;
    };
    return switchCell(name, "lib_focusrecall", isOn, next, isAvailable);
}

std::vector<Cell> focusCells() {
    return {focusCell(All, "all"),         focusCell(Racks, "rack"),        focusCell(HeadAmps, "ha"),
            focusCell(InPatch, "inpatch"), focusCell(OutPatch, "outpatch"), focusCell(In, "in"),
            focusCell(Out, "out"),         focusCell(WithSend, "withsend")};
}

Cell fadingCell() {
    static constexpr char property[] = "lib_fadetime_level_on";
    const auto isOn = [](const Row& row) { return row.is(property); };
    const auto next = [](const Row& row) { return !row.is(property); };
    return switchCell("fading", property, isOn, next, [](const Row&) { return true; });
}

// Title and width are written as ListColumns reads them; "*" is the width that the others leave free.
struct Column {
    const char* title;
    const char* width;
    std::vector<Cell> cells; // of its sub-columns
    bool isBeside = false;   // in the second list, see titlesOf()
};

Column typeColumn(const char* width, const std::vector<const char*>& types) {
    return {"TYPE", width, {typeCell(types)}};
}

std::vector<Column> describe(const Kind& kind) {
    const Cell numbers{.text = number}, titles = textCell("lib_title", 16), guards{.picture = guard};
    if (kind.number == kSceneLibrary) // the second list has titles of two lines
        return {{",No.", "33.3", {numbers}},
                {",TITLE", "*.0", {titles}},
                {"@talvo_scen_bak_rock.png", "20.6", {guards}, true},
                {"COMMENT", "*.0", {textCell("lib_comment", 32)}, true},
                {"FOCUS, ", "33.6", focusCells(), true},
                {"TIME STAMP", "130.6", {{.text = date}}, true},
                {"FADING", "56.6", {fadingCell()}, true}};
    std::vector<Column> columns{{"No.", "35.3", {numbers}}, {"TITLE", "*.0", {titles}}};
    if (kind.hasEntries()) columns.push_back({"R", "20.3", {guards}});
    if (kind.number == kOutputChannelLibrary)
        columns.push_back(
            typeColumn("100.0", {"talvo_scen_txt_mix", "talvo_scen_txt_matrix", "talvo_scen_txt_stmono"}));
    if (kind.number == kGEQLibrary)
        columns.push_back(typeColumn("100.0", {"talvo_scen_txt_31band", "talvo_scen_txt_varo15"}));
    if (kind.number == kDynamicsLibrary) {
        columns.push_back(
            typeColumn("105.0", {"talvo_libr_txt_dynatype_gate", "talvo_libr_txt_dynatype_ducking",
                                 "talvo_libr_txt_dynatype_comp", "talvo_libr_txt_dynatype_expand",
                                 "talvo_libr_txt_dynatype_compa_h", "talvo_libr_txt_dynatype_compa_s",
                                 "talvo_libr_txt_dynatype_deesser"}));
        columns.push_back({"", "20.0", {dynamicsFitCell(false)}});
        columns.push_back({"", "20.0", {dynamicsFitCell(true)}});
    }
    return columns;
}

const std::vector<Column>& columnsOf(const Kind& kind) {
    static const std::array<std::vector<Column>, kinds.size()> all = [] {
        std::array<std::vector<Column>, kinds.size()> made;
        for (const Kind& each : kinds) made[each.number] = describe(each);
        return made;
    }();
    return all[kind.number];
}

} // namespace

QString titlesOf(const Kind& kind, bool beside) {
    QStringList all;
    for (const Column& column : columnsOf(kind))
        all << (column.isBeside == beside
                    ? column.title + QString(": ").repeated(qsizetype(column.cells.size()) - 1)
                    : " ");
    return all.join(';');
}

QString widthsOf(const Kind& kind, bool beside, int room) {
    QStringList all;
    for (const Column& column : columnsOf(kind)) {
        const QStringList parts(qsizetype(column.cells.size()),
                                column.isBeside == beside ? column.width : "0");
        for (const QString& part : parts) room -= int(part.toDouble());
        all << parts.join(':');
    }
    return all.join(';').replace('*', QString::number(std::max(room, 60)));
}

const Cell* cellOf(const Kind& kind, int column) {
    for (const Column& each : columnsOf(kind)) {
        if (column >= 0 && column < int(each.cells.size())) return &each.cells[std::size_t(column)];
        column -= int(each.cells.size());
    }
    return nullptr;
}

QPixmap markPicture(const QString& name, bool selected) {
    return name.isEmpty() ? QPixmap() : art::strip(name).frame(selected);
}

bool fitsDynamics(int type, bool second, int selectedChannel) {
    if (selectedChannel >= kFirstMix) return !second && type >= kCompressor && type <= kSoftCompander;
    return second ? type == kCompressor || (type >= kHardCompander && type <= kDeEsser)
                  : type >= kGate && type <= kExpander;
}

int selectedChannel(const CLibTemplateListItem& row) {
    return valueAt(*row.getMemAPI(), "kBackupKeySelect/kKeySelectSelCh");
}

} // namespace library
