#include "addons/common/assignmentgrid.h"
#include "addons/common/bulkchange.h"
#include "addons/common/channelname.h"
#include "addons/common/editorwindow.h"
#include "addons/common/windowids.h"
#include "addons/recallsafe/form.h"
#include "memapi/channels.h"
#include "memapi/valuetables.h"
#include "widgets/controls/grid/grid.h"

#include <QAbstractButton>
#include <QEvent>
#include <QLabel>
#include <QScrollArea>

using namespace recallsafe;

namespace {

constexpr ParameterRun inputSafe[] = {{"kSetupRecallSafeIn/kRecallSafeOn", 56, true}};
constexpr ParameterRun outputSafe[] = {{"kSetupRecallSafeMix/kRecallSafeOn", 16},
                                       {"kSetupRecallSafeMatrix/kRecallSafeOn", 8},
                                       {"kSetupRecallSafeStereo/kRecallSafeOn", 3}};
constexpr ParameterRun global[] = {
    {"kSetupRecallSafeInputPatch/kRecallSafeOn"},  {"kSetupRecallSafeInputName/kRecallSafeOn"},
    {"kSetupRecallSafeOutputPatch/kRecallSafeOn"}, {"kSetupRecallSafeOutputName/kRecallSafeOn"},
    {"kSetupRecallSafeDCAAll/kRecallSafeOn", 8},   {"kSetupRecallSafeRack/kRecallSafeOn", 8}};
class RecallSafe : public EditorWindow {
public:
    explicit RecallSafe(AddOn& addOn)
        : EditorWindow(addOn, form) {
        for (int i = 0; i < 2; ++i) setUp(i);
        onClick("input_set_all_ch_safe_onoff", [this] { setAll(*memory(), inputSafe, 1); });
        onClick("input_clr_all_ch_safe_onoff", [this] { setAll(*memory(), inputSafe, 0); });
        onClick("output_set_all_ch_safe_onoff", [this] { setAll(*memory(), outputSafe, 1); });
        onClick("output_clr_all_ch_safe_onoff", [this] { setAll(*memory(), outputSafe, 0); });
        onClick("other_set_all", [this] { setAll(*memory(), global, 1); });
        onClick("other_clr_all", [this] {
            setAll(*memory(), global, 0);
            clearLevels();
        });
    }

protected:
    void memoryAttached(IMemAPI& api) override {
        EditorWindow::memoryAttached(api);
        for (int i = 0; i < 2; ++i)
            for (int row = 0; row < sides[i].channels; ++row)
                channels::showName(api, *ui.get(sides[i].part("_name_edit_%1"), row + 1),
                                   i * channels::inputCount + row);
    }

    forms::View look(FollowedValues& values) override {
        forms::View view;
        const bool model48 = values.isModel48();
        const int pairMode = values.value("kSetupPairMode/kPairMode", 0);
        view.properties["input_safe_cGrid.disabledRects"] = model48 ? "" : "(0, 32, 12, 16)";
        for (int row = 0; row < channels::inputCount; ++row) {
            QString text;
            memory()->MAPI_valueText(0, valuetable::ChannelNames, &text, nullptr, row, pairMode == 1, 0, 0);
            view.texts[QString("input_ch_%1").arg(row + 1)] = text;
            for (const char* object : {"input_name_edit_%1", "input_chsafe_onoff_%1"})
                view.shown[QString(object).arg(row + 1)] = channels::exists(row, model48);
        }
        return view;
    }

    // A name that is dropped on a field still has to be confirmed there.
    bool eventFilter(QObject* field, QEvent* event) override {
        if (event->type() == QEvent::Drop) static_cast<QWidget*>(field)->setFocus();
        return false;
    }

private:
    template <class Action> void onClick(const QString& key, Action action) {
        connect(ui.get<QAbstractButton>(key), &QAbstractButton::clicked, this, action);
    }

    // Levels only matter for groups that are not safe as a whole, and undo leaves them alone.
    void clearLevels() {
        const MemLocker lock(*memory());
        for (int group = 0; group < 8; ++group)
            setValueAt(*memory(), "kSetupRecallSafeDCA/kRecallSafeOn", group, 0);
    }

    void setUp(int index) {
        const Side& side = sides[index];
        auto* content = ui.get(side.part("_frame_2"));
        auto* view = new QScrollArea(ui.get(side.part("_plate")));
        view->setFrameShape(QFrame::NoFrame);
        view->setFocusPolicy(Qt::NoFocus); // the grid takes the keys
        view->setPalette(QPalette(theme::keyTop, theme::panel));
        view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        view->setGeometry(content->x(), content->y(), content->width() + 16, 415);
        view->setWidget(content);

        auto* grid = ui.get<CGrid>(side.part("_safe_cGrid"));
        assignments::outfit(*grid, addOn(), theme::safe);
        grid->setAutoUpdates(true);
        for (int field = 0; field < int(side.fields.size()); ++field)
            for (const auto& [keys, on] : {std::pair("_set_all_", true), {"_clr_all_", false}})
                onClick(side.part(keys) + side.fields[field].name,
                        [grid, field, on = on] { grid->setAllChannelsForField(field, on); });

        for (int row = 0; row < side.channels; ++row) {
            ui.get(side.part("_name_edit_%1"), row + 1)->installEventFilter(this);
            if (index == 1) label(index, row)->setText(outputText(row));
            paint(index, row, false);
        }
        assignments::lightRows({grid}, [this, index](int row, bool lit) { paint(index, row, lit); });
    }

    static QString outputText(int row) {
        if (row < 16) return QString::asprintf("MIX%2d", row + 1);
        if (row < 24) return QString("MATRIX%1").arg(row - 15);
        return QStringList{"ST L", "ST R", "MONO(C)"}[row - 24];
    }

    QLabel* label(int side, int row) { return ui.get<QLabel>(sides[side].part("_ch_%1"), row + 1); }
    void paint(int side, int row, bool lit) {
        QPalette colours = label(side, row)->palette();
        colours.setColor(QPalette::WindowText, lit ? theme::value : sides[side].text);
        colours.setColor(QPalette::Window, lit ? sides[side].cursor : theme::ground);
        label(side, row)->setPalette(colours);
    }
};

constexpr AddOnEntry entries[] = {{.caption = "RecallSafe Editor", .open = opened<RecallSafe>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_RecallSafe, entries); }
