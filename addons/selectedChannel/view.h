#pragma once

#include "addons/selectedChannel/channelstate.h"

#include <QHash>
#include <QString>
#include <vector>

namespace selected {

// What a popup offers: labels, or the value table that it was made with, without some raw values.
struct Choices {
    QString labels;
    std::vector<std::pair<int, int>> removed;
    QString groups;
    int width = 0; // of a cell, when it depends on the labels
    bool operator==(const Choices&) const = default;
};

// How the window looks, by the names of its widgets. What isn't named stays as the form made it.
struct View {
    QHash<QString, bool> shown;
    QHash<QString, bool> enabled;
    QHash<QString, QString> addresses;
    QHash<QString, int> tables;      // the texts of dials' values
    QHash<QString, int> ranges;      // what a dial's range follows: the type of dynamics
    QHash<QString, bool> onOffTexts; // dials that stand for a filter's switch
    QHash<QString, int> words;       // which of its printed words a caption shows
    QHash<QString, QString> pictures;
    QHash<QString, Choices> choices;
    QHash<QString, int> selections; // raw values of popups that have no parameter of their own
};

View derive(const ChannelState& state);

// Its parts
void addSections(View& view, const ChannelState& state);
void addSends(View& view, const ChannelState& state);
void addEqualizer(View& view, const ChannelState& state);
void addDynamics(View& view, const ChannelState& state);
void addMeters(View& view, const ChannelState& state);

} // namespace selected
