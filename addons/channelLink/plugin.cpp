#include "addons/channelLink/form.h"
#include "addons/common/editorwindow.h"
#include "addons/common/windowids.h"
#include "memapi/undostep.h"
#include "widgets/controls/popup.h"

#include <array>

using namespace channellink;

namespace {

constexpr char group[] = "kGroupID_Input/kGroupID";

// Keys and the mask whose bits they switch, from bit 0.
struct Mask {
    const char* parameter;
    QStringList keys;
};
const std::array<Mask, 2>& masks() {
    static const std::array<Mask, 2> all{{{"kGroupSelectorMask/kSelectorMask", selectorKeys},
                                          {"kGroupSelectorMask/kMixMatrixSelectorMask", busKeys()}}};
    return all;
}

class ChannelLink : public EditorWindow {
public:
    explicit ChannelLink(AddOn& addOn)
        : EditorWindow(addOn, form) {
        setAutoFillBackground(true);
        setPalette(QPalette(theme::keyTop, theme::ground));
        setFocus(); // or "Clear all" would have the keys
        for (int unit = 0; unit < units; ++unit)
            connect(popup(unit), &CPopup::rawSelectionChanged, this, [this, unit](int chosen) {
                if (!arranging() && chosen >= 0) join(unit, chosen);
            });
        for (const Mask& mask : masks())
            for (int bit = 0; bit < mask.keys.size(); ++bit)
                connect(ui.get<QAbstractButton>(mask.keys[bit]), &QAbstractButton::clicked, this,
                        [this, &mask, bit](bool on) { share(mask, bit, on); });
        connect(ui.get<QAbstractButton>("clear_all_btn"), &QAbstractButton::clicked, this,
                [this] { clearAll(); });
    }

protected:
    forms::View look(FollowedValues& values) override {
        forms::View view;
        const bool model48 = values.isModel48();
        QString letters = "NONE";
        for (char letter = 'A'; letter <= (model48 ? 'Z' : 'R'); ++letter) letters += QString(";") + letter;
        for (int unit = 0; unit < units; ++unit) {
            const QString object = popup(unit)->objectName();
            groups[unit] = values.value(group, channelOf(unit));
            view.choices[object] = {.labels = letters, .groups = "1;6;6;6;6;2"};
            view.selections[object] = groups[unit] <= lastGroup ? groups[unit] : 0;
            view.shown[object] = view.shown[QString("number_%1").arg(unit + 1)] =
                model48 || unit < 32 || unit >= inputs;
        }
        for (const Mask& mask : masks()) {
            const auto bits = unsigned(values.value(mask.parameter, 0));
            for (int bit = 0; bit < mask.keys.size(); ++bit) view.on[mask.keys[bit]] = bits >> bit & 1;
        }
        return view;
    }

    void refresh() override {
        EditorWindow::refresh();
        for (int unit = 0; unit < units; ++unit) popup(unit)->setCurrentImage(groups[unit]);
    }

private:
    CPopup* popup(int unit) const { return ui.get<CPopup>("link_btn_%1", unit + 1); }

    ParameterChange change(const char* parameter, int channel, int value) const {
        return {parameterNamed(*memory(), parameter, channel), value};
    }
    void join(int unit, int chosen) {
        makeLink(change(group, channelOf(unit), chosen ? chosen : noGroupOf(unit)));
        arrange(); // the console may have refused
    }
    void clearAll() {
        std::vector<ParameterChange> changes;
        for (int unit = 0; unit < units; ++unit)
            if (groups[unit] > 0 && groups[unit] <= lastGroup)
                changes.push_back(change(group, channelOf(unit), noGroupOf(unit)));
        changeTogether(*memory(), changes);
    }
    void share(const Mask& mask, int bit, bool on) {
        const MemLocker lock(*memory()); // or a bit that the console changes meanwhile would be lost
        ParameterChange shared = change(mask.parameter, 0, 0);
        const auto bits = unsigned(valueAt(*memory(), shared.at));
        shared.value = int(on ? bits | 1u << bit : bits & ~(1u << bit));
        makeLink(shared);
    }
    // Members take over the settings of the first one.
    void makeLink(const ParameterChange& link) {
        changeWithCopies(*memory(), link, parameterNamed(*memory(), group).element);
    }

    std::array<int, units> groups{};
};

constexpr AddOnEntry entries[] = {{.caption = "ChannelLInk", .open = opened<ChannelLink>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_ChannelLink, entries); }
