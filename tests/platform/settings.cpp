#include "platform/settings.h"
#include "tests/baddisk.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

TEST(Settings, SurviveABadDisk) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("settings.ini");
    const auto open = [&] { return QSettings(path, QSettings::IniFormat); };
    const auto set = [&](const QString& value) {
        return changeSettings(open(), [&](QSettings& settings) { settings.setValue("ports/input", value); });
    };
    EXPECT_TRUE(set("Desk"));
    for (const auto fault : {BadDisk::Full, BadDisk::PulledOut, BadDisk::WornOut}) {
        const BadDisk disk(fault);
        EXPECT_FALSE(set(QString(2000, 'x')));
    }
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(file.readAll(), "[ports]\ninput=Desk\n");
    EXPECT_TRUE(set("Other desk"));
}
