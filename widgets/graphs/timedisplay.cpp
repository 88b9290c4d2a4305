/*
 * Shows the time code that the memory sends and limits how often it is painted. process() stores a
 * new counter and marks the display outdated; updateIfNeeded() asks for a repaint once enough time
 * has passed since the last. If it is too early, the mark stays and the frequent service event
 * tries again, so the latest value still gets shown. A timer repeats the request that keeps the
 * counter coming.
 */
#include "widgets/graphs/timedisplay.h"

#include "memapi/simplenotifier.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/forms/registry.h"

#include <QPainter>

namespace {
constexpr int requestInterval = 8000; // ms; the console forgets who asked
constexpr int margin = 5;
} // namespace

CTimeDisplay::CTimeDisplay(QWidget* parent, const char* name)
    : QWidget(parent) {
    setObjectName(name);
    setNumDefaultKind(0);
    setUndoEnable(false);
    connect(&m_request, &QTimer::timeout, this, &CTimeDisplay::postTimecodeRequest);
    m_request.start(requestInterval);
    // updateIfNeeded() needs a running clock even before the first paint.
    m_sincePaint.start();
}

QString CTimeDisplay::text() const {
    // Two of the frame rates leave out frames, which the last point tells.
    const bool drops = m_format == 1 || m_format == 3;
    return QString::asprintf("%02d:%02d:%02d.%02d%s", m_counter[0], m_counter[1], m_counter[2], m_counter[3],
                             drops ? "." : "");
}

QSize CTimeDisplay::sizeHint() const {
    const QFontMetrics metrics(font());
    // Measured with the closing point, so the size doesn't depend on the frame rate.
    return {metrics.horizontalAdvance("00:00:00.00.") + 2 * margin, metrics.height() + margin};
}

void CTimeDisplay::connectMemAPI() {
    if (!memAPI) return;
    connected = true;
    // Taken off before it is put on, so that connecting twice doesn't call the slot twice for an
    // event.
    memAPI->MAPI_signalSlot(SIGNAL(frequentServiceEvent()), this, SLOT(updateIfNeeded()), false);
    memAPI->MAPI_signalSlot(SIGNAL(frequentServiceEvent()), this, SLOT(updateIfNeeded()), true);
    if (!m_frameRate)
        m_frameRate = CSimpleNotifier::Create(*memAPI, this, "00kSetupTCEventParams/kTCEventFrameRate", 0,
                                              SLOT(setTimeCodeFormat(int)));
    // Asks at once; the timer's next turn may be up to 8 seconds away.
    postTimecodeRequest();
}

void CTimeDisplay::disconnectMemAPI() {
    // The QPointer turns null by itself, which lets the next connect create a new notifier.
    delete m_frameRate;
    if (memAPI) memAPI->MAPI_reqTimeCodeCounter(false, this);
    TMemProxy::disconnectMemAPI();
}

void CTimeDisplay::postTimecodeRequest() {
    if (memAPI) memAPI->MAPI_reqTimeCodeCounter(true, this);
}

void CTimeDisplay::process(const Q_UINT8* data, int operation, Q_UINT32) {
    if (!data || operation != MemOperation::Refresh) return;
    // The data must hold at least four bytes. An unchanged counter costs no repaint.
    if (std::equal(m_counter.begin(), m_counter.end(), data)) return;
    std::copy_n(data, m_counter.size(), m_counter.begin());
    m_outdated = true;
    updateIfNeeded();
}

void CTimeDisplay::setTimeCodeFormat(int frameRate) {
    // Compares before the new format is stored, and |= keeps a mark that is already set. The
    // repaint waits for the next call of updateIfNeeded().
    m_outdated |= frameRate != m_format;
    m_format = frameRate;
}

void CTimeDisplay::updateIfNeeded() {
    // At 20 repaints a second more than 50 ms must have passed. updateFrequency() is at least 1,
    // so the division holds.
    if (m_outdated && isVisible() && m_sincePaint.elapsed() > 1000 / updateFrequency()) update();
}

void CTimeDisplay::paintEvent(QPaintEvent*) {
    m_outdated = false;
    // Repaints that the window system asks for restart the wait too, as they show the latest
    // counter.
    m_sincePaint.restart();
    QPainter painter(this);
    art::drawWell(painter, rect());
    painter.setPen(palette().color(foregroundRole()));
    painter.setFont(font());
    // Aligned left, so the digits stay in place when the closing point comes or goes.
    painter.drawText(rect().adjusted(margin, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter, text());
}

FORM_CLASS(CTimeDisplay)

#include "moc_timedisplay.cpp"
