/*
 * Checks that a damaged settings file is moved out of the way while a good one stays, and that
 * settings can be stored afterwards in either case.
 */
#include "host/settingscheck.h"

#include "platform/registry.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

TEST(Settings, DamagedOnesAreSetAside) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("registry.ini");
    // Points the registry at a file in the temporary folder, so the user's own settings aren't
    // touched.
    qputenv("TALVO_REGISTRY", path.toLocal8Bit());
    const auto write = [&](const QByteArray& content) {
        QFile file(path);
        // A failure here leaves only the lambda, not the test. The file is closed, and so written
        // out, when the lambda returns.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    };
    const struct {
        const char* what;
        QByteArray content;
        bool damaged;
    } cases[] = {
        {"none", {}, false},
        {"good", "[HKEY_CLASSES_ROOT]\nname=value\n", false},
        {"cut off", "[HKEY_CLASSES_ROOT\nname", true},
        {"other data", QByteArray::fromHex("89504E470D0A1A0A0000000D49484452"), true},
        {"zeros", QByteArray(4096, '\0'), true},
        {"endless", QByteArray(2'000'000, 'a') + "=1\n", true},
    };
    for (const auto& c : cases) {
        write(c.content);
        EXPECT_EQ(setDamagedSettingsAside().size(), c.damaged) << c.what;
        EXPECT_EQ(QFile::exists(path), !c.damaged) << c.what;
        EXPECT_TRUE(registry::setValue("root", "key", "name", 1)) << c.what;
        // Storing a value may have created the file again; each case starts without one.
        QFile::remove(path);
    }
    qunsetenv("TALVO_REGISTRY");
}
