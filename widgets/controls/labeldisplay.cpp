#include "widgets/controls/labeldisplay.h"

#include "platform/appserver.h"
#include "utilities/input.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"
#include "widgets/controls/plain.h"
#include "widgets/forms/registry.h"

#include <QMouseEvent>
#include <QPainter>
#include <QStyle>

#include <chrono>

namespace {

constexpr std::chrono::milliseconds kAltDisplayStays{700};

} // namespace

CLabelDisplay::CLabelDisplay(QWidget* parent, const char* name)
    : QLabel(parent) {
    setObjectName(name);
    setAlignment(Qt::AlignCenter);
    setFocusPolicy(Qt::ClickFocus);
    setTextFormat(Qt::PlainText);
    QPalette colours = palette();
    colours.setColor(QPalette::Window, theme::well);
    colours.setColor(QPalette::WindowText, theme::value);
    setPalette(colours);
    connect(&m_blink, &QTimer::timeout, this, [this] { setVisible(isHidden()); });
}

// Text

void CLabelDisplay::setText(const QString& text) {
    currentText() = text;
    if (text == QLabel::text()) return;
    QLabel::setText(text);
    m_entry.giveWay();
}

void CLabelDisplay::altDisplayBegin() {
    if (!onGuiThread()) return;
    if (m_altDepth == 0) m_altText = text();
    ++m_altDepth;
}

void CLabelDisplay::altDisplayEnd() {
    if (!onGuiThread() || m_altDepth <= m_altEnding) return;
    ++m_altEnding;
    QTimer::singleShot(kAltDisplayStays, this, &CLabelDisplay::endAltDisplay);
}

void CLabelDisplay::endAltDisplay() {
    --m_altEnding;
    --m_altDepth;
    setText(QString(currentText()));
}

void CLabelDisplay::timerStart() {
    if (!isBlinking()) m_blink.start();
}

void CLabelDisplay::timerStop() {
    if (!isBlinking()) return;
    m_blink.stop();
    show();
}

// Typed numbers

void CLabelDisplay::mouseDoubleClickEvent(QMouseEvent*) {
    if (!m_editable) return;
    QString shown = text();
    QString format = m_editFormat;
    if (m_preprocessor) m_preprocessor->preprocess(shown, format);
    m_entry.open(shown, format);
}

void CLabelDisplay::acceptNum(double number) {
    setFocus();
    Q_EMIT valueChanged(number);
}

// Look

void CLabelDisplay::setFocusColor(const QColor& colour) {
    m_focusColour = colour;
    setFocusPolicy(Qt::StrongFocus);
}

void CLabelDisplay::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (!m_box.isNull() && (m_box.rows() > 1 || isEnabled())) {
        m_box.draw(painter, {}, isEnabled() ? 0 : m_box.rows() - 1);
    } else {
        art::drawWell(painter, rect(), isEnabled() ? palette().color(QPalette::Window) : theme::disabledWell);
    }
    if (hasFocus() && m_focusColour.isValid()) plain::focusFrame(painter, rect());
    if (!isEnabled() && !m_greyOnDisable) return;
    if (const QPixmap picture = pixmap(); !picture.isNull())
        return style()->drawItemPixmap(&painter, rect(), int(alignment()), picture);
    const QColor colour = isEnabled() ? palette().color(foregroundRole()) : theme::disabledValue;
    // The well's last line is its edge.
    theme::drawText(painter, contentsRect().adjusted(0, 0, 0, -1), text(), colour, plain::textSize(*this),
                    alignment());
}

// Hot spot

void CHotspotLabel::mousePressEvent(QMouseEvent* event) {
    if (m_hotButtons & event->button() && m_hotSpot.contains(event->position().toPoint(), true))
        Q_EMIT hotspotClicked();
}

void CHotspotLabel::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || !m_hotSpot.contains(event->position().toPoint(), true)) return;
    Q_EMIT hotspotDoubleClicked();
    Q_EMIT hotspotDoubleClicked_iMod(NS_Utilities::modifierState(event->modifiers()));
}

void CHotspotLabel::keyPressEvent(QKeyEvent* event) {
    const bool activates = event->key() == Qt::Key_Space || event->key() == Qt::Key_Return;
    if (!activates || !focusColor().isValid()) return event->ignore();
    Q_EMIT hotspotClicked();
}

FORM_CLASS(CLabelDisplay)
FORM_CLASS(CHotspotLabel)

#include "moc_labeldisplay.cpp"
