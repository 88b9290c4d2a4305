/*
 * A progress dialog that the user can leave only through its stop button. Return, Space and Escape
 * do not trigger that button, and closing the window from outside the program is ignored.
 */
#include "utilities/transferprogress.h"

#include <QCloseEvent>
#include <QPushButton>
#include <QShortcut>

TransferProgress::TransferProgress(const QString& text, const QString& stop, int steps, QWidget* parent)
    : QProgressDialog(text, {}, 0, steps, parent,
                      Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint) {
    auto* const button = new QPushButton(stop);
    button->setAutoDefault(false);
    button->setFocusPolicy(Qt::NoFocus);
    setCancelButton(button);
    // setCancelButton() creates the Escape shortcut, so this has to come after it.
    for (QShortcut* const escape : findChildren<QShortcut*>()) escape->setEnabled(false);
    setWindowModality(Qt::ApplicationModal);
    // The dialog is closed by its owner. Closed before the end, it stops the work.
    setAutoClose(false);
    setAutoReset(false);
}

void TransferProgress::closeEvent(QCloseEvent* event) {
    // Spontaneous events come from the window system; a close() by the program goes through.
    event->spontaneous() ? event->ignore() : QProgressDialog::closeEvent(event);
}
