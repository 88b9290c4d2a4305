#include "addons/libtemplate/cells.h"

#include "addons/common/followedvalues.h"
#include "addons/libtemplate/row.h"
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
    const char* const fault = row.isReadOnly() ? "Read only" : row.isProtected() ? "Protected" : nullptr;
    if (fault) UserDialogs::current().fail(row.listView(), "Error", fault);
    return !fault;
}

Cell textCell(const char* property, int maxLength) {
    // Stored with blanks up to its full length.
    const auto text = [property](const Row& row) {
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

Cell fadingCell() {
    static constexpr char property[] = "lib_fadetime_level_on";
    const auto isOn = [](const Row& row) { return row.is(property); };
    const auto next = [](const Row& row) { return !row.is(property); };
    return switchCell("fading", property, isOn, next, [](const Row&) { return true; });
}

std::vector<Cell> cellsOf(LibraryNumber kind) {
    std::vector<Cell> cells{{.text = number}, textCell("lib_title", 16), {.picture = guard}};
    const auto with = [&cells](std::initializer_list<Cell> more) {
        cells.insert(cells.end(), more);
        return cells;
    };
    switch (kind) {
    case kSceneLibrary:
        return with({textCell("lib_comment", 32),
                     focusCell(All, "all"),
                     focusCell(Racks, "rack"),
                     focusCell(HeadAmps, "ha"),
                     focusCell(InPatch, "inpatch"),
                     focusCell(OutPatch, "outpatch"),
                     focusCell(In, "in"),
                     focusCell(Out, "out"),
                     focusCell(WithSend, "withsend"),
                     {.text = date},
                     fadingCell()});
    case kOutputChannelLibrary:
        return with({typeCell({"talvo_scen_txt_mix", "talvo_scen_txt_matrix", "talvo_scen_txt_stmono"})});
    case kDynamicsLibrary:
        return with({typeCell({"talvo_libr_txt_dynatype_gate", "talvo_libr_txt_dynatype_ducking",
                               "talvo_libr_txt_dynatype_comp", "talvo_libr_txt_dynatype_expand",
                               "talvo_libr_txt_dynatype_compa_h", "talvo_libr_txt_dynatype_compa_s",
                               "talvo_libr_txt_dynatype_deesser"}),
                     dynamicsFitCell(false), dynamicsFitCell(true)});
    case kGEQLibrary:
        return with({typeCell({"talvo_scen_txt_31band", "talvo_scen_txt_varo15"})});
    default:
        return cells;
    }
}

} // namespace

const Cell* cellOf(const Kind& kind, int column) {
    static const std::array<std::vector<Cell>, kinds.size()> all = [] {
        std::array<std::vector<Cell>, kinds.size()> made;
        for (const Kind& each : kinds)
            if (each.hasEntries()) made[each.number] = cellsOf(each.number);
        return made;
    }();
    const std::vector<Cell>& cells = all[kind.number];
    return column >= 0 && column < int(cells.size()) ? &cells[column] : nullptr;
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
