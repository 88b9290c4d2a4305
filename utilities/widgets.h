#pragma once

#include <QObject>

class QWidget;

// Ends the dialogs that are open when the editor shuts down, the topmost with each call.
class TModalDialogObserver : public QObject {
    Q_OBJECT

public:
    explicit TModalDialogObserver(QObject* parent = nullptr);
    bool moreProcessingNeeded() const;

public slots:
    void cancelAllDialogs();
};

// -- an interface for others: nothing in this program uses what follows --

namespace NS_Utilities {

// Null, with the widget deleted and the user told, when too many widgets are open for another window; else
// the widget. Off the GUI thread nothing is checked.
QWidget* checkForSystemLimit(QWidget* widget, const char* caption, bool silent);

// The widget with all below it; without one, all of the application.
int numberOfWidgets(const QWidget* widget);

// Covers a widget with a pale picture of itself while its children are hidden, or shows them again. With
// discard the widget itself is deleted, or shown without a cover.
void hideShowWidgets(bool hide, QWidget* widget, bool discard);

} // namespace NS_Utilities
