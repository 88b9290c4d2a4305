/*
 * Declares two displays that follow memory parameters and are set up through Qt properties. Each
 * takes new values in showValue() and keeps the last one, from which paintEvent() works out the
 * rows to draw. A PictureStrip holds a picture together with its row count, and the setters
 * replace it as a whole through paintWith().
 */
#pragma once

#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"

#include <QFrame>

// A lamp or icon that shows one row of its picture: the parameter's value, or whether it equals a given one.
class StateDisplayWidget : public QFrame, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(bool booleanLogic READ booleanLogic WRITE setBooleanLogic)
    Q_PROPERTY(int cmpValue READ cmpValue WRITE setCmpValue)
    Q_PROPERTY(QPixmap combinedImage READ combinedImage WRITE setCombinedImage)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)

public:
    explicit StateDisplayWidget(QWidget* parent = nullptr, const char* name = nullptr);

    bool booleanLogic() const { return m_compares; }
    int cmpValue() const { return m_compared; }
    const QPixmap& combinedImage() const { return m_strip.picture(); }
    int nSubImages() const { return m_strip.rows(); }
    int value() const { return m_value; }

public Q_SLOTS:
    // Stored without a repaint: the mode counts from the next paint on. The same holds for the
    // compared value.
    void setBooleanLogic(bool on) { m_compares = on; }
    void setCmpValue(int value) { m_compared = value; }
    void setCombinedImage(const QPixmap& picture) { paintWith(*this, m_strip, m_strip.withPicture(picture)); }
    void setnSubImages(int rows) { paintWith(*this, m_strip, m_strip.withRows(rows)); }
    // Changes what is shown and leaves the parameter alone, unlike setValueFromData().
    void setValue(int value);

    // -- an interface for others: nothing in this program calls these --
    // Writes the parameter; the display follows.
    void setValueFromData(int value) { writeValue(value); }

Q_SIGNALS:
    // Sent when the left button is released after a press here; the number is the channel plus
    // firstChannel.
    void clicked(int channel);

protected:
    void showValue(int value, bool force) override;

    // Fixes the widget to the size of one cell when it is polished, if there is a strip by then.
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    int shownRow() const;

    PictureStrip m_strip;
    // Kept as received, even beyond the last row; shownRow() limits it at each paint, so a row
    // count set later still finds the true value.
    int m_value = 0;
    int m_compared = 0;
    bool m_compares = false;
    bool m_pressed = false;
};

// A picture of which each row is lit by one bit of the parameter, or by one of the parameters from it on.
class StateDisplayBit : public QFrame, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(QPixmap combinedOnImage READ combinedOnImage WRITE setCombinedOnImage)
    Q_PROPERTY(QPixmap combinedOffImage READ combinedOffImage WRITE setCombinedOffImage)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)
    Q_PROPERTY(bool multiMode READ multiMode WRITE setMultiMode)

public:
    explicit StateDisplayBit(QWidget* parent = nullptr, const char* name = nullptr);

    const QPixmap& combinedOnImage() const { return m_on.picture(); }
    const QPixmap& combinedOffImage() const { return m_off.picture(); }
    int nSubImages() const { return m_on.rows(); }
    bool multiMode() const { return m_multi; }

public Q_SLOTS:
    // Either picture also fixes the widget's size to the whole picture, so the one set last
    // decides.
    void setCombinedOnImage(const QPixmap& picture) { setImage(m_on, picture); }
    void setCombinedOffImage(const QPixmap& picture) { setImage(m_off, picture); }
    void setnSubImages(int rows);
    // observed() reads this mode, so it has to be set before the addresses are asked for.
    void setMultiMode(bool on) { m_multi = on; }
    // Bit n lights row n: 5 lights rows 0 and 2.
    void setValue(int bits);

protected:
    // In multi mode one address for each row, from the parameter on: 4 rows give the parameter and
    // the next three. Otherwise a single address.
    std::vector<Address> observed() const override;
    void showValue(int value, bool force) override;
    void paintEvent(QPaintEvent*) override;

private:
    void setImage(PictureStrip& strip, const QPixmap& picture);

    PictureStrip m_on;
    PictureStrip m_off;
    bool m_multi = false;
    // Unsigned, so that bit 31 is a row like the others and a negative value can be passed in as a
    // bit pattern.
    unsigned m_bits = 0;
};
