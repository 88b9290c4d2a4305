#pragma once

#include <QStatusBar>

class QLabel;
class QPushButton;

// Tells at a glance whether the console listens, and through which ports.
class StatusLine : public QStatusBar {
    Q_OBJECT
public:
    // Connected: the console answers, but what it holds may differ from what the editor shows.
    enum class Link { Offline, Waiting, Connected, InStep };

    explicit StatusLine(QWidget* parent);

    void showLink(Link link);
    // An empty name: none is chosen. A port that is chosen but not there is shown as missing.
    void showPorts(const QString& input, bool inputThere, const QString& output, bool outputThere);
    void showTrouble(const QString& text);
    void showDropped(quint32 messages);

signals:
    void synchronize();

private:
    QLabel* lamp;
    QLabel* link;
    QPushButton* offer;
    QLabel* trouble;
    QLabel* ports;
    QLabel* dropped;
};
