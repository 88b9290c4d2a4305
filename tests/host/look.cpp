#include "host/window/look.h"

#include <QApplication>
#include <QPixmapCache>
#include <QScrollBar>

#include <gtest/gtest.h>

// Every window brings a palette of its own; their scroll bars must not crowd out what others keep.
TEST(Look, ScrollBarsOfAllWindowsShareTheirPictures) {
    applyLook();
    const int limit = QPixmapCache::cacheLimit();
    QPixmapCache::setCacheLimit(256);
    QPixmap kept(8, 8);
    kept.fill(Qt::red);
    ASSERT_TRUE(QPixmapCache::insert("kept", kept));
    for (int window = 0; window < 200; ++window) {
        QScrollBar bar(Qt::Vertical);
        bar.setPalette(QPalette(Qt::gray, Qt::black));
        bar.resize(16, 200);
        bar.grab();
    }
    EXPECT_TRUE(QPixmapCache::find("kept", &kept));
    QPixmapCache::setCacheLimit(limit);
}
