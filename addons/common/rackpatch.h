#pragma once

#include "addons/common/searchablepopup.h"
#include "widgets/forms/view.h"

class TNameObserver;

// A popup that patches one input or output of a rack, with the name of the channel at the other end beside
// it: its choices, its question, its connection to the memory and the name. An output goes wherever it is
// chosen to, and leaves its other destinations. The window needs no address for the popup.
class RackPatchBinding : public QObject {
public:
    enum Direction { Input, Output };
    enum Module { Equalizer, Effect }; // equalizers are only inserted

    // Popup and name belong to the window, the binding too. The name is a QLabel or a CNameEditor. Side 0 is
    // A or L, side 1 is B or R. Open questions are withdrawn by the window's signal
    // closePatchConfirmDialog().
    RackPatchBinding(QWidget& window, CPopup& popup, QWidget& name, Direction direction, Module module,
                     int side);

    // When the window gets its memory, once, before it is bound.
    void attach(IMemAPI& api);
    void setRack(int rack); // from 0

    // Adds its choices to what the window shows.
    void offer(forms::View& view, bool model48) const;

private:
    void showName();

    QWidget& window;
    CPopup& popup;
    QWidget& name;
    const Direction direction;
    const Module module;
    const int side;
    IMemAPI* api = nullptr;
    CSearchablePopup* search = nullptr; // of an output
    TNameObserver* observer = nullptr;
};
