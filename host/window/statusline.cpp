/*
 * Shows the state of the connection as lamp, words and sometimes a button, beside a passing
 * message, the count of lost messages and the two port names. Callers push each state in;
 * showLink() turns the bits of Online into one row of a table, and the other methods set the
 * remaining parts. The parts depend on each other: being in step clears the lost count, and a
 * message narrows the port names.
 */
#include "host/window/statusline.h"

#include "host/window/look.h"
#include "platform/online.h"
#include "widgets/artwork/theme.h"

#include <QLabel>
#include <QPainter>
#include <QPushButton>

#include <algorithm>

namespace {

constexpr int kLeastOfAName = 60, kMostOfAName = 240;

} // namespace

// Gives way where the line is narrow: dots stand for the middle, and the tip tells all of it.
class StatusLine::Elided : public QLabel {
public:
    using QLabel::QLabel;

    void tell(const QString& text, const QColor& inColour) {
        if (text == this->text()) return;
        colour = inColour;
        setText(text);
        // Tool tips take text that looks like markup as such; converted, a name with angle
        // brackets is shown as it is.
        setToolTip(Qt::convertFromPlainText(text)); // it may name a file
    }
    void tellPort(const QString& name, bool there) {
        if (name.isEmpty()) return tell("none", theme::dim);
        there ? tell(name, theme::value) : tell(name + " (missing)", theme::cue);
    }

protected:
    // Shortened at each painting to the present width; text() keeps the whole, which tell()
    // compares.
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setPen(colour);
        painter.drawText(rect(), Qt::AlignVCenter,
                         fontMetrics().elidedText(text(), Qt::ElideMiddle, width()));
    }

private:
    QColor colour = theme::cue;
};

StatusLine::StatusLine(QWidget* parent)
    : QStatusBar(parent)
    , lamp(new QLabel(this))
    , link(new QLabel(this))
    , offer(new QPushButton("Re-Synchronize...", this))
    , trouble(new Elided(this))
    , dropped(new QLabel(this)) {
    setStyleSheet(frameStyle());
    setSizeGripEnabled(false);
    setContentsMargins(8, 0, 8, 0);
    lamp->setFixedSize(10, 10);
    // A long message must not widen the window, so its wish is ignored and it takes what the
    // others leave.
    trouble->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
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
    input = addPort("MIDI IN");
    output = addPort("OUT");
    // Sets the offline look and hides the button, once the labels that it writes to exist.
    showLink({});
    showDropped(0);
}

StatusLine::Elided* StatusLine::addPort(const char* label) {
    auto* const caption = new QLabel(label, this);
    caption->setStyleSheet(QString("color: %1; margin-left: 8px").arg(theme::caption.name()));
    auto* const name = new Elided(this);
    name->setMinimumWidth(kLeastOfAName);
    name->setMaximumWidth(kMostOfAName);
    addPermanentWidget(caption);
    addPermanentWidget(name);
    return name;
}

void StatusLine::showLink(std::optional<unsigned> bits, const QString& difference) {
    const unsigned online = bits.value_or(0);
    const struct {
        unsigned bits; // all of them; the first row that fits counts
        const char* text;
        QColor colour;
        bool offersToSynchronize = false;
    } looks[] = {
        {Online::Connected | Online::InStep, "In step with the console", theme::on},
        {Online::Connected | Online::Comparing, "Comparing with the console", theme::select},
        {Online::Connected | Online::MixAgrees,
         difference.isEmpty() ? "The mix agrees; comparing the libraries"
                              : "The mix agrees; the libraries differ",
         theme::select, !difference.isEmpty()},
        {Online::Connected, "Connected, but not in step", theme::cue, true},
        {Online::Answers, "Offline Edit: nothing done here is heard", theme::cue, true},
        {Online::OtherDevice, "The console has another device number", theme::cue},
        {0,
         !bits ? "Offline"
         : trouble->text().isEmpty()
             ? "No answer from the console: nothing done here is heard. Go on there, and check the cables"
             : "No answer from the console: nothing done here is heard",
         bits ? theme::cue : theme::dim},
    };
    // A row fits when no bit of it is missing from online. Connected alone passes over the rows
    // that also want InStep, Comparing or MixAgrees and stops at its own. The last row wants
    // nothing, so one is found whatever the bits; rows that want more must stay above those that
    // want less.
    const auto& look = *std::ranges::find_if(looks, [&](const auto& row) { return !(row.bits & ~online); });
    const bool isMet = online & Online::Answers && online & (Online::Wanted | Online::Apart);
    const bool known = (isMet || online & Online::OtherDevice) && !difference.isEmpty();
    const QString text = !known ? look.text : QString("%1 (%2)").arg(look.text, difference);
    if (online & Online::InStep) {
        // With 12 lost so far, 12 are made good and the count vanishes; at 15 it says 3.
        madeGood = lost;
        showDropped(lost);
    }
    // No two looks share their words, so equal text means that button and lamp are right already.
    if (link->text() == text) return;
    link->setText(text);
    offer->setVisible(look.offersToSynchronize);
    lamp->setStyleSheet(QString("background: %1; border-radius: 5px").arg(look.colour.name()));
}

void StatusLine::showPorts(const QString& in, bool inThere, const QString& out, bool outThere) {
    input->tellPort(in, inThere);
    output->tellPort(out, outThere);
}

// All else gives way to it, but for what the lamp means.
void StatusLine::showTrouble(const QString& text) { tell(text, theme::cue); }
void StatusLine::showNews(const QString& text) { tell(text, theme::value); }

void StatusLine::tell(const QString& text, const QColor& colour) {
    trouble->tell(text, colour);
    // The names shrink to 60 pixels while a message stands, and may grow to 240 again when it is
    // cleared.
    for (Elided* const port : {input, output})
        port->setMaximumWidth(text.isEmpty() ? kMostOfAName : kLeastOfAName);
}

void StatusLine::showDropped(quint32 messages) {
    // With 12 made good, a new total of 2 would otherwise stay hidden until it passed 12.
    if (messages < lost) madeGood = 0; // another editor counts anew
    lost = messages;
    const QString text = lost > madeGood ? QString("%1 messages lost").arg(lost - madeGood) : QString();
    if (dropped->text() == text) return;
    dropped->setText(text);
    dropped->setStyleSheet(QString("color: %1; margin-right: 16px").arg(theme::cue.name()));
}

#include "moc_statusline.cpp"
