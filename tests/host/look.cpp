#include "host/window/look.h"

#include <QApplication>
#include <QComboBox>
#include <QPixmapCache>
#include <QScrollBar>
#include <QWheelEvent>

#include <gtest/gtest.h>

// Every window brings a palette of its own, and each step of a drag another length; their scroll bars must
// not crowd out what others keep.
TEST(Look, ScrollBarsKeepNoPicturesForEachWindowOrLength) {
    applyLook();
    const int limit = QPixmapCache::cacheLimit();
    QPixmapCache::setCacheLimit(256);
    QPixmap kept(8, 8);
    kept.fill(Qt::red);
    ASSERT_TRUE(QPixmapCache::insert("kept", kept));
    for (int window = 0; window < 200; ++window) {
        QScrollBar bar(Qt::Vertical);
        bar.setPalette(QPalette(Qt::gray, Qt::black));
        bar.resize(16, 200 + window);
        bar.grab();
    }
    EXPECT_TRUE(QPixmapCache::find("kept", &kept));
    QPixmapCache::setCacheLimit(limit);
}

// Nobody would see that it has become another choice.
TEST(Look, ClosedListsDontTurnWithTheWheel) {
    applyLook();
    QComboBox list;
    list.addItems({"1", "2", "3"});
    list.setStyleSheet(frameStyle());
    list.show();
    QWheelEvent wheel({5, 5}, {5, 5}, {}, {0, -120}, Qt::NoButton, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&list, &wheel);
    EXPECT_EQ(list.currentIndex(), 0);
}
