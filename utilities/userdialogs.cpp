#include "utilities/userdialogs.h"

#include "platform/apilock.h"

#include <QDesktopServices>
#include <QFileDialog>
#include <QFileInfo>
#include <QMessageBox>
#include <QUrl>

#include <utility>

namespace {
UserDialogs theUser;
UserDialogs* inUse = &theUser;

void assertMayWait() { ApiLock::assertNoneHeld("Showing a dialog"); }
} // namespace

UserDialogs& UserDialogs::current() { return *inUse; }

DialogsReplaced::DialogsReplaced(UserDialogs& dialogs)
    : previous(std::exchange(inUse, &dialogs)) {}

DialogsReplaced::~DialogsReplaced() { inUse = previous; }

UserDialogs::Answer UserDialogs::ask(QWidget* parent, const QString& caption, const QString& text,
                                     bool mayCancel) {
    assertMayWait();
    QMessageBox::StandardButtons buttons = QMessageBox::Yes | QMessageBox::No;
    if (mayCancel) buttons |= QMessageBox::Cancel;
    QMessageBox box(QMessageBox::Question, caption, text, buttons, parent);
    box.setDefaultButton(QMessageBox::Yes);
    box.setEscapeButton(mayCancel ? QMessageBox::Cancel : QMessageBox::No);
    const int answer = box.exec();
    return answer == QMessageBox::Yes ? Yes : answer == QMessageBox::No ? No : Cancel;
}

void UserDialogs::warn(QWidget* parent, const QString& caption, const QString& text) {
    assertMayWait();
    QMessageBox::warning(parent, caption, text);
}

void UserDialogs::fail(QWidget* parent, const QString& caption, const QString& text) {
    assertMayWait();
    QMessageBox::critical(parent, caption, text);
}

QString UserDialogs::fileToSave(QWidget* parent, const QString& caption, const QString& name,
                                const QString& filter, QString* chosenFilter) {
    assertMayWait();
    // The name still gets its extension, so whoever calls asks before it overwrites.
    return QFileDialog::getSaveFileName(parent, caption, name, filter, chosenFilter,
                                        QFileDialog::DontConfirmOverwrite);
}

QString UserDialogs::fileToOpen(QWidget* parent, const QString& caption, const QString& filter,
                                QString* chosenFilter) {
    assertMayWait();
    return QFileDialog::getOpenFileName(parent, caption, {}, filter, chosenFilter);
}

bool UserDialogs::show(const QString& file) {
    return QFileInfo::exists(file) && QDesktopServices::openUrl(QUrl::fromLocalFile(file));
}
