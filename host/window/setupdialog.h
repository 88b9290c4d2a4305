#pragma once

#include <QDialog>

class HostObject;
class QCheckBox;
class QComboBox;
class QLabel;
class QSettings;

// The ports that lead to the console, and the editor's preferences. Accepting it stores everything in the
// user's settings; who opened it puts them into force.
class SetupDialog : public QDialog {
    Q_OBJECT
public:
    SetupDialog(const HostObject& host, QWidget* parent);

    void accept() override;

    // The ports that the user chose last.
    static QString savedPort(const QSettings& settings, bool output);

private:
    QWidget* portsBox();
    QWidget* preferencesBox(const char* title, std::initializer_list<int> ids);
    void refreshPorts();

    const HostObject& host;
    QComboBox* port[2];
    QComboBox* device;
    QLabel* trouble;
    QList<std::pair<int, QCheckBox*>> preferences;
};
