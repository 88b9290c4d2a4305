#pragma once

#include <QStatusBar>

class QLabel;

// Tells at a glance whether the console listens, and through which ports.
class StatusLine : public QStatusBar {
    Q_OBJECT
public:
    enum class Link { Offline, Waiting, Online };

    explicit StatusLine(QWidget* parent);

    void showLink(Link link);
    // An empty name: none is chosen. A port that is chosen but not there is shown as missing.
    void showPorts(const QString& input, bool inputThere, const QString& output, bool outputThere);
    void showTrouble(const QString& text);
    void showDropped(quint32 messages);

private:
    QLabel* lamp;
    QLabel* link;
    QLabel* trouble;
    QLabel* ports;
    QLabel* dropped;
};
