#include "addons/master/transfer.h"

#include "addons/master/online.h"
#include "memapi/imemapixtnd.h"
#include "memapi/parameternamed.h"
#include "utilities/input.h"
#include "utilities/transferprogress.h"
#include "utilities/userdialogs.h"

namespace {

QString adviceFor(Result code, bool ended) {
    switch (code) {
    case kConsoleStartsUp:
    case kConsoleLoads:
        return "Console is busy. Please try again later.";
    case kPasswordsDiffer:
        return "Admin Password is wrong. Please confirm it.";
    default:
        return ended ? "Some data transfer was not complete."
                     : "Please ensure that your cables are connected.";
    }
}

} // namespace

Transfer::Transfer(IMemAPI& memory, QWidget& owner, const Order& order)
    : memory(memory)
    , owner(&owner)
    , order(order) {}

Result Transfer::run() {
    for (;;) {
        const Result ended = synchronize();
        if (!owner) return E_ABORT;
        const Result code = status != S_OK ? status : ended;
        if (code == S_OK || NS_Utilities::aborted(code) || !mayTryAgain(code, code == ended) || !owner)
            return code;
    }
}

bool Transfer::isUnderWay() const { return shown; }

Result Transfer::synchronize() {
    IMemAPIxtnd* const extended = memory.MAPI_xtnd(nullptr);
    if (!extended) return E_FAIL;
    TransferProgress dialog({}, "Stop", 100, owner->parentWidget());
    dialog.setMinimumWidth(480); // shows the whole title
    dialog.setMinimumDuration(0);
    dialog.setWindowTitle(
        QString("TALVO V2 - %1Synchronization (%2)")
            .arg(order.selection ? "Partial " : "", order.toConsole ? "pc->console" : "console->pc"));
    shown = &dialog;
    status = S_OK;
    const bool wasLinked = isLinked(memory);
    const Result ended = extended->MAPI_synchronize(order.selection.get(), order.toConsole, order.options,
                                                    this, &status, &dialog);
    // Two that still differ go on leaving each other alone.
    if (!wasLinked && (ended != S_OK || !owner || status != S_OK)) switchOnline(memory, false);
    return ended;
}

Result Transfer::progress(IUnknown*, int done, int total, const char16_t* text) {
    if (!shown || shown->wasCanceled()) return S_OK;
    shown->setLabelText(text ? QString::fromUtf16(text) : QString());
    shown->setMaximum(total);
    shown->setValue(done);
    return S_OK;
}

// The first failure is the cause; what follows are its consequences.
Result Transfer::setStatus(void*, Result code) {
    if (status == S_OK) status = code;
    return S_OK;
}

bool Transfer::mayTryAgain(Result code, bool ended) {
    QString reason;
    memory.MAPI_translateErrorCode(code, &reason);
    const QString text = QString("Synchronization failed.\n\n%1\n[ %2 ]").arg(adviceFor(code, ended), reason);
    QWidget* const parent = owner->parentWidget();
    const QString title = owner->windowTitle();
    if (code != kPasswordsDiffer) return UserDialogs::current().warn(parent, title, text), false;
    const QString password = UserDialogs::current().password(parent, title, text);
    if (!owner || password.isEmpty()) return false;
    constexpr short administrator = ParameterNamed("kUK_Password_Admin/kPassword1").element;
    return memory.MAPI_xtnd(nullptr)->MAPI_setPassword(administrator, password,
                                                       IMemAPIxtnd::FromPreferences) == S_OK;
}
