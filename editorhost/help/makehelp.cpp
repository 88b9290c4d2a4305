// makehelp PAGE.html DOCUMENT.pdf: prints the help page into the document that the Help menu opens.

#include <QFile>
#include <QGuiApplication>
#include <QPdfWriter>
#include <QScreen>
#include <QTextDocument>

int main(int argc, char** argv) {
    QGuiApplication application(argc, argv);
    const QStringList files = application.arguments();
    QFile page(files.value(1));
    if (!page.open(QIODevice::ReadOnly)) return 1;

    QPdfWriter printer(files.value(2));
    printer.setTitle("TALVO V2 Editor");
    printer.setPageSize(QPageSize(QPageSize::A4));
    printer.setPageMargins(QMarginsF(20, 18, 20, 18), QPageLayout::Millimeter);
    QTextDocument document;
    document.setDefaultFont(QFont("DejaVu Sans", 10));
    document.setDefaultStyleSheet("h1 { color: #144070; } h2 { color: #00786e; font-size: 13pt; }");
    document.setHtml(page.readAll());
    // Else the printer adds margins and page numbers of its own.
    document.setPageSize(printer.pageLayout().paintRect(QPageLayout::Inch).size() *
                         application.primaryScreen()->logicalDotsPerInchX());
    document.print(&printer);
    return 0;
}
