#pragma once

#include "memapi/simplenotifier.h"
#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/paintwith.h"

#include <QPointer>
#include <QPushButton>

// The switch of the editor windows. It writes 1 and 0, or, as a selector key, the one value it stands for.
//
// The rows of its picture are on, off, pressed and disabled; the last two may be missing.
class COnOffButton : public QPushButton, public MemoryControl {
    Q_OBJECT
    MEMORY_CONTROL
    Q_PROPERTY(bool invertedLogic READ invertedLogic WRITE setInvertedLogic)
    Q_PROPERTY(int boolClipValue READ boolClipValue WRITE setBoolClipValue)
    Q_PROPERTY(bool hasOffState READ hasOffState WRITE setHasOffState)
    Q_PROPERTY(bool disabledUI READ disabledUI WRITE setDisabledUI)
    Q_PROPERTY(bool disableAutoHide READ disableAutoHide WRITE setDisableAutoHide)
    Q_PROPERTY(bool hasDisableImage READ hasDisableImage WRITE setHasDisableImage)
    Q_PROPERTY(bool useTrackingImage READ useTrackingImage WRITE setUseTrackingImage)
    Q_PROPERTY(TOnOffStateTrigger onStateTrigger READ onStateTrigger WRITE setOnStateTrigger)
    Q_PROPERTY(TOnOffStateTrigger offStateTrigger READ offStateTrigger WRITE setOffStateTrigger)
    Q_PROPERTY(QPixmap combinedImage READ combinedImage WRITE setCombinedImage)
    Q_PROPERTY(int nSubImages READ nSubImages WRITE setnSubImages)
    Q_PROPERTY(int nImageCategories READ nImageCategories WRITE setnImageCategories)
    Q_PROPERTY(bool imagesSwapped READ imagesSwapped WRITE setimagesSwapped)
    Q_PROPERTY(QColor focusColor READ focusColor WRITE setFocusColor)

public:
    // When the button switches.
    enum TOnOffStateTrigger { buttonRelease = 0, buttonPush = 1 };
    Q_ENUM(TOnOffStateTrigger)

    explicit COnOffButton(QWidget* parent = nullptr, const char* name = nullptr);

    bool invertedLogic() const { return m_inverted; }
    int boolClipValue() const { return m_clipValue; }
    bool hasOffState() const { return m_hasOffState; }
    bool disableAutoHide() const override { return m_disableAutoHide; }
    bool hasDisableImage() const { return m_hasDisableImage; }
    bool useTrackingImage() const { return m_useTrackingImage; }
    TOnOffStateTrigger onStateTrigger() const { return m_onTrigger; }
    TOnOffStateTrigger offStateTrigger() const { return m_offTrigger; }
    const QPixmap& combinedImage() const { return m_strip.picture(); }
    int nSubImages() const { return m_strip.rows(); }
    int nImageCategories() const { return m_strip.columns(); }
    bool imagesSwapped() const { return m_swapped; }
    virtual QColor focusColor() const { return {}; } // all controls mark the focus alike

    // Off makes a plain push button.
    void setToggleButton(bool on) { setCheckable(on); }

    QSize sizeHint() const override;

public Q_SLOTS:
    void setOn(bool on) { setChecked(on); }
    void setInvertedLogic(bool on) { m_inverted = on; }
    // 0: a switch. n: a selector key that stands for the value n - 1 and can't be switched off by a click...
    void setBoolClipValue(int n) { m_clipValue = n; }
    // ... unless it has an off state, which writes 0.
    void setHasOffState(bool on) { m_hasOffState = on; }
    void setDisabledUI(bool disabled) override;
    void setDisableAutoHide(bool on) { m_disableAutoHide = on; }
    void setHasDisableImage(bool on) { paintWith(*this, m_hasDisableImage, on); }
    void setUseTrackingImage(bool on) { paintWith(*this, m_useTrackingImage, on); }
    void setOnStateTrigger(TOnOffStateTrigger trigger) { m_onTrigger = trigger; }
    void setOffStateTrigger(TOnOffStateTrigger trigger) { m_offTrigger = trigger; }
    void setCombinedImage(const QPixmap& picture) { paintWith(*this, m_strip, m_strip.withPicture(picture)); }
    void setnSubImages(int rows) { paintWith(*this, m_strip, m_strip.withRows(rows)); }
    void setnImageCategories(int columns) { paintWith(*this, m_strip, m_strip.withColumns(columns)); }
    void setCurrentImage(int category);
    void setimagesSwapped(bool on) { paintWith(*this, m_swapped, on); }
    virtual void setFocusColor(const QColor&) {}

    // -- an interface for others: nothing in this program calls these --
    // As if the parameter had taken the value; the button's new state is written.
    void setNonBoolValue(int value) { setChecked(isOnFor(value)); }
    // What a button without a parameter of its own shows and sets.
    void setSelectionObject(CSimpleNotifier* selection);

Q_SIGNALS:
    void stateChanged(int state); // 0 off, 2 on
    void valueChanged(int value);

protected:
    // The value that the button writes when it is on.
    virtual int onValue() const { return m_clipValue ? m_clipValue - 1 : 1; }
    // One of several keys for the same parameter: only another key takes the selection away.
    virtual bool isSelector() const { return m_clipValue != 0 && !m_hasOffState; }
    // The button was switched, by whomever.
    virtual void handleStateChanged(int state);
    void nextCheckState() override;
    // While true the button blinks with the memory's timer.
    virtual bool blinkingMode() const { return false; }

    void showValue(int value, bool force) override;
    void letGo() override;
    bool isOnFor(int value) const { return (value == onValue()) != m_inverted; }
    bool looksPressed() const { return isDown() || m_afterglow; }

    bool hitButton(const QPoint& point) const override;
    bool event(QEvent* event) override;
    void changeEvent(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    bool holdsSelection() const;
    int shownRow() const;
    bool actsOnPress() const;

    PictureStrip m_strip{{}, 0};
    int m_category = 0;
    int m_clipValue = 0;
    TOnOffStateTrigger m_onTrigger = buttonRelease;
    TOnOffStateTrigger m_offTrigger = buttonRelease;
    bool m_inverted = false;
    bool m_hasOffState = false;
    bool m_disableAutoHide = false;
    bool m_hasDisableImage = false;
    bool m_useTrackingImage = true;
    bool m_swapped = false;
    bool m_letGo = false;     // since the last press
    bool m_afterglow = false; // still looks pressed for a moment
    QPointer<CSimpleNotifier> m_selection;
};
