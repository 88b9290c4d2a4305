#pragma once

#include "widgets/forms/view.h"

// The picture of a channel with its number and its name, as windows that follow the selected channel have it.
// The picture chooses another icon; a click on the name edits it. The widgets keep the names that each window
// has for the icon and the label; the name's are "ch_name" and "NameEditLabel".
class ChannelPlate {
public:
    static std::vector<forms::Row> rows(const QString& icon, const QString& label, const QString& parent,
                                        QPoint at, const QString& picture);

    // "channelSelectPopup", which chooses another channel, and the channels that a console offers there.
    static forms::Row chooser(const QString& parent, QPoint at, const QString& picture, int cellWidth);
    static forms::Choices choices(bool model48);

    ChannelPlate(forms::Ui& ui, const QString& icon, const QString& label);

    // Before the window is bound.
    void observeName();
    void show(IMemAPI& memory, int channel);
    // Inputs and outputs have icons of different colours.
    void showIcon(int channel);

private:
    const forms::Ui& ui;
    CPopup& icon;
    const QString label;
    int shownChannel = 0;
};
