#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/graphs/geqresponse.h"

#include <QWidget>

// The response of one side of a graphic equalizer, filled with the foreground colour over the background
// picture. Its address names the gain of the first band.
class CGEQCurve : public QWidget, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL

public:
    explicit CGEQCurve(QWidget* parent = nullptr, const char* name = nullptr);

    QSize sizeHint() const override;

protected:
    std::vector<Address> observed() const override;
    void perform(int operation, const Q_UINT8* data, bool force) override;
    void paintEvent(QPaintEvent*) override;

private:
    std::array<int, geqresponse::bandCount> m_gains{};
    bool m_on = true;
    bool m_cutsOnly = false; // the scale goes from 0 dB at the top down to -40
};
