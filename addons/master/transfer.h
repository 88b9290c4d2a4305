#pragma once

#include "memapi/syncselection.h"
#include "platform/host.h"

#include <QObject>
#include <QPointer>

class IMemAPI;
class QProgressDialog;
class QWidget;

// Brings one side's memory to the other while the user sees how far it is. It tells him why it failed, and
// tries again once he has given the password that was missing.
class Transfer : public QObject, public IMPClientProgressHandler {
public:
    struct Order {
        SharedSyncSelection selection; // everything without one
        bool toConsole = false;
        unsigned options = 0; // IMemAPIxtnd::SyncOption
    };
    // All messages bear the owner's title. It may be gone before the end, and then nothing more is asked.
    Transfer(IMemAPI& memory, QWidget& owner, const Order& order);

    Result run();
    bool isUnderWay() const; // and asks nothing

    Result progress(IUnknown* host, int done, int total, const char16_t* text) override;
    Result setStatus(void* context, Result code) override;

private:
    Result synchronize();
    bool mayTryAgain(Result code, bool ended); // the user has been told why it failed

    IMemAPI& memory;
    const QPointer<QWidget> owner;
    const Order order;
    Result status = S_OK; // the first failure that the link has told
    QPointer<QProgressDialog> shown;
};
