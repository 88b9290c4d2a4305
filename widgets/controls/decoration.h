#pragma once

#include "widgets/controls/paintwith.h"

#include <QFrame>
#include <QLabel>

// A label without a ground of its own.
class CTransLabel : public QLabel {
    Q_OBJECT

public:
    explicit CTransLabel(QWidget* parent = nullptr, const char* name = nullptr);

public Q_SLOTS:
    void hideLabel() { hide(); }
    void showLabel() { show(); }

protected:
    void paintEvent(QPaintEvent* event) override;
};

// A frame with rounded corners; the roundness is given in percent of half a side.
class CFrame : public QFrame {
    Q_OBJECT
    Q_PROPERTY(unsigned xRnd READ xRnd WRITE setxRnd)
    Q_PROPERTY(unsigned yRnd READ yRnd WRITE setyRnd)
    Q_PROPERTY(QColor insideColor READ insideColor WRITE setinsideColor)

public:
    explicit CFrame(QWidget* parent = nullptr, const char* name = nullptr);

    unsigned xRnd() const { return m_xRoundness; }
    unsigned yRnd() const { return m_yRoundness; }
    QColor insideColor() const { return m_inside; }

public Q_SLOTS:
    // Up to 99; more is ignored.
    void setxRnd(unsigned roundness) { setRoundness(m_xRoundness, roundness); }
    void setyRnd(unsigned roundness) { setRoundness(m_yRoundness, roundness); }
    void setinsideColor(const QColor& colour) { paintWith(*this, m_inside, colour); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void setRoundness(unsigned& side, unsigned roundness);

    unsigned m_xRoundness = 25;
    unsigned m_yRoundness = 25;
    QColor m_inside;
};
