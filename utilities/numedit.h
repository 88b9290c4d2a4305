#pragma once

#include <QObject>

#include <functional>
#include <optional>

class QLineEdit;
class QWidget;

namespace NS_Utilities {

// Lets the user type a number in the place of a control, which is the parent. Return proposes it, unless it
// is still what the field began with; leaving the field gives it up. A text that is no number stays in the
// field, and the user is told.
class CNumEdit : public QObject {
    Q_OBJECT

public:
    // What a typed text means to a control that shows the other one.
    using Reader = std::function<std::optional<double>(const QString& typed, const QString& shown)>;

    explicit CNumEdit(QWidget* control, const char* name = nullptr);

    // For controls to which some texts mean something of their own. Is asked first; takes one, or answers
    // false.
    using WordTaker = std::function<bool(const QString& word)>;

    void setReader(Reader reader) { read = std::move(reader); }
    void setWordTaker(WordTaker taker) { takeWord = std::move(taker); }
    // Begins with the number in the control's text ("-12.5 dB"), written in the given printf form.
    void doEdit(const QString& text, const char* format);
    // Made on first use; null without a control.
    QLineEdit* editBox();
    static bool isEditBox(const QLineEdit& field);

public slots:
    void acceptInput();
    void abortInput();

signals:
    void numberProposed(double number);

private:
    QString numberIn(const QString& text, const char* format) const;

    Reader read;
    WordTaker takeWord;
    QString shown;
    QString offered;
};

} // namespace NS_Utilities
