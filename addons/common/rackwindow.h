#pragma once

#include "addons/common/editorwindow.h"

inline constexpr int rackCount = 8;

// A window that shows one of the console's racks, or an effect unit by its own number. A locked one keeps to
// the rack of its entry, or to the one that it was saved with; others go where their owner sends them.
class RackWindow : public EditorWindow {
    Q_OBJECT
    // How a window that holds this one says which rack it shows.
    Q_PROPERTY(int channel READ channel WRITE setChannel)

public:
    RackWindow(AddOn& addOn, const forms::Form& form, bool locked);

    // From 0; others are ignored.
    virtual void setChannel(int rack);

    void entryChosen(int entry) override;
    Result getPrivateData(QVariant* data) override;
    Result setPrivateData(const QVariant& data) override;

protected:
    // Nobody can answer for a window that is gone.
    void hideEvent(QHideEvent* event) override;

    // The side that is selected on the console, counted through those of all racks, or -1. A window without a
    // lock goes there when that changes; look() has to read the selection, too.
    virtual int selectedSide() const { return -1; }
    // For a choice that was made here: what the console had selected before it doesn't count any more.
    void noteSelection() { selected = selectedSide(); }
    void refresh() override;

    const bool locked;

private:
    int selected = -1;
    int equalizer = 0; // that the console had selected
};

// Entries for a locked window of each rack, and for one that follows.
template <class Window, auto... arguments> std::vector<AddOnEntry> rackEntries(AddOnEntry first) {
    first.open = opened<Window, arguments..., true>;
    std::vector<AddOnEntry> all = entryFamily(first, rackCount + 1);
    all.back().open = opened<Window, arguments..., false>;
    return all;
}
