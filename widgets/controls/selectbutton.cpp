/*
 * Decides from three notifiers whether the button blinks. The pair and group of its own channel
 * are bound on connecting, the group of the selected channel anew with each value shown. A change
 * in any of them leads to checkBlinkState, and setBlinking then ties the repainting to the
 * blinking timer or releases it.
 */
#include "widgets/controls/selectbutton.h"

#include "widgets/forms/registry.h"

#include <QTimer>

namespace {

const QString kPair =
    QStringLiteral("FEkInputPair/kPair;10FEkMixPair/kPair;08FEkMatrixPair/kPair;03FEkStereoPair/kPair");
const QString kGroup = QStringLiteral("FEkGroupID_Input/kGroupID;10FEkGroupID_Mix/kGroupID;"
                                      "08FEkGroupID_Matrix/kGroupID;03FEkGroupID_Stereo/kGroupID");

} // namespace

CSelectButton::CSelectButton(QWidget* parent, const char* name)
    : COnOffButton(parent, name) {
    m_paired.setNamedAddress(kPair);
    m_ownGroup.setNamedAddress(kGroup);
    m_selectedGroup.setNamedAddress(kGroup);
    for (CSimpleNotifier* notifier : {&m_paired, &m_ownGroup, &m_selectedGroup})
        connect(notifier, &CSimpleNotifier::valueChanged, this, &CSelectButton::checkBlinkState);
}

void CSelectButton::connectMemAPI() {
    if (isBound()) {
        memAPI->MAPI_bindProxy(&m_paired, onValue());
        memAPI->MAPI_bindProxy(&m_ownGroup, onValue());
    }
    COnOffButton::connectMemAPI();
}

void CSelectButton::disconnectMemAPI() {
    for (CSimpleNotifier* notifier : {&m_paired, &m_ownGroup, &m_selectedGroup}) notifier->disconnectMemAPI();
    // Comes before the base class disconnects, because setBlinking needs memAPI to reach the
    // timer.
    setBlinking(false);
    COnOffButton::disconnectMemAPI();
}

void CSelectButton::showValue(int selected, bool force) {
    // Bound first, so that checkBlinkState compares the group of the newly selected channel and
    // not of the one before.
    memAPI->MAPI_bindProxy(&m_selectedGroup, selected);
    COnOffButton::showValue(selected, force);
    checkBlinkState();
}

void CSelectButton::checkBlinkState() {
    if (!isBound()) return;
    const int selected = memoryValue(), own = onValue();
    const int group = m_selectedGroup.getValue();
    // Group 0 counts as none: two channels that both have 0 don't belong together.
    const bool sameGroup = group != 0 && group == m_ownGroup.getValue();
    // Partners differ in the lowest bit alone: 4 and 5 both give 5, but 5 and 6 give 5 and 7.
    const bool samePair = m_paired.getValue() != 0 && (selected | 1) == (own | 1);
    setBlinking(selected != own && (sameGroup || samePair));
}

void CSelectButton::setBlinking(bool on) {
    // Also keeps the timer from being connected twice, which would repaint twice for each tick.
    if (on == m_blinks) return;
    m_blinks = on;
    update();
    QTimer* timer = memAPI ? memAPI->MAPI_blinkingTimer(nullptr, nullptr) : nullptr;
    if (!timer) return;
    if (on) {
        connect(timer, &QTimer::timeout, this, qOverload<>(&QWidget::update));
    } else {
        disconnect(timer, nullptr, this, nullptr);
    }
}

FORM_CLASS(CSelectButton)

#include "moc_selectbutton.cpp"
