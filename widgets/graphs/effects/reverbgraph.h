#pragma once

#include "widgets/graphs/effects/reverbknob.h"

#include <QPolygonF>
#include <QWidget>

// A reverb in perspective: time to the right, frequency into the depth, level upwards. It shows how the sound
// decays at three frequencies, on the floor when it ends at each, and on the wall what the filters leave. Ten
// knobs around it change the parameters of the effect that its address names.
class CReverbGraph : public QWidget, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(revType reverbType READ reverbType WRITE setReverbType)

public:
    enum revType { Large_Hall, Medium_Hall, Warm_Room, Woody_Room, Plate_1, Plate_2 };
    Q_ENUM(revType)
    static constexpr int lastZoom = 8;

    explicit CReverbGraph(QWidget* parent = nullptr, const char* name = nullptr);

    revType reverbType() const { return m_type; }
    const RevShape& getRevShape() const { return m_shape; }
    int getZoom() const { return m_zoom; }
    double span() const; // of the time axis, in ms
    const std::vector<ReverbKnob*>& knobs() const { return m_knobs; }

    // Shows a value; nothing is written to the memory.
    void SetParameter(ReverbParameter parameter, int value);
    int GetParameter(ReverbParameter parameter) const { return m_shape.get(parameter); }
    void setDefaults(revType preset);

    // Auto zoom waits while a knob is held. The knob of the initial delay has the time axis for itself.
    void holdKnob(ReverbKnob* knob);

    QSize sizeHint() const override { return {504, 372}; }
    void connectMemAPI() override;
    void disconnectMemAPI() override;
    TMemProxy* realMemoryProxy(QMouseEvent* event) override;

public Q_SLOTS:
    void setZoom(int zoom);
    void setReverbType(revType type);
    void setAutoZoom(bool on);

Q_SIGNALS:
    void zoomUpdated(int zoom);

protected:
    void letGo() override;
    void perform(int, const Q_UINT8*, bool) override {} // the knobs have the values

    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override;

private:
    void fitZoom();
    ReverbKnob* knobAt(QPoint point) const;
    void updateCurves();
    void drawBox(QPainter& painter) const;
    void drawSlice(QPainter& painter, int band) const;
    void drawMarker(QPainter& painter) const;

    RevShape m_shape;
    revType m_type = Large_Hall;
    int m_zoom = lastZoom;
    bool m_autoZoom = false;
    std::optional<int> m_zoomBefore; // while the initial delay is dragged
    ReverbKnob* m_held = nullptr;
    std::vector<ReverbKnob*> m_knobs;

    bool m_outdated = true;
    std::array<QPolygonF, RevShape::bandCount> m_slices;
    QPolygonF m_timeCurve, m_filterCurve;
};
