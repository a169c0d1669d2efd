#include <QApplication>
#include <gtest/gtest.h>

// A test program may define this, for what has to happen before the application exists.
[[gnu::weak]] void beforeApplication();

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    if (&beforeApplication)
        beforeApplication();
    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    return RUN_ALL_TESTS();
}
