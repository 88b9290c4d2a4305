#pragma once

#include "memapi/patchindex.h"

class CPopup;

// Lets a popup choose where a source is patched to. The console keeps patches at their destinations, so there
// is no parameter to bind the popup to: its choice 0 means nowhere, and the choices from a first one on are
// the destinations of the given runs.
class CSearchablePopup : public QObject {
    Q_OBJECT

public:
    // Belongs to the popup. A destination holds the source's number plus the offset.
    CSearchablePopup(CPopup& popup, std::span<const PatchRun> runs, int firstChoice, int offset);

    void setMemAPI(IMemAPI& api);
    int currentValue() const { return source; }
    // Shows where another source goes.
    void showValue(int source);
    // All places that the source is patched to. The popup shows the first.
    std::vector<int> choices() const;
    // Brings the popup up to date without waiting for the event loop.
    void reload();

public Q_SLOTS:
    // As if the user had chosen: the source leaves its destinations and feeds this one. One step for undo.
    void assignItem(int choice);

private:
    void show();

    CPopup& popup;
    const std::span<const PatchRun> runs;
    const int firstChoice;
    const int offset;
    IMemAPI* api = nullptr;
    std::shared_ptr<PatchIndex> index;
    int source = 0;
    int shown = 0; // choice
    bool showing = false;
};
