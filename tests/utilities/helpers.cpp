#include "platform/persistentstream.h"
#include "tests/utilities/scripteddialogs.h"
#include "utilities/circularbuffer.h"
#include "utilities/classes.h"
#include "utilities/files.h"
#include "utilities/images.h"
#include "utilities/input.h"
#include "utilities/widgets.h"

#include <gmock/gmock.h>

#include <QCoreApplication>
#include <QDialog>
#include <QDir>
#include <QFile>
#include <QMap>
#include <QRect>
#include <QTemporaryDir>
#include <QVariant>

#include <numeric>
#include <thread>

using namespace NS_Utilities;

TEST(PersistentStream, KeepsItsFormByteForByte) {
    QByteArray bytes;
    PersistentStream stream(&bytes, QIODevice::WriteOnly);
    stream << QString("ab") << QVariant(QRect(1, 2, 3, 4)) << QMap<int, QVariant>{{514, 1}} << 1.5
           << QVariant(QByteArray("x")) << QVariant(true);
    EXPECT_EQ(bytes.toHex(), "0000000400610062"
                             "0000000800000001000000020000000300000005"
                             "00000001000002020000001000000001"
                             "3ff8000000000000"
                             "0000001d0000000178"
                             "0000001201");
}

TEST(CircularBuffer, WrapsAndRefusesWhatDoesNotFit) {
    unsigned char in[10];
    std::iota(in, in + 10, 1);
    unsigned char out[10] = {};
    CircularBuffer full(8);
    EXPECT_EQ(full.write(in, 10), 8);
    EXPECT_EQ(full.write(in, 1), 0);
    EXPECT_EQ(full.write(in, -1), 0);

    CircularBuffer buffer(8);
    buffer.write(in, 6);
    EXPECT_EQ(buffer.read(nullptr, 3), 3);
    EXPECT_EQ(buffer.read(out, 6), 3);
    EXPECT_EQ(out[0], 4);
    buffer.write(in, 5);
    EXPECT_EQ(buffer.contiguous(5), nullptr);
    EXPECT_EQ(buffer.contiguous(0), nullptr);
    ASSERT_NE(buffer.contiguous(2), nullptr);
    EXPECT_EQ(buffer.contiguous(2)[1], 2);
    EXPECT_EQ(buffer.read(out, 10), 5);
    EXPECT_TRUE(std::equal(in, in + 5, out));
    EXPECT_EQ(buffer.tail(), 3);
}

TEST(CircularBuffer, CarriesBytesBetweenThreadsUnchanged) {
    constexpr int Total = 10'000'000;
    CircularBuffer buffer(4093);
    std::thread writer([&] {
        unsigned char chunk[1000];
        for (int sent = 0; sent < Total;) {
            const int length = std::min(1 + sent % 1000, Total - sent);
            for (int i = 0; i < length; ++i) chunk[i] = (sent + i) * 7 >> 3;
            const int taken = buffer.write(chunk, length);
            if (taken == 0) std::this_thread::yield();
            sent += taken;
        }
    });
    int wrong = 0;
    unsigned char chunk[777];
    for (int received = 0; received < Total;) {
        const int length = buffer.read(chunk, sizeof chunk);
        if (length == 0) std::this_thread::yield();
        for (int i = 0; i < length; ++i)
            wrong += chunk[i] != static_cast<unsigned char>((received + i) * 7 >> 3);
        received += length;
    }
    writer.join();
    EXPECT_EQ(wrong, 0);
}

TEST(Images, GreyAndPaleAsMeasured) {
    const auto filled = [](QColor color) {
        QPixmap pixmap(4, 3);
        pixmap.fill(color);
        return pixmap;
    };
    EXPECT_EQ(applyGreyTransformation(filled(Qt::red)).pixel(3, 2), qRgb(142, 142, 142));
    EXPECT_EQ(applyGreyTransformation(filled(Qt::black)).pixel(0, 0), qRgb(50, 50, 50));

    for (const auto& [color, expected] :
         {std::pair(Qt::black, qRgb(165, 165, 165)), {Qt::white, qRgb(255, 255, 255)}}) {
        QWidget widget;
        widget.resize(8, 8);
        QPalette palette;
        palette.setColor(QPalette::Window, color);
        widget.setPalette(palette);
        QPixmap pale;
        createDisabledImage(&widget, &pale);
        EXPECT_EQ(pale.toImage().pixel(4, 4), expected);
    }
}

