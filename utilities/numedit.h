#pragma once

#include "utilities/numberformat.h"

#include <QObject>
#include <QTimer>

#include <functional>

class QLineEdit;
class QWidget;

namespace NS_Utilities {

// Lets the user type a number in the place of a control, which is the parent. Return proposes it, unless it
// is still what the field began with; leaving the field or a click elsewhere gives it up. A text that is no
// number, or lies beyond the range, stays in the field, and the user is told.
class CNumEdit : public QObject {
    Q_OBJECT

public:
    explicit CNumEdit(QWidget* control, const char* name = nullptr);

    // For controls that show words as well as numbers. Takes one, or returns false.
    using WordTaker = std::function<bool(const QString& word)>;

    void setWordTaker(WordTaker taker) { takeWord = std::move(taker); }
    // Begins with the number in the control's text ("-12.5 dB"), written in the given printf form.
    void doEdit(const QString& text, const char* format) { doEdit(NumberField{text}, format); }
    void doEdit(const NumberField& about, const char* format);
    // Made on first use; null without a control.
    QLineEdit* editBox();
    static bool isEditBox(const QLineEdit& field);

    // The control shows another value by now. A field at which nobody is typing makes room for it.
    void giveWay();

public slots:
    void acceptInput();
    void abortInput();

signals:
    void numberProposed(double number);

private:
    WordTaker takeWord;
    NumberField field;
    QString offered;
    QTimer typing{this}; // runs while somebody may be about to go on
    bool outdated = false;
};

} // namespace NS_Utilities
