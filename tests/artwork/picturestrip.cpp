/*
 * Checks how PictureStrip cuts a picture into cells, at device pixel ratios 1, 2 and 3, and how it
 * greys them. Each cell has its own red value, so a wrong row or column or a shifted edge shows in
 * the points drawn.
 */
#include "widgets/artwork/picturestrip.h"

#include <gtest/gtest.h>
#include <QImage>
#include <QPainter>

namespace {

// Three rows and two columns of 4 by 2 points, each cell in a grey of its own.
QPixmap numberedCells(int ratio) {
    // Painted in device pixels, 16 by 12 at ratio 2; setting the ratio on the pixmap makes it 8 by
    // 6 points again.
    QImage image(QSize(8, 6) * ratio, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&image);
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 2; ++column)
            painter.fillRect(QRect(column * 4 * ratio, row * 2 * ratio, 4 * ratio, 2 * ratio),
                             QColor(100 + 10 * row + column, 0, 0));
    painter.end();
    QPixmap pixmap = QPixmap::fromImage(image);
    pixmap.setDevicePixelRatio(ratio);
    return pixmap;
}

class PictureStripAt : public testing::TestWithParam<int> {};

// The canvas leaves a black border of one point around the cell. Cell (2, 1) must give red 121 for
// x from 1 to 4 and y from 1 to 2, and 0 elsewhere.
TEST_P(PictureStripAt, drawsEachCellWholeAndNothingElse) {
    const PictureStrip strip(numberedCells(GetParam()), 3, 2);
    EXPECT_EQ(strip.cellSize(), QSize(4, 2));
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 2; ++column) {
            QImage canvas(6, 4, QImage::Format_RGB32);
            canvas.fill(Qt::black);
            QPainter painter(&canvas);
            strip.draw(painter, {1, 1}, row, column);
            painter.end();
            for (int y = 0; y < 4; ++y)
                for (int x = 0; x < 6; ++x)
                    EXPECT_EQ(qRed(canvas.pixel(x, y)),
                              QRect(1, 1, 4, 2).contains(x, y) ? 100 + 10 * row + column : 0);
            EXPECT_EQ(strip.frame(row, column).deviceIndependentSize(), QSizeF(4, 2));
        }
    }
}

INSTANTIATE_TEST_SUITE_P(ratios, PictureStripAt, testing::Values(1, 2, 3));

TEST(PictureStrip, hasNothingOutsideItsCells) {
    const PictureStrip strip(numberedCells(1), 3, 2);
    // One step beyond each end; (0, 2) must not run on into the next row.
    for (const auto& [row, column] : {std::pair(-1, 0), {3, 0}, {0, -1}, {0, 2}})
        EXPECT_TRUE(strip.frame(row, column).isNull());
    EXPECT_TRUE(PictureStrip().frame(0).isNull());
}

TEST(PictureStrip, greysWithoutFillingWhatIsTransparent) {
    QPixmap half(2, 1);
    half.fill(Qt::transparent);
    QPainter painter(&half);
    painter.fillRect(0, 0, 1, 1, QColor(255, 0, 0));
    painter.end();
    // The second point has to keep alpha 0, which greying by painting over the whole cell would
    // break.
    const QImage greyed = PictureStrip(half).frame(0, 0, true).toImage();
    EXPECT_EQ(greyed.pixel(0, 0), qRgb(142, 142, 142));
    EXPECT_EQ(qAlpha(greyed.pixel(1, 0)), 0);
}

} // namespace
