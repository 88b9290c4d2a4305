#include "tests/gallery/pages.h"
#include "tests/gallery/samples.h"
#include "tests/gallery/sheets.h"

#include "addons/selectedChannel/form.h"
#include "host/window/look.h"

#include <memory>
#include <QApplication>
#include <QCommandLineParser>
#include <QDir>
#include <QLabel>
#include <QScrollArea>
#include <QTabWidget>

// Shows every control and picture. With --save, writes them to files instead: pictures for plain and for fine
// screens, pages as the running screen paints them (QT_SCALE_FACTOR=2 for fine ones).

namespace {

QWidget* pictures() {
    auto* area = new QScrollArea;
    auto* sheet = new QLabel;
    sheet->setPixmap(QPixmap::fromImage(gallery::sheet(art::names(), qApp->devicePixelRatio())));
    area->setWidget(sheet);
    return area;
}

int save(const QDir& folder) {
    bool saved = folder.mkpath(".");
    for (const int ratio : {1, 2})
        saved &=
            gallery::sheet(art::names(), ratio).save(folder.filePath(QString("pictures@%1x.png").arg(ratio)));
    for (const gallery::Page& page : gallery::pages()) {
        const std::unique_ptr<QWidget> widget(page.make());
        QCoreApplication::processEvents();
        saved &= widget->grab().save(folder.filePath(page.name.toLower().replace(' ', '-') + ".png"));
    }
    return saved ? 0 : 1;
}

} // namespace

int main(int argc, char** argv) {
    QApplication app(argc, argv);
    QCommandLineParser options;
    options.addHelpOption();
    options.addOption({"save", "Write all sheets and pages as pictures.", "folder"});
    options.process(app);

    applyLook();
    selected::addPictures();
    gallery::addSamples();
    if (options.isSet("save")) return save(QDir(options.value("save")));

    QTabWidget tabs;
    for (const gallery::Page& page : gallery::pages()) {
        auto* area = new QScrollArea;
        area->setWidget(page.make());
        tabs.addTab(area, page.name);
    }
    tabs.addTab(pictures(), "Pictures");
    tabs.resize(860, 1100);
    tabs.show();
    return app.exec();
}
