#pragma once

#include <QObject>

class QLineEdit;
class QWidget;

namespace NS_Utilities {

// Lets the user type a number in the place of a control, which is the parent. Return proposes it; leaving the
// field gives it up.
class CNumEdit : public QObject {
    Q_OBJECT

public:
    explicit CNumEdit(QWidget* control, const char* name = nullptr);

    // Begins with the number at the start of the control's text ("-12.5 dB"), written in the given printf
    // form.
    void doEdit(const QString& text, const char* format);
    // Made on first use; null without a control.
    QLineEdit* editBox();

public slots:
    void acceptInput();
    void abortInput();

signals:
    void numberProposed(double number);
};

} // namespace NS_Utilities
