#pragma once

#include "memapi/imemapi.h"
#include "utilities/confirmuseraction.h"

#include <QObject>

class CPopup;
class CSearchablePopup;

// Questions before a patch is changed. The preferences say whether they are put before every change or only
// before one that takes a patch away.
namespace NSPatchCommon {

struct PatchKind;
extern const PatchKind outputPatch, directOut, insertOut; // chosen in a CSearchablePopup
extern const PatchKind inputPatch, insertIn;              // parameters of the popup itself

// Asks for one popup; both belong to the window. A window with the signal closePatchConfirmDialog() withdraws
// an open question with it, and the change doesn't happen.
class PatchConfirm : public QObject, public NS_Utilities::IConfirmUserAction {
public:
    PatchConfirm(IMemAPI& api, QWidget& window, const PatchKind& kind, CPopup& popup,
                 const CSearchablePopup* search = nullptr);

    Result confirm(QWidget* popup, int value, int newValue) override;

private:
    int channel() const;
    QString text(int table, int value) const;
    QString question(int value, int newValue, int displaced) const;

    IMemAPI& api;
    QWidget& window;
    const PatchKind& kind;
    CPopup& popup;
    const CSearchablePopup* const search;
};

// False also when the closer withdraws the question or the parent goes away.
bool execConfirmDialog(QWidget* parent, QObject* closer, const QString& text);

} // namespace NSPatchCommon