TEST(Images, OneCellOfAGridIsDrawn) {
    // Each cell of 25 x 20 has the red value 10 * column + row.
    QImage source(100, 40, QImage::Format_RGB32);
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 100; ++x) source.setPixel(x, y, qRgb(10 * (x / 25) + y / 20, 0, 0));
    const auto draw = [&](QPoint cell) {
        QImage canvas(40, 40, QImage::Format_RGB32);
        canvas.fill(Qt::white);
        QPainter painter(&canvas);
        const QPoint at(5, 5);
        drawPartialPixmap(painter, cell, QPixmap::fromImage(source), QSize(4, 2), &at);
        painter.end();
        return canvas;
    };
    const QImage drawn = draw({2, 1});
    EXPECT_EQ(drawn.pixel(5, 5), qRgb(21, 0, 0));
    EXPECT_EQ(drawn.pixel(29, 24), qRgb(21, 0, 0));
    EXPECT_EQ(drawn.pixel(30, 24), qRgb(255, 255, 255));
    for (const QPoint outside : {QPoint(0, 2), QPoint(4, 0), QPoint(0, -1)})
        EXPECT_EQ(draw(outside).pixel(6, 6), qRgb(255, 255, 255));
}

TEST(Files, AreListedDepthFirstWithoutLinks) {
    QTemporaryDir folder;
    QDir dir(folder.path());
    for (const char* name : {"a", "m/B", "m/c", "m/n/d", "z"}) {
        dir.mkpath(QFileInfo(dir.filePath(name)).path());
        QFile(dir.filePath(name)).open(QIODevice::WriteOnly);
    }
    QFile::link(dir.filePath("m"), dir.filePath("link"));
    dir.setSorting(QDir::Name);
    QStringList files;
    enumDirectory(dir, files, true);
    for (QString& file : files) file = dir.relativeFilePath(file);
    EXPECT_THAT(files, testing::ElementsAre("a", "m/B", "m/c", "m/n/d", "z"));
    files.clear();
    enumDirectory(dir, files, false);
    EXPECT_EQ(files.size(), 2);
}

TEST(Files, AMissingHelpDocumentIsReportedWithItsPath) {
    ScriptedDialogs user;
    ShowHelpDocumentation("Help", nullptr, "manual.pdf", reinterpret_cast<const void*>(&enumDirectory));
    const QString path =
        QFileInfo(moduleLocation(reinterpret_cast<const void*>(&enumDirectory))).path() + "/manual.pdf";
    EXPECT_THAT(user.shown, testing::ElementsAre(path));
    EXPECT_THAT(user.said,
                testing::ElementsAre("Help|Failed to load \"" + path +
                                     "\" help document.\n\nPlease try re-installing the package.\n"));
}

TEST(Widgets, ACoverHidesTheChildrenUntilItIsTakenAway) {
    QWidget window;
    auto* child = new QWidget(&window);
    window.show();
    hideShowWidgets(true, &window, false);
    hideShowWidgets(true, &window, false);
    EXPECT_TRUE(child->isHidden());
    EXPECT_EQ(numberOfWidgets(&window), 3);
    hideShowWidgets(false, &window, false);
    EXPECT_FALSE(child->isHidden());
    hideShowWidgets(false, &window, true);
    EXPECT_EQ(numberOfWidgets(&window), 2);
}

TEST(Widgets, OpenDialogsAreEndedOneByOne) {
    TModalDialogObserver observer;
    QDialog first;
    QDialog second;
    first.setModal(true);
    second.setModal(true);
    first.show();
    second.show();
    observer.cancelAllDialogs();
    QCoreApplication::processEvents();
    EXPECT_TRUE(first.isVisible());
    EXPECT_FALSE(second.isVisible());
    observer.cancelAllDialogs();
    QCoreApplication::processEvents();
    EXPECT_FALSE(observer.moreProcessingNeeded());
}

TEST(Classes, AnUnknownClassGivesNoObject) {
    EXPECT_EQ(CreateIUnknown(IID_IUnknown, K_GUID(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11)), nullptr);
}
