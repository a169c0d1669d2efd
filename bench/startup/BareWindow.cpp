// A Qt window with nothing in it: what no client of this kind can start faster than.
#include <QApplication>
#include <QWidget>

int main(int argc, char** argv) {
    const QApplication application(argc, argv);
    QWidget window;
    window.resize(1020, 670);
    window.show();
    return QApplication::exec();
}
