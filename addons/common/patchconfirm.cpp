#include "addons/common/patchconfirm.h"

#include "addons/common/channels.h"
#include "addons/common/searchablepopup.h"
#include "memapi/valuetables.h"
#include "platform/preferences.h"
#include "platform/services.h"
#include "widgets/controls/popup.h"

#include <QMessageBox>
#include <QPointer>

namespace NSPatchCommon {

struct PatchKind {
    const char* subject;             // %1 is the channel
    const char* patches;             // the same in "the current ... patches"
    int ports;                       // their value table
    std::vector<PatchRun> runs = {}; // what stands behind the ports from the first on
    int firstPort = 1;
};

using namespace patches;
using namespace valuetable;
const PatchKind outputPatch{
    "%1", "%1 output", OutputPorts, {omniOutputs, slotOutputs, rackInputs, digitalOutputs}};
const PatchKind directOut{"DIR %1", "DIR %1", OutputPorts, {omniOutputs, slotOutputs}};
const PatchKind insertOut{"INS %1", "INS %1", InputPorts, {slotOutputs, rackInputs}, 57};
const PatchKind inputPatch{"%1", nullptr, InputPorts};
const PatchKind insertIn{"INS %1", nullptr, InputPorts};

PatchConfirm::PatchConfirm(IMemAPI& api, QWidget& window, const PatchKind& kind, CPopup& popup,
                           const CSearchablePopup* search)
    : QObject(&window)
    , api(api)
    , window(window)
    , kind(kind)
    , popup(popup)
    , search(search) {
    popup.setUserConfirmAction(this);
}

Result PatchConfirm::confirm(QWidget*, int value, int newValue) {
    IPrefsQuery* const preferences = api.MAPI_prefs();
    if (!preferences) return S_OK;
    const bool always = preferences->PQ_get(preference::ConfirmEveryPatch).toBool();
    if (!always && !preferences->PQ_get(preference::ConfirmPatchLoss).toBool()) return S_OK;

    int displaced = 0;
    if (const auto port = destination(api, kind.runs, newValue - kind.firstPort))
        displaced = api.MAPI_getValue(port->element, port->parameter, port->channel, 0, nullptr);
    const bool loses = kind.patches ? value > 0 || displaced > 0 : value > 0 && newValue > 0;
    if (!always && !loses) return S_OK;

    const int asked = channel();
    const QPointer<PatchConfirm> alive(this);
    const bool yes = execConfirmDialog(&window, &window, question(value, newValue, displaced));
    // Meanwhile the popup may have come to stand for another channel.
    return yes && alive && channel() == asked ? S_OK : E_FAIL;
}

int PatchConfirm::channel() const {
    return search ? search->currentValue() : popup.firstChannel + popup.channel;
}

QString PatchConfirm::text(int table, int value) const {
    QString text;
    api.MAPI_valueText(0, table, &text, nullptr, value, 0, 0, 0);
    return text;
}

QString PatchConfirm::question(int value, int newValue, int displaced) const {
    static constexpr const char* monitors[] = {"MONITOR L", "MONITOR R", "MONITOR C"};
    const int number = channel();
    const QString name = channels::valid(number)        ? text(ChannelNames, number)
                         : number < channels::count + 3 ? monitors[number - channels::count]
                                                        : QString();
    const QString port = text(kind.ports, newValue);
    QString question = tr("Change patch?\n[%1] : %2 -> %3")
                           .arg(QString(kind.subject).arg(name), text(kind.ports, value), port);
    if (displaced > 0)
        question += "\n\n" + tr("%1 is already patched to %2.").arg(text(Sources, displaced), port);
    if (kind.patches)
        question += "\n\n" + tr("Yes to cancel the current %1 patches.").arg(QString(kind.patches).arg(name));
    return question;
}

bool execConfirmDialog(QWidget* parent, QObject* closer, const QString& text) {
    const QPointer<QMessageBox> box = new QMessageBox(QMessageBox::Question, QObject::tr("Confirmation"),
                                                      text, QMessageBox::Yes | QMessageBox::No, parent);
    box->setDefaultButton(QMessageBox::No);
    box->setEscapeButton(QMessageBox::No);
    if (closer && closer->metaObject()->indexOfSignal("closePatchConfirmDialog()") >= 0)
        QObject::connect(closer, SIGNAL(closePatchConfirmDialog()), box, SLOT(reject()));
    const bool yes = box->exec() == QMessageBox::Yes;
    delete box;
    return yes;
}

} // namespace NSPatchCommon
