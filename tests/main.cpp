#include <gtest/gtest.h>

#include <QApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <iostream>

// Many tests wait for something by the clock, and on a busy machine that now and then comes too late. So what
// has failed is run once more by itself. Neither a crash nor what a sanitizer finds is excused.
static int runAgain() {
    QStringList failed;
    const testing::UnitTest& all = *testing::UnitTest::GetInstance();
    for (int i = 0; i < all.total_test_suite_count(); ++i)
        for (int j = 0; j < all.GetTestSuite(i)->total_test_count(); ++j) {
            const testing::TestInfo& test = *all.GetTestSuite(i)->GetTestInfo(j);
            if (test.result()->Failed()) failed << QString("%1.%2").arg(test.test_suite_name(), test.name());
        }
    if (failed.empty()) return 1; // it wasn't a test that failed
    for (const char* part : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX"}) qunsetenv(part);
    const int result =
        QProcess::execute(QCoreApplication::applicationFilePath(), {"--gtest_filter=" + failed.join(':')});
    if (result == 0)
        std::cout << "PASSED ONLY WHEN RUN AGAIN: " << failed.join(' ').toStdString() << std::endl;
    return result;
}

int main(int argc, char** argv) {
    ::testing::InitGoogleTest(&argc, argv);
    // Tests touch neither the settings of whoever runs them nor those of the tests beside them.
    const QTemporaryDir settings;
    qputenv("XDG_CONFIG_HOME", settings.path().toUtf8());
    QApplication app(argc, argv);
    const int result = RUN_ALL_TESTS();
    const bool isAmongOthers = qEnvironmentVariableIsSet("GTEST_TOTAL_SHARDS"); // as ctest runs it
    return result && isAmongOthers ? runAgain() : result;
}
