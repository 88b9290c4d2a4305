/*
 * Splits port names into group and number and draws them as the heads of a patch grid's columns.
 * captionOf() makes the captions, from which groups() paints the upper boxes and strip() the line
 * of port numbers; both place their columns with left(), so they stay aligned.
 */
#include "addons/common/portcaptions.h"

#include "widgets/artwork/surfaces.h"

#include <QPainter>
#include <QRegularExpression>

namespace portcaptions {

Caption captionOf(const QString& port) {
    // SLOT with its digit is tried before plain letters, or "SLOT2-5" would become SLOT and 2.
    // 2TROUT needs its own form because it begins with a digit. A name that doesn't match gives
    // two empty strings.
    static const QRegularExpression form("^(2TROUT|SLOT\\d|[A-Z]+)[- ]?(\\d*[A-Z]?)");
    const QRegularExpressionMatch match = form.match(port);
    return {match.captured(1), match.captured(2)};
}

art::Recipe groups(const std::vector<Caption>& ports) {
    // The recipe holds its own copy of the captions, so it may outlive the caller's list.
    return [ports](QPainter& painter, const art::Cell& cell) {
        painter.fillRect(cell.box, theme::panel);
        // Long groups are named again and again, so that one always sees where one is.
        constexpr int longest = 16;
        // The first port always matches itself, so each round moves on. A group of 20 becomes two
        // boxes, 1-16 and 17-20.
        for (int first = 0, next = 0; first < int(ports.size()); first = next) {
            const auto isSame = [&](int port) { return ports[port].group == ports[first].group; };
            while (next < int(ports.size()) && next < first + longest && isSame(next)) ++next;
            const QRectF box(left(first), 3, left(next - 1) + portcaptions::cell - left(first), 23);
            painter.fillRect(box, theme::keyFoot);
            painter.fillRect(QRectF(box.left(), box.bottom(), box.width(), 1), theme::scale);
            // Looks both ways, so that the last piece of a divided group shows its range too.
            const bool goesOn =
                (next < int(ports.size()) && isSame(next)) || (first > 0 && isSame(first - 1));
            const QString text =
                goesOn ? QString("%1 %2-%3").arg(ports[first].group, ports[first].port, ports[next - 1].port)
                       : ports[first].group;
            // Four columns from the left edge are 43 + 13 = 56 wide and centred; five are 71 and
            // start at the left.
            theme::drawText(painter, box.adjusted(4, 0, -2, 0), text, theme::legend, 10,
                            box.width() < 60 ? Qt::AlignCenter : Qt::AlignLeft | Qt::AlignVCenter);
        }
    };
}

art::Recipe strip(const std::vector<Caption>& ports, bool lit, const QColor& colour) {
    return [=](QPainter& painter, const art::Cell& cell) {
        painter.fillRect(cell.box, theme::panel);
        for (int column = 0; column < int(ports.size()); ++column) {
            // Cells are 13 wide at steps of 14 and 15, so one or two pixels of panel stay between
            // them, even when lit.
            const QRectF box(left(column), 0, portcaptions::cell, cell.box.height());
            if (lit) painter.fillRect(box, colour);
            theme::drawText(painter, box, ports[column].port, lit ? theme::value : theme::legend);
        }
    };
}

} // namespace portcaptions
