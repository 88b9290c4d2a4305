#pragma once

#include <QDialog>

class EditorSession;
class HostObject;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QSettings;

// The ports that lead to the console, and the editor's preferences. Accepting it stores everything in the
// user's settings, if the disk takes them. Who opened it puts what was chosen into force either way, and
// hands the password to the editor.
class SetupDialog : public QDialog {
public:
    SetupDialog(const HostObject& host, const EditorSession& editor, QWidget* parent);

    void accept() override;
    QString chosenPort(bool output) const;
    QList<std::pair<int, int>> chosenPreferences() const; // by number
    // The console's administrator's, when the user has typed one.
    QString password() const;

    // The ports that the user chose last.
    static QString savedPort(const QSettings& settings, bool output);

private:
    QWidget* portsBox();
    QWidget* preferencesBox(const char* title, std::initializer_list<int> ids);
    void refreshPorts();

    const HostObject& host;
    const EditorSession& editor;
    QComboBox* port[2];
    QComboBox* device;
    QComboBox* model;
    QLineEdit* administrator;
    QLabel* trouble;
    QList<std::pair<int, QCheckBox*>> preferences;
};
