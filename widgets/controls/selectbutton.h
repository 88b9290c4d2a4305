#pragma once

#include "widgets/controls/onoffbutton.h"

// The SEL key of a channel strip. It is on while its channel is the console's selected one, and blinks while
// the selected one is its stereo partner or belongs to the same channel group.
class CSelectButton : public COnOffButton {
    Q_OBJECT
    Q_PROPERTY(unsigned selBaseOffset READ selBaseOffset WRITE setselBaseOffset)

public:
    explicit CSelectButton(QWidget* parent = nullptr, const char* name = nullptr);

    unsigned selBaseOffset() const { return m_offset; }
    // Added to the bound channel, for strips that count from another first channel.
    void setselBaseOffset(unsigned offset) { m_offset = offset; }

    void connectMemAPI() override;
    void disconnectMemAPI() override;

protected:
    Address shownAddress() const override { return {element, 0, parameter}; }
    int onValue() const override { return int(m_offset) + channel + firstChannel; }
    bool isSelector() const override { return true; }
    bool blinkingMode() const override { return m_blinks; }
    bool concernsAllChannels() const override { return true; } // what it selects is a number
    void showValue(int selected, bool force) override;

private:
    void checkBlinkState();
    void setBlinking(bool on);

    unsigned m_offset = 0;
    bool m_blinks = false;
    // Without a parent, so that the binding of the window leaves them to this button.
    CSimpleNotifier m_paired;
    CSimpleNotifier m_ownGroup;
    CSimpleNotifier m_selectedGroup;
};
