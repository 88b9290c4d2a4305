#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/graphs/effects/reverbshape.h"

#include <QObject>
#include <QRect>

class CReverbGraph;
class QPainter;

// A handle on the edge of the reverb graph. It belongs to the graph, which paints it and passes the mouse on;
// a drag writes the memory, and the picture follows from there.
class ReverbKnob : public QObject, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL

public:
    enum class Scale { Time, Frequency, Linear };
    struct Description {
        ReverbParameter parameter;
        const char* legend;
        Scale scale;
        QPoint start, end; // the track of its top-left corner
        QSize size;
        int pointer; // from the left, where it touches the graph
    };

    ReverbKnob(const Description& description, CReverbGraph& graph);

    const Description& description() const { return about; }
    QRect geometry() const;
    void draw(QPainter& painter) const;
    // An inactive knob's values all lie outside of the graph.
    bool isActive() const;

    void mousePress(QPoint at);
    void mouseMove(QPoint at);
    void mouseRelease();

protected:
    void showValue(int raw, bool force) override;
    void letGo() override { pressed = false; }
    void grip(QPointF hand) override;
    void pull(QPointF hand) override;

private:
    double span() const;
    int valueAt(QPoint at) const;
    int rawFrom(int value) const;
    int valueFrom(int raw) const;

    const Description& about;
    CReverbGraph& graph;
    bool pressed = false;
    // Where the mouse has taken hold, from the knob's corner too, and of which value.
    QPoint start, fromCorner;
    int before = 0;
};

std::span<const ReverbKnob::Description> reverbKnobs();
