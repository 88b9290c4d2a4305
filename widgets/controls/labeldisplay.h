#pragma once

#include "widgets/controls/numberentry.h"
#include "widgets/controls/paintwith.h"

#include <QLabel>
#include <QTimer>

#include <memory>

// The text beside a control: a level, a frequency, a name. Whoever owns it sets the text. An editable one
// opens a field on a double click and reports the number; the new text then comes back from the parameter.
class CLabelDisplay : public QLabel {
    Q_OBJECT
    Q_PROPERTY(QColor focusColor READ focusColor WRITE setFocusColor)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)
    Q_PROPERTY(QPixmap combinedImage READ combinedImage WRITE setcombinedImage)
    Q_PROPERTY(bool inverseColorOnFocus READ inverseColorOnFocus WRITE setInverseColorOnFocus)
    Q_PROPERTY(bool editable READ editable WRITE setEditable)
    Q_PROPERTY(QString editFormat READ editFormat WRITE setEditFormat)
    Q_PROPERTY(bool greyOnDisable READ isGreyOnDisable WRITE setGreyOnDisable)

public:
    // May rewrite the text and the number format that the field opens with.
    class CEditTextPreprocessor {
    public:
        virtual ~CEditTextPreprocessor() = default;
        virtual void preprocess(QString& text, QString& format) = 0;
    };

    explicit CLabelDisplay(QWidget* parent = nullptr, const char* name = nullptr);

    QColor focusColor() const { return m_focusColour; }
    int nSubImages() const { return m_box.rows(); }
    const QPixmap& combinedImage() const { return m_box.picture(); }
    bool inverseColorOnFocus() const { return m_inverseOnFocus; }
    bool editable() const { return m_editable; }
    QString editFormat() const { return m_editFormat; }
    bool isGreyOnDisable() const { return m_greyOnDisable; }
    bool isBlinking() const { return m_blink.isActive(); }

    void setUpdateInterval(int ms) { m_blink.setInterval(ms); }
    void setEditTextPreprocessor(std::unique_ptr<CEditTextPreprocessor> use) {
        m_preprocessor = std::move(use);
    }
    // The control whose text this is.
    void setValues(RangeControl* values) { m_entry.setValues(values); }

public Q_SLOTS:
    virtual void setText(const QString& text);
    void setEditable(bool on) { m_editable = on; }
    void setEditFormat(const QString& format) { m_editFormat = format; }
    void setGreyOnDisable(bool on) { paintWith(*this, m_greyOnDisable, on); }
    void setcombinedImage(const QPixmap& picture) { paintWith(*this, m_box, m_box.withPicture(picture)); }
    void setnSubImages(int rows) { paintWith(*this, m_box, m_box.withRows(rows)); }
    // Lets the keyboard reach the label.
    void setFocusColor(const QColor& colour);
    void setInverseColorOnFocus(bool on) { m_inverseOnFocus = on; } // only kept: a frame marks the focus

    // Between begin and end, texts are passing ones; the normal text returns a moment after the last end.
    void altDisplayBegin();
    void altDisplayEnd();

    void timerStart();
    void timerStop();

    void acceptNum(double number);
    void endEntry() { m_entry.close(); }

    // -- an interface for others: nothing in this program calls these --
    // Without its last two characters, the unit.
    virtual void setTextNoUnit(const QString& text) { setText(text.size() < 2 ? text : text.chopped(2)); }

Q_SIGNALS:
    void valueChanged(double number);

protected:
    void paintEvent(QPaintEvent*) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    void endAltDisplay();
    QString& currentText() { return m_altDepth ? m_altText : m_normalText; }

    PictureStrip m_box;
    QString m_normalText;
    QString m_altText;
    int m_altDepth = 0;
    int m_altEnding = 0; // ends on their way
    QColor m_focusColour;
    bool m_inverseOnFocus = false;
    bool m_editable = false;
    bool m_greyOnDisable = false;
    QString m_editFormat;
    QTimer m_blink;
    NumberEntry m_entry{*this, [this](double number) { acceptNum(number); }};
    std::unique_ptr<CEditTextPreprocessor> m_preprocessor;
};

// A label with a spot that reacts to clicks, such as the handle that opens a channel's editor.
class CHotspotLabel : public CLabelDisplay {
    Q_OBJECT
    Q_PROPERTY(QRect hotSpot READ hotSpot WRITE setHotSpot)
    Q_PROPERTY(Qt::MouseButtons hotButtons READ hotButtons WRITE setHotButtons)

public:
    using CLabelDisplay::CLabelDisplay;

    QRect hotSpot() const { return m_hotSpot; }
    Qt::MouseButtons hotButtons() const { return m_hotButtons; }

public Q_SLOTS:
    void setHotSpot(const QRect& spot) { m_hotSpot = spot; }
    void setHotButtons(Qt::MouseButtons buttons) { m_hotButtons = buttons; }

Q_SIGNALS:
    void hotspotClicked();
    void hotspotDoubleClicked();
    // With the modifier keys as NS_Utilities::modifierState() gives them.
    void hotspotDoubleClicked_iMod(int modifiers);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QRect m_hotSpot;
    Qt::MouseButtons m_hotButtons = Qt::LeftButton;
};
