#pragma once

#include <QString>

class QWidget;

// What the editor asks and tells its user in the ordinary dialogs. Never under the API lock. The parent may
// be closed meanwhile; the answer is then the one that changes nothing. So it is when the parent doesn't show
// any more what the question was about, and emits closePatchConfirmDialog(), if it has such a signal.
class UserDialogs {
public:
    enum Answer { Yes, No, Cancel };

    virtual ~UserDialogs() = default;

    // Yes is the default: never for what would lose something.
    virtual Answer ask(QWidget* parent, const QString& caption, const QString& text);
    // For what is lost with a slip of the finger: No is the default.
    virtual bool confirm(QWidget* parent, const QString& caption, const QString& text);
    virtual void warn(QWidget* parent, const QString& caption, const QString& text);
    virtual void fail(QWidget* parent, const QString& caption, const QString& text);
    // A few words beside the pointer, in passing: for what a control can't show by itself.
    virtual void hint(const QString& text);
    // Typed unseen. Empty when the user gave up.
    virtual QString password(QWidget* parent, const QString& caption, const QString& text);
    // An empty answer when the user gave up. The filter that was chosen is stored through the last argument.
    // The dialogs begin in the folder of the last file.
    virtual QString fileToSave(QWidget* parent, const QString& caption, const QString& name,
                               const QString& filter, QString* chosenFilter);
    virtual QString fileToOpen(QWidget* parent, const QString& caption, const QString& filter,
                               QString* chosenFilter);
    // Hands a file to the program that shows such files. False when there is none.
    virtual bool show(const QString& file);

    static UserDialogs& current();
};

// Has a test answer in the user's place for a scope.
class DialogsReplaced {
public:
    explicit DialogsReplaced(UserDialogs& dialogs);
    ~DialogsReplaced();
    DialogsReplaced(const DialogsReplaced&) = delete;
    DialogsReplaced& operator=(const DialogsReplaced&) = delete;

private:
    UserDialogs* const previous;
};
