#pragma once

#include "widgets/controls/paintwith.h"
#include "widgets/graphs/metercontrol.h"
#include "widgets/graphs/meterlevels.h"

#include <QWidget>

#include <span>

// A bar meter: the part of its lit picture that the level reaches, over the unlit one. Gain reduction grows
// from the other end. A held peak lights the segment it lies in.
class CMeter : public QWidget, public MeterControl {
    Q_OBJECT
    METER_CONTROL
    Q_PROPERTY(QPixmap meterImage READ meterImage WRITE setMeterImage)
    Q_PROPERTY(QPixmap meterBgndImage READ meterBgndImage WRITE setMeterBgndImage)
    Q_PROPERTY(EMeterSelector meterSelector READ meterSelector WRITE setMeterSelector)
    Q_PROPERTY(bool peakHoldEnabled READ peakHoldEnabled WRITE setPeakHoldEnabled)

public:
    // How levels become lengths. From 100 on the meter shows gain reduction.
    enum EMeterSelector {
        eMtr_Normal_Offset = 0,
        eMtr_Normal,
        eMtr_Sigma, // all or nothing
        eMtr_Layer,
        eMtr_SelCh,
        eMtr_CompOut,
        eMtr_Normal_Eff,
        eMtr_GR_Offset = 100,
        eMtr_GR,
        eMtr_CompGR,
        eMtr_GR_SelCh,
        eMtr_GR_Eff
    };
    Q_ENUM(EMeterSelector)

    explicit CMeter(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& meterImage() const { return m_lit.picture(); }
    const QPixmap& meterBgndImage() const { return m_unlit.picture(); }
    EMeterSelector meterSelector() const { return m_selector; }
    bool peakHoldEnabled() const { return m_holdsPeak; }
    bool reductionMode() const { return m_selector > eMtr_GR_Offset; }

public Q_SLOTS:
    // Also gives the meter its size and direction.
    void setMeterImage(const QPixmap& lit);
    // Takes another picture of the same size.
    void setChangeMeterImage(const QPixmap& lit) { paintWith(*this, m_lit, PictureStrip(lit)); }
    void setMeterBgndImage(const QPixmap& unlit) { paintWith(*this, m_unlit, PictureStrip(unlit)); }
    // Selectors without a table leave the meter as it is.
    void setMeterSelector(EMeterSelector selector);
    void setPeakHoldEnabled(bool on);

protected:
    void showLevels(const Levels& levels) override;
    void paintEvent(QPaintEvent*) override;

private:
    void setupMeterTable();
    void light(int steps, int peakSteps);
    int available() const { return m_vertical ? height() : width(); }
    int scaled(int length) const { return length * m_length / meterlevels::total(m_table); }
    int lengthOf(int steps) const { return scaled(meterlevels::lengthOf(m_table, steps)); }
    QRectF band(int from, int to) const;
    void drawPeak(QPainter& painter) const;

    PictureStrip m_lit;
    PictureStrip m_unlit;
    EMeterSelector m_selector = eMtr_Normal;
    std::span<const meterlevels::Step> m_table = meterlevels::normal;
    int m_length = meterlevels::total(meterlevels::normal); // what the whole table fills
    int m_steps = 0;                                        // entries of the table that are lit
    int m_peakSteps = 0;
    bool m_vertical = true;
    bool m_holdsPeak = true;
};
