#pragma once

#include "memapi/patchindex.h"

class CPopup;

// Lets a popup choose where a source is patched to. The console keeps patches at their destinations, so there
// is no parameter to bind the popup to: its choice 0 means nowhere, and choice n the n-th destination of the
// given runs.
class CSearchablePopup : public QObject {
    Q_OBJECT

public:
    // The selection that counts is the popup's plain one, or its raw one.
    enum Selection { Plain, Raw };

    // Belongs to the popup. A destination holds the source's number plus the offset.
    CSearchablePopup(CPopup& popup, std::vector<PatchRun> runs, int offset, Selection selection = Plain);

    void setMemAPI(IMemAPI& api);
    int currentValue() const { return source; }
    // Shows where another source goes.
    void showValue(int source);
    // Brings the popup up to date without waiting for the event loop.
    void reload();

public Q_SLOTS:
    // As if the user had chosen: the source leaves its destinations and feeds this one. One step for undo.
    void assignItem(int item);

private:
    void show();

    CPopup& popup;
    const std::vector<PatchRun> runs;
    const int offset;
    const Selection selection;
    IMemAPI* api = nullptr;
    std::shared_ptr<PatchIndex> index;
    int source = 0;
    int shown = 0; // of the choices
    bool showing = false;
};
