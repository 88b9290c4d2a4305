#include "host/window/statusline.h"

#include "host/window/look.h"
#include "platform/online.h"
#include "widgets/artwork/theme.h"

#include <QLabel>
#include <QPainter>
#include <QPushButton>

#include <algorithm>

namespace {

QString portText(const char* label, const QString& name, bool there) {
    const QString shown = name.isEmpty() ? "none" : name.toHtmlEscaped() + (there ? "" : " (missing)");
    return QString("<span style='color:%1'>%2</span>&nbsp; <span style='color:%3'>%4</span>")
        .arg(theme::caption.name(), label,
             (name.isEmpty() ? theme::dim
              : there        ? theme::value
                             : theme::cue)
                 .name(),
             shown);
}

// What doesn't fit ends in dots.
class Notice : public QLabel {
public:
    using QLabel::QLabel;

protected:
    void paintEvent(QPaintEvent*) override {
        const QRect place = rect().adjusted(12, 0, -12, 0);
        QPainter painter(this);
        painter.setPen(theme::cue);
        painter.drawText(place, Qt::AlignVCenter,
                         fontMetrics().elidedText(text(), Qt::ElideRight, place.width()));
    }
};

} // namespace

StatusLine::StatusLine(QWidget* parent)
    : QStatusBar(parent)
    , lamp(new QLabel(this))
    , link(new QLabel(this))
    , offer(new QPushButton("Re-Synchronize...", this))
    , trouble(new Notice(this))
    , ports(new QLabel(this))
    , dropped(new QLabel(this)) {
    setStyleSheet(frameStyle());
    setSizeGripEnabled(false);
    setContentsMargins(8, 0, 8, 0);
    lamp->setFixedSize(10, 10);
    trouble->setMinimumWidth(1);
    dropped->setToolTip("Messages from the console that came too fast and were lost");
    addWidget(lamp);
    addWidget(link);
    addWidget(offer);
    offer->setToolTip(
        "The console and the editor may hold different values. Choose which of them is to count.");
    offer->setFocusPolicy(Qt::NoFocus);
    connect(offer, &QPushButton::clicked, this, &StatusLine::synchronize);
    addWidget(trouble, 1);
    addPermanentWidget(dropped);
    addPermanentWidget(ports);
    showLink(0);
    showDropped(0);
}

void StatusLine::showLink(unsigned online, const QString& difference) {
    const struct {
        unsigned bits; // all of them; the first row that fits counts
        const char* text;
        QColor colour;
        bool offersToSynchronize = false;
    } looks[] = {
        {Online::Connected | Online::InStep, "In step with the console", theme::on},
        {Online::Connected | Online::Comparing, "Comparing with the console", theme::select},
        {Online::Connected | Online::MixAgrees, "The mix agrees; the libraries weren't compared", theme::select,
         true},
        {Online::Connected, "Connected, but not in step", theme::cue, true},
        {Online::Wanted, "No answer from the console", theme::cue},
        {0, "Offline", theme::dim},
    };
    const auto& look = *std::ranges::find_if(looks, [&](const auto& row) { return !(row.bits & ~online); });
    const QString text = difference.isEmpty() ? look.text : QString("%1 (%2)").arg(look.text, difference);
    if (link->text() == text) return;
    link->setText(text);
    offer->setVisible(look.offersToSynchronize);
    lamp->setStyleSheet(QString("background: %1; border-radius: 5px").arg(look.colour.name()));
}

void StatusLine::showPorts(const QString& input, bool inputThere, const QString& output, bool outputThere) {
    const QString text = portText("MIDI IN", input, inputThere) + "&nbsp;&nbsp;&nbsp;&nbsp;" +
                         portText("OUT", output, outputThere);
    if (ports->text() != text) ports->setText(text);
}

void StatusLine::showTrouble(const QString& text) {
    if (trouble->text() == text) return;
    trouble->setText(text);
    trouble->setToolTip(text);
}

void StatusLine::showDropped(quint32 messages) {
    const QString text = messages ? QString("%1 messages lost").arg(messages) : QString();
    if (dropped->text() == text) return;
    dropped->setText(text);
    dropped->setStyleSheet(QString("color: %1; margin-right: 16px").arg(theme::cue.name()));
}

#include "moc_statusline.cpp"
