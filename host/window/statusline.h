#pragma once

#include <QStatusBar>

#include <optional>

class QLabel;
class QPushButton;

// Tells at a glance whether the console listens, and through which ports.
class StatusLine : public QStatusBar {
    Q_OBJECT
public:
    explicit StatusLine(QWidget* parent);

    // The bits of Online, but nothing while a port is missing; and in what editor and console differ, if that
    // is known.
    void showLink(std::optional<unsigned> bits, const QString& difference = {});
    // An empty name: none is chosen. A port that is chosen but not there is shown as missing.
    void showPorts(const QString& in, bool inThere, const QString& out, bool outThere);
    void showTrouble(const QString& text);
    void showNews(const QString& text); // in its place, but of no trouble
    // How many there were so far. Once both are in step, what was lost has been made good.
    void showDropped(quint32 messages);

signals:
    void synchronize();

private:
    class Elided;
    Elided* addPort(const char* label);
    void tell(const QString& text, const QColor& colour);

    QLabel* lamp;
    QLabel* link;
    QPushButton* offer;
    Elided* trouble;
    QLabel* dropped;
    quint32 lost = 0, madeGood = 0;
    Elided* input;
    Elided* output;
};
