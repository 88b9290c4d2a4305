#pragma once

#include "addons/common/editorface.h"
#include "addons/master/transferloss.h"
#include "memapi/imemapixtnd.h"
#include "memapi/syncselection.h"
#include "platform/host.h"

#include <QDialog>
#include <QPointer>

#include <memory>
#include <optional>

class QCheckBox;
class QDialogButtonBox;
class QLabel;
class QProgressDialog;
class QRadioButton;

// Asks which way the memories shall be made equal and says what that replaces, does it, and tells how far it
// is and why it failed. The console link runs it without the question, for a selection of its own.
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

    // The least that gives both one mix. This proposal isn't kept as the user's choice.
    Q_INVOKABLE void proposeMix();

protected:
    void memoryAttached(IMemAPI& api) override;

private slots:
    void handle_onlineChanged(bool);
    void handle_libAttrChanged(int, int, int) {
        areEntriesOld = true;
        if (isVisible()) lookAtConsole(); // before that is compared, which may take long
    }

private:
    // The question
    bool mayStart(); // what was chosen is kept
    void lookAtConsole();
    void learn(const ConsoleContents& seen);
    void accept() override;
    void letOkRest();
    bool thereIsAMix() const; // at the console, as far as is known
    void showConsequence();
    bool comesAnyway() const; // what the user is about to fetch
    QString consequence() const;
    std::optional<TransferLoss> loss() const;
    LibraryEntries allNamed() const;
    QString nameHere() const;

    // The transfer that it leads to
    Result fetch(); // in the place of the session
    Result transfer(bool toConsole);
    Result synchronize(bool toConsole);
    bool maySendAgain(Result code, bool ended); // the user has been told why it failed

    bool isProposed = false;
    QCheckBox* const libraries;
    QCheckBox* const house; // what belongs to it, which a guest's session would change
    QCheckBox* const fast;
    QRadioButton* const toPc;
    QRadioButton* const toConsole;
    QLabel* const replaced;
    QDialogButtonBox* const buttons;
    ConsoleContents there;                      // as far as it has told since it was there
    std::optional<LibraryEntries> firstEntries; // of these
    LibraryEntries named;                       // that go or may go, as the question says
    bool areEntriesOld = false;                 // by what has been heard since
    QString news;                               // since OK was pressed
    // Who waits for a look at the console. Without them its answers are of no interest any more.
    std::unique_ptr<QObject> look, okRests; // for the question, and while OK isn't taken

    SharedSyncSelection selection; // everything without one
    bool upload = false;
    Result status = S_OK; // the first failure that the link has told
    QPointer<QProgressDialog> shown;
};

void openSyncDialog(AddOn& addOn, bool onlyMix = false);
void tellThatNoneAnswers(const IMemAPI& memory);
// ONLINE and Offline Edit. Online there is one mix, so two that are apart have to be brought together.
void switchOnlineByHand(AddOn& addOn, bool on);
