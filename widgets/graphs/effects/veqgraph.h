#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/graphs/effects/veqmodel.h"

#include <QLabel>

// -- an interface for others: nothing in this program uses what follows --

// The response of the effect equalizer with six bands: a curve for each, one for all, and a marker for each
// that drags its frequency and gain. Its address names an effect; its picture is the ground.
class CVEQGraph : public QLabel, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(QString pointerImgFilename READ pointerImgFilename WRITE setPointerImgFilename)

public:
    explicit CVEQGraph(QWidget* parent = nullptr, const char* name = nullptr);

    const QString& pointerImgFilename() const { return m_markerName; }
    const CVEQModel& model() const { return m_model; }
    // The ends of the level axis, in dB.
    std::pair<double, double> levels() const { return {m_bottom, m_top}; }

    QSize sizeHint() const override;
    void connectMemAPI() override;
    void disconnectMemAPI() override;

public Q_SLOTS:
    // The picture of the markers: twelve cells, the last six of which are for the bands while they are held.
    void setPointerImgFilename(const QString& name);

    void ZoomIn();
    void ZoomOut();
    void ShiftUp();
    void ShiftDown();
    void doFlat();
    void doDefault();
    void doZoomIn();
    void doZoomOut();
    // The types of the outer bands: pass filters have no gain.
    void setG1Status(int type) { setHasGain(1, type); }
    void setG6Status(int type) { setHasGain(6, type); }

protected:
    std::vector<Address> observed() const override;
    void letGo() override { m_held = 0; }
    std::vector<Address> dragged() const override;
    void grip(QPointF hand) override;
    void pull(QPointF hand) override;
    void perform(int operation, const Q_UINT8* data, bool force) override;

    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override;

private:
    void shift(double share); // of the level axis, by a part of its length
    void writeModel(int modelParameter, double value);
    void readAll();
    void samplingRateChanged();

    double highestFrequency() const { return m_model.sampleRate() >= 88200 ? 40000 : 20000; }
    bool hasGain(int band) const { return !(band == 1 && !m_lowHasGain) && !(band == 6 && !m_highHasGain); }
    void setHasGain(int band, int type);
    QPointF at(double frequency, double level) const;
    void drawScales(QPainter& painter) const;
    void drawCurve(QPainter& painter, int band, const QColor& colour) const;
    void drawMarker(QPainter& painter, int band) const;

    CVEQModel m_model;
    std::vector<VEQParam> m_mappings; // of the memory's parameters, while bound
    QMetaObject::Connection m_samplingRate;
    QString m_markerName;
    QPixmap m_markers;
    double m_top = 18, m_bottom = -18;
    bool m_lowHasGain = true, m_highHasGain = true;

    int m_held = 0; // band
    // Where the mouse has taken hold, and of what
    QPointF m_start;
    double m_startFrequency = 0, m_startLevel = 0;
};
