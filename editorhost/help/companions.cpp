// companions PAGE.html FOLDER: makes the files that lie beside the editor's library, which are the document
// behind the Help menu and the two pictures for a host's synchronisation button.

#include "widgets/artwork/theme.h"

#include <QFile>
#include <QGuiApplication>
#include <QPainter>
#include <QPdfWriter>
#include <QScreen>
#include <QTextDocument>

namespace {

void printHelp(const QByteArray& page, const QString& file) {
    QPdfWriter printer(file);
    printer.setTitle("TALVO V2 Editor");
    printer.setPageSize(QPageSize(QPageSize::A4));
    printer.setPageMargins(QMarginsF(20, 18, 20, 18), QPageLayout::Millimeter);
    QTextDocument document;
    document.setDefaultFont(QFont("DejaVu Sans", 10));
    document.setDefaultStyleSheet("h1 { color: #144070; } h2 { color: #00786e; font-size: 13pt; }");
    document.setHtml(page);
    // Else the printer adds margins and page numbers of its own.
    document.setPageSize(printer.pageLayout().paintRect(QPageLayout::Inch).size() *
                         QGuiApplication::primaryScreen()->logicalDotsPerInchX());
    document.print(&printer);
}

// Two arrows around a circle.
bool drawIcon(const QColor& colour, const QString& file) {
    QImage icon(32, 32, QImage::Format_ARGB32_Premultiplied);
    icon.fill(Qt::transparent);
    QPainter painter(&icon);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(16, 16);
    for (int half = 0; half < 2; ++half) {
        painter.rotate(180);
        painter.setPen(QPen(colour, 4));
        painter.setBrush(Qt::NoBrush);
        painter.drawArc(QRect(-10, -10, 20, 20), 25 * 16, 125 * 16);
        painter.setPen(Qt::NoPen);
        painter.setBrush(colour);
        painter.drawPolygon(QPolygon{{4, -5}, {15, -5}, {10, 3}});
    }
    painter.end();
    return icon.save(file);
}

} // namespace

int main(int argc, char** argv) {
    QGuiApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    QFile page(arguments.value(1));
    const QString folder = arguments.value(2) + '/';
    if (!page.open(QIODevice::ReadOnly)) return 1;
    printHelp(page.readAll(), folder + "MW_TALVO_V2.pdf");
    const bool drawn = drawIcon(theme::dim, folder + "icon_host_off.png") &&
                       drawIcon(theme::on, folder + "icon_host_on.png");
    return drawn ? 0 : 1;
}
