#pragma once

#include "memapi/imemapi.h"
#include "utilities/confirmuseraction.h"
#include "widgets/forms/view.h"

#include <functional>
#include <optional>
#include <QObject>

class CPopup;
class CSearchablePopup;

// Questions before a patch is changed. The preferences say whether they are put before every change or only
// before one that takes a patch away.
namespace NSPatchCommon {

// The effect of a change, as the question tells it.
struct PatchChange {
    QString patched, before, after; // "[patched] : before -> after"
    bool loses = false;             // whether a patch is taken away
    QString displaced = {};         // what the new place carries now,
    QString taken = {};             // and how the question calls that place
    QString given = {};             // whose patches all end with this change,
    QStringList others = {};        // and where they go, besides before and after

    bool operator==(const PatchChange&) const = default;
    QString question() const;
};

// Whether a change may be made. The console doesn't wait for the answer: after a Yes the change is asked for
// again, and when it has become another one, the user is too. Without an answer there is nothing left to
// change. The window is where the question stands.
bool mayPatch(IMemAPI& api, QWidget& window, const std::function<std::optional<PatchChange>()>& change);

// The first rack input of a graphic equalizer that takes a source, counted through all racks.
std::optional<int> equalizerFedBy(IMemAPI& api, int source);
// "INS CH5" as "INS OUT CH5".
QString withSide(const QString& insert, const char* side);
// A value of a value table.
QString textOf(IMemAPI& api, int table, int value);
// The choices in popups of input ports: the smaller console lacks some.
forms::Choices inputPorts(bool model48);
// "CH 1", "MIX 1" and so on, behind mono also the monitor's outputs.
QString channelText(IMemAPI& api, int channel);

struct PatchKind;
extern const PatchKind outputPatch, directOut, inputInsertOut, outputInsertOut; // see chooseDestination()
extern const PatchKind inputPatch, insertIn;    // parameters of the popup itself
extern const PatchKind equalizerIn, effectIn;   // sources of a rack's input, likewise
extern const PatchKind equalizerOut, effectOut; // where it goes, see chooseDestination()

// Asks for one popup; both belong to the window, and so does an open question: see mayPatch().
class PatchConfirm : public QObject, public NS_Utilities::IConfirmUserAction {
public:
    PatchConfirm(IMemAPI& api, QWidget& window, const PatchKind& kind, CPopup& popup,
                 CSearchablePopup* search = nullptr);

    Result confirm(QWidget* popup, int value, int newValue) override;

private:
    int number() const;
    int shownValue() const;
    PatchChange change(int value, int newValue) const;

    IMemAPI& api;
    QWidget& window;
    const PatchKind& kind;
    CPopup& popup;
    CSearchablePopup* const search;
};

// Lets a popup choose where a channel or the side of a rack goes, and asks. The source is still to be given.
CSearchablePopup* chooseDestination(IMemAPI& api, QWidget& window, const PatchKind& kind, CPopup& popup);

// No is the default. See UserDialogs for how the parent takes the question back.
bool execConfirmDialog(QWidget* parent, const QString& text,
                       const QString& caption = QObject::tr("Confirmation"));

} // namespace NSPatchCommon
