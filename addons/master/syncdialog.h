#pragma once

#include "addons/common/editorface.h"
#include "memapi/syncselection.h"
#include "platform/host.h"

#include <QDialog>
#include <QPointer>

class QCheckBox;
class QProgressDialog;
class QRadioButton;

// Asks which way the memories shall be made equal, does it, and tells how far it is and why it failed. The
// console link runs it without the question, for a selection of its own.
class AskUser2Sync : public QDialog, public EditorFace, public IMPClientProgressHandler {
    Q_OBJECT
    Q_PROPERTY(SharedSyncSelection recall_selective MEMBER selection)
    Q_PROPERTY(bool recall_upload MEMBER upload)

public:
    AskUser2Sync(AddOn& addOn, QWidget* parent);

    Result getPrivateData(QVariant*) override { return E_FAIL; }
    Result setPrivateData(const QVariant&) override { return E_FAIL; }
    Result runModal() override;

    Result progress(IUnknown* host, int done, int total, const char16_t* text) override;
    Result setStatus(void* context, Result code) override;

protected:
    void memoryAttached(IMemAPI& api) override;

private:
    Result synchronize(bool toConsole);
    void report(Result code, bool ended);

    QCheckBox* const libraries;
    QCheckBox* const fast;
    QRadioButton* const toPc;
    QRadioButton* const toConsole;

    SharedSyncSelection selection; // everything without one
    bool upload = false;
    Result status = S_OK; // the first failure that the link has told
    QPointer<QProgressDialog> shown;
};
