#include <gtest/gtest.h>

#include <QApplication>
#include <QStandardPaths>

int main(int argc, char** argv) {
    ::testing::InitGoogleTest(&argc, argv);
    // Tests never touch the settings of whoever runs them.
    QStandardPaths::setTestModeEnabled(true);
    QApplication app(argc, argv);
    return RUN_ALL_TESTS();
}

#ifdef __SANITIZE_THREAD__
// Qt isn't built for the sanitizer, which therefore doesn't see the locks around Qt's own lists.
extern "C" const char* __tsan_default_suppressions() { return "called_from_lib:libQt6Core.so\n"; }
#endif
