#pragma once

#include "widgets/forms/formbuilder.h"

class CPopup;
class IMemAPI;
class TMemProxy;

namespace forms {

// What a popup offers: labels, or the value table that it was made with, without some raw values.
struct Choices {
    QString labels;
    std::vector<std::pair<int, int>> removed;
    QString groups;
    int width = 0; // of a cell, when it depends on the labels
    bool operator==(const Choices&) const = default;
};

// How a window looks, by the names of its widgets. What isn't named stays as the form made it. Windows derive
// it from their state with a pure function and leave the rest to the arrangement.
struct View {
    QHash<QString, bool> shown;
    QHash<QString, bool> enabled;
    QHash<QString, QString> addresses;
    QHash<QString, int> tables;      // the texts of controls' values
    QHash<QString, int> ranges;      // what a control's range follows: a type of dynamics, for example
    QHash<QString, bool> onOffTexts; // dials that stand for a filter's switch
    QHash<QString, int> words;       // which of its printed words a caption shows; any StateDisplayWidget
    QHash<QString, QString> texts;   // of labels and displays
    QHash<QString, QString> pictures;
    QHash<QString, Choices> choices;
    QHash<QString, int> selections;      // raw values of popups that have no parameter of their own
    QHash<QString, bool> on;             // buttons that have no parameter of their own
    QHash<QString, QVariant> properties; // everything else: "object.property"
};

// Keeps a form's widgets as their view says, touching only what differs from the view before.
class Arrangement {
public:
    // Under the memory's lock. Another channel than before binds all controls below the root anew, which
    // leaves embedded windows with a channel of their own as they are.
    void show(const Ui& ui, QWidget& root, IMemAPI& memory, const View& view, int channel);

    int channel() const { return shownChannel; } // -1 before the first time

private:
    void bind(const Ui& ui, QWidget& root, IMemAPI& memory, const View& view, int channel);

    View before;
    int shownChannel = -1;
};

} // namespace forms
