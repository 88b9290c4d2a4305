#include "addons/libtemplate/cells.h"

#include "addons/common/followedvalues.h"
#include "addons/libtemplate/row.h"
#include "utilities/userdialogs.h"
#include "widgets/artwork/art.h"
#include "widgets/controls/lists/list.h"

#include <QDateTime>

#include <memory>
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

class NumberCell : public Cell {
public:
    bool hasText() const override { return true; }
    QString text(const Row& row) const override { return QString::asprintf("%03d", row.getLibIndex()); }
};

class TextCell : public Cell {
public:
    TextCell(const char* property, int maxLength)
        : property(property)
        , maxLength(maxLength) {}

    bool hasText() const override { return true; }
    // Stored with blanks up to its full length.
    QString text(const Row& row) const override {
        QString text = row.value(property).toString();
        while (text.endsWith(' ')) text.chop(1);
        return text;
    }
    const char* textProperty() const override { return property; }
    bool clicked(Row& row, const Click& at) const override {
        if (at.twice && mayChange(row))
            row.listView()->doEditBox(&row, at.column, text(row), at.place, maxLength);
        return false; // the list writes what has been typed
    }

private:
    const char* const property;
    const int maxLength;
};

class DateCell : public Cell {
public:
    bool hasText() const override { return true; }
    QString text(const Row& row) const override {
        const QDateTime time = row.value("lib_data_time").toDateTime();
        return time.isValid() ? time.toString("MM/dd/yyyy hh:mm:ss") : QString();
    }
};

class GuardCell : public Cell {
public:
    QString picture(const Row& row) const override {
        if (row.isReadOnly()) return "talvo_libr_btn_r_on";
        if (!row.isProtected()) return {};
        // Of the console's libraries, only the scenes can be unlocked here.
        const bool lock = row.side().file || row.side().kind.number == kSceneLibrary;
        return lock ? "talvo_scen_btn_rock" : "talvo_libr_btn_r_on";
    }
};

// A mark that tells about the entry's data. A click on it counts as one on the data, though it changes none.
class DataCell : public Cell {
public:
    bool clicked(Row& row, const Click& at) const override {
        return !at.twice && !row.isReadOnly() && !row.isProtected();
    }
};

// The type of the entry's data. Initial data has none.
class TypeCell : public DataCell {
public:
    explicit TypeCell(std::vector<const char*> types)
        : types(std::move(types)) {}

    QString picture(const Row& row) const override {
        if (!row.isValid() || (row.getLibIndex() == 0 && !row.side().file)) return {};
        const int type = row.value("lib_type").toInt();
        return type >= 0 && type < int(types.size()) ? types[type] : "";
    }

private:
    const std::vector<const char*> types;
};

class DynamicsFitCell : public DataCell {
public:
    explicit DynamicsFitCell(bool second)
        : second(second) {}

    QString picture(const Row& row) const override {
        if (!row.isValid() || !fitsDynamics(row.value("lib_type").toInt(), second, selectedChannel(row)))
            return {};
        return second ? "talvo_libr_btn_2_on" : "talvo_libr_btn_1_on";
    }

private:
    const bool second;
};

// Which parts of a scene are recalled. The parts are bits; none of them means everything.
enum Focus { All = 0, HeadAmps = 1, InPatch = 2, OutPatch = 4, Racks = 8, In = 16, Out = 32, WithSend = 64 };

class SwitchCell : public Cell {
public:
    explicit SwitchCell(const char* picture)
        : name(picture) {}

    QString picture(const Row& row) const override {
        if (!row.isValid()) return {};
        if (!isAvailable(row)) return "talvo_scen_btn_focus_outpatch_dis";
        return name + (isOn(row) ? "_on" : "_off");
    }
    bool clicked(Row& row, const Click&) const override {
        if (!mayChange(row) || !isAvailable(row)) return false;
        row.listView()->goClearAllUndo(true);
        toggle(row);
        return true;
    }

protected:
    virtual bool isOn(const Row& row) const = 0;
    virtual bool isAvailable(const Row&) const { return true; }
    virtual void toggle(Row& row) const = 0;

private:
    const QString name;
};

class FocusCell : public SwitchCell {
public:
    FocusCell(Focus part, const char* picture)
        : SwitchCell(picture)
        , part(part) {}

protected:
    static int parts(const Row& row) { return row.value("lib_focusrecall").toInt(); }

    bool isOn(const Row& row) const override { return part == All ? parts(row) == 0 : parts(row) & part; }
    bool isAvailable(const Row& row) const override { return part != WithSend || (parts(row) & Out); }
    void toggle(Row& row) const override {
        int changed = part == All ? 0 : parts(row) ^ part;
        if (!(changed & Out)) changed &= ~WithSend;
        row.write("lib_focusrecall", changed);
    }

private:
    const Focus part;
};

class FadingCell : public SwitchCell {
public:
    FadingCell()
        : SwitchCell("talvo_scen_btn_focus_fading") {}

protected:
    bool isOn(const Row& row) const override { return row.is("lib_fadetime_level_on"); }
    void toggle(Row& row) const override { row.write("lib_fadetime_level_on", !isOn(row)); }
};

using Cells = std::vector<std::unique_ptr<const Cell>>;

Cells makeCells(LibraryNumber kind) {
    Cells cells;
    const auto add = [&]<class T>(T cell) { cells.push_back(std::make_unique<T>(std::move(cell))); };
    add(NumberCell());
    add(TextCell("lib_title", 16));
    add(GuardCell());
    switch (kind) {
    case kSceneLibrary:
        add(TextCell("lib_comment", 32));
        add(FocusCell(All, "talvo_scen_btn_focus_all"));
        add(FocusCell(Racks, "talvo_scen_btn_focus_rack"));
        add(FocusCell(Focus::HeadAmps, "talvo_scen_btn_focus_ha"));
        add(FocusCell(InPatch, "talvo_scen_btn_focus_inpatch"));
        add(FocusCell(OutPatch, "talvo_scen_btn_focus_outpatch"));
        add(FocusCell(In, "talvo_scen_btn_focus_in"));
        add(FocusCell(Out, "talvo_scen_btn_focus_out"));
        add(FocusCell(WithSend, "talvo_scen_btn_focus_withsend"));
        add(DateCell());
        add(FadingCell());
        break;
    case kOutputChannelLibrary:
        add(TypeCell({"talvo_scen_txt_mix", "talvo_scen_txt_matrix", "talvo_scen_txt_stmono"}));
        break;
    case kDynamicsLibrary:
        add(TypeCell({"talvo_libr_txt_dynatype_gate", "talvo_libr_txt_dynatype_ducking",
                      "talvo_libr_txt_dynatype_comp", "talvo_libr_txt_dynatype_expand",
                      "talvo_libr_txt_dynatype_compa_h", "talvo_libr_txt_dynatype_compa_s",
                      "talvo_libr_txt_dynatype_deesser"}));
        add(DynamicsFitCell(false));
        add(DynamicsFitCell(true));
        break;
    case kGEQLibrary:
        add(TypeCell({"talvo_scen_txt_31band", "talvo_scen_txt_varo15"}));
        break;
    default:
        break;
    }
    return cells;
}

} // namespace

const Cell* cellOf(const Kind& kind, int column) {
    static const std::array<Cells, kinds.size()> all = [] {
        std::array<Cells, kinds.size()> made;
        for (const Kind& each : kinds)
            if (each.hasEntries()) made[each.number] = makeCells(each.number);
        return made;
    }();
    const Cells& cells = all[kind.number];
    return column >= 0 && column < int(cells.size()) ? cells[column].get() : nullptr;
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
