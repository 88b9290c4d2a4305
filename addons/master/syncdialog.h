#pragma once

#include "addons/common/editorface.h"
#include "addons/master/online.h"
#include "addons/master/seenconsole.h"
#include "addons/master/transfer.h"
#include "addons/master/transferloss.h"
#include "memapi/syncselection.h"

#include <QDialog>
#include <QPointer>

#include <memory>
#include <optional>

class QCheckBox;
class QDialogButtonBox;
class QLabel;
class QRadioButton;

// Asks which way the memories shall be made equal, says what that replaces, and has it done. The console link
// has it done without the question, for a selection of its own.
class AskUser2Sync : public QDialog, public EditorFace {
    Q_OBJECT
    Q_PROPERTY(SharedSyncSelection recall_selective MEMBER selection)
    Q_PROPERTY(bool recall_upload MEMBER upload)

public:
    AskUser2Sync(AddOn& addOn, QWidget* parent);

    Result getPrivateData(QVariant*) override { return E_FAIL; }
    Result setPrivateData(const QVariant&) override { return E_FAIL; }
    Result runModal() override;

    // The least that gives both one mix. This proposal isn't kept as the user's choice.
    Q_INVOKABLE void proposeMix();

protected:
    void memoryAttached(IMemAPI& api) override;

private slots:
    void handle_onlineChanged(bool);
    void handle_libAttrChanged(int, int, int) {
        seen.entriesHaveChanged();
        if (isVisible()) lookAtConsole(); // before that is compared, which may take long
    }

private:
    // The question
    bool mayStart(); // what was chosen is kept
    void lookAtConsole();
    void accept() override;
    void letOkRest();
    // At the console: as far as is known, or as it has told.
    bool thereIsAMix() const { return seen.hasMix(isLinked(*memory())); }
    bool hasSeenMix() const { return seen.hasMix(false); }
    void showConsequence();
    bool comesAnyway() const; // what the user is about to fetch
    QString consequence() const;
    std::optional<TransferLoss> loss() const;
    LibraryEntries allNamed() const;
    QString nameHere() const;

    // The transfer that it leads to
    Result fetch(); // in the place of the session
    Result transfer(bool toConsole);
    bool isTransferring() const { return running && running->isUnderWay(); }

    bool isProposed = false;
    QCheckBox* const libraries;
    QCheckBox* const house; // what belongs to it, which a guest's session would change
    QCheckBox* const fast;
    QRadioButton* const toPc;
    QRadioButton* const toConsole;
    QLabel* const replaced;
    QDialogButtonBox* const buttons;
    SeenConsole seen{[this] { showConsequence(); }};
    LibraryEntries named;             // that go or may go, as the question says
    QString news;                     // since OK was pressed
    std::unique_ptr<QObject> okRests; // while OK isn't taken: it waits for a look, or for the user's eyes

    SharedSyncSelection selection; // everything without one
    bool upload = false;
    QPointer<Transfer> running;
};

void openSyncDialog(AddOn& addOn, bool onlyMix = false);
void tellThatNoneAnswers(const IMemAPI& memory);
// ONLINE and Offline Edit. Online there is one mix, so two that are apart have to be brought together.
void switchOnlineByHand(AddOn& addOn, bool on);
