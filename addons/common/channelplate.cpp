/*
 * Lays out a channel's icon with its number and name, and keeps them in step with the channel
 * shown. rows() must have become widgets before a ChannelPlate is constructed, as the constructor
 * looks them up and connects them. observeName() then ties the editor to the console's names, and
 * show() is called for each channel that is selected. The channel is remembered, so that a newly
 * chosen icon gets the right colour too.
 */
#include "addons/common/channelplate.h"

#include "memapi/channels.h"
#include "memapi/nameobserver.h"
#include "memapi/valuetables.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/popup.h"
#include "widgets/forms/rows.h"

#include <QLabel>

using namespace forms;

std::vector<Row> ChannelPlate::rows(const QString& icon, const QString& label, const QString& parent,
                                    QPoint at, const QString& picture) {
    // Label and editor share this place inside the icon; the constructor hides the editor, so the
    // label is seen first.
    const QRect name(5, 37, 62, 11);
    return {
        control(icon, "CPopup", parent, {at, QSize(89, 49)}, {{"combinedImage", picture}},
                {{"focusPolicy", Qt::ClickFocus},
                 {"labelSize", QSize(65, 16)},
                 {"tableId", valuetable::Icons},
                 {"groupOverride", "8;8;8;8;8"}},
                channels::eachKind("kIcon*Channel/kIconID")),
        control(
            label, "CTransLabel", icon, {5, 17, 60, 18}, {},
            {{"focusPolicy", Qt::ClickFocus}, {"textColor", QColor(Qt::white)}, {"font", theme::font(11)}}),
        control("NameEditLabel", "CTransLabel", icon, name, {},
                {{"textColor", QColor(Qt::white)}, {"alignment", int(Qt::AlignHCenter | Qt::AlignTop)}}),
        control("ch_name", "CNameEditor", icon, name, {},
                {{"frame", false},
                 {"maxLength", 8},
                 {"alignment", int(Qt::AlignHCenter)},
                 {"textColor", theme::nameText},
                 {"backgroundColor", theme::inputName}}),
    };
}

Row ChannelPlate::chooser(const QString& parent, QPoint at, const QString& picture, int cellWidth) {
    return control("channelSelectPopup", "CPopup", parent, {at, QSize(115, 16)}, {{"combinedImage", picture}},
                   {{"checkable", false},
                    {"imagesSwapped", true},
                    {"columnsCount", 8},
                    {"labelSize", QSize(cellWidth, 16)},
                    {"tableId", valuetable::ChannelNames}});
}

Choices ChannelPlate::choices(bool model48) {
    // The groups add up to the channels on offer: 83 here, and 67 below, where 16 inputs are
    // removed. The last three are stereo L, R and mono.
    if (model48) return {.groups = "48;8;16;8;3"};
    return {.removed = {{32, 47}}, .groups = "32;8;16;8;3"};
}

ChannelPlate::ChannelPlate(Ui& ui, const QString& iconName, const QString& label)
    : ui(ui)
    , icon(*ui.get<CPopup>(iconName))
    , label(label) {
    auto* name = ui.get<CNameEditor>("ch_name");
    icon.setLabelContains(ui.get("NameEditLabel")->geometry());
    // A new selection changes only the icon's number, so the picture must be worked out again for
    // the current channel. The handler keeps `this`: the plate must neither move nor end while the
    // icon can still send signals.
    QObject::connect(&icon, qOverload<int>(&CPopup::selectionChanged), &icon,
                     [this] { showIcon(shownChannel); });
    name->setHideMode(true);
    name->setUsePopupMenuMode(true);
    name->setTrancateMode(CNameEditor::BothEnds);
    name->hide();

    // The name is a label that gives way to the editor while one types.
    ui.connect(iconName, SIGNAL(labelEdit()), "ch_name", SLOT(focusIn()));
    ui.connect("ch_name", SIGNAL(hideEdit()), "NameEditLabel", SLOT(showLabel()));
    // The observer is attached to the editor alone; the label gets its text from there.
    ui.connect("ch_name", SIGNAL(setLabel(QString)), "NameEditLabel", SLOT(setText(QString)));
    ui.connect(iconName, SIGNAL(hideLabel()), "NameEditLabel", SLOT(hideLabel()));
}

void ChannelPlate::observeName() {
    TNameObserver::CreateAndConnect(ui.get<CNameEditor>("ch_name"),
                                    "FEkNameInputChannel/kNameShort1;10FEkNameMixModule/kNameShort1;"
                                    "08FEkNameMatrixModule/kNameShort1;03FEkNameStereoOutModule/kNameShort1",
                                    true, 2, false);
}

void ChannelPlate::show(IMemAPI& memory, int channel) {
    QString name;
    memory.MAPI_valueText(0, valuetable::ChannelNames, &name, nullptr, channel, 0, 0, 0);
    ui.get<QLabel>(label)->setText(name);
    auto* editor = ui.get<CNameEditor>("ch_name");
    QPalette colours = editor->palette();
    // Only the background changes in this copy of the palette, so the text keeps the colour set in
    // rows().
    colours.setColor(editor->backgroundRole(),
                     channels::kindOf(channel) & channels::Inputs ? theme::inputName : theme::outputName);
    editor->setPalette(colours);
    showIcon(channel);
}

void ChannelPlate::showIcon(int channel) {
    shownChannel = channel;
    const bool output = channels::kindOf(channel) & channels::Outputs;
    // Pictures come in pairs, for inputs and then outputs: selection 5 shows picture 10 for an
    // input and 11 for a mix. Without a selection (-1) the first pair is used.
    icon.setCurrentImage(std::max(icon.currentSelection(), 0) * 2 + output);
}
