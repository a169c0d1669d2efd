/*
 * Shows the gallery pages in a window, or writes each as a light and a dark picture when given a
 * folder. For pictures, a page is built after the appearance is set, shown, put into its hover and
 * focus states, left to settle and then grabbed. The window instead builds all pages at once and
 * switches between them.
 */
#include "GalleryPage.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Style/LQStyleAdapter.h"
#include "platform/NotificationCenter.h"
#include "platform/SystemAppearance.h"

#include <QApplication>
#include <QDir>
#include <QEnterEvent>
#include <QHBoxLayout>
#include <QListWidget>
#include <QPushButton>
#include <QStackedWidget>
#include <QTimer>

namespace {

void waitFor(int milliseconds) {
    // A nested event loop keeps timers, painting and animations running, which a plain sleep would
    // hold up.
    QEventLoop loop;
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

void applyStates(QWidget* page) {
    for (QWidget* const widget : page->findChildren<QWidget*>()) {
        // A widget without the property gives an invalid QVariant, which counts as false, so
        // unmarked widgets stay as they are.
        if (widget->property("galleryHover").toBool()) {
            QEnterEvent enter({1, 1}, {1, 1}, {1, 1});
            QApplication::sendEvent(widget, &enter);
        }
        if (widget->property("galleryFocus").toBool())
            widget->setFocus(Qt::TabFocusReason);
    }
}

bool writePages(const QDir& folder) {
    bool written = folder.mkpath(QStringLiteral("."));
    for (const bool dark : {false, true}) {
        platform::SystemAppearance::instance().setOverride(dark);
        for (const GalleryPage& page : GalleryPage::all()) {
            const std::unique_ptr<QWidget> view(page.make());
            view->show();
            view->activateWindow();
            waitFor(50);
            applyStates(view.get());
            waitFor(450); // until everything has faded in
            const QString file = folder.filePath(
                page.name + (dark ? QStringLiteral("-dark.png") : QStringLiteral("-light.png")));
            // `&=` still evaluates its right side after a failure, so the other pages are written
            // and one failure is enough for false.
            written &= view->grab().save(file);
        }
    }
    return written;
}

class Browser : public QWidget {
public:
    Browser() {
        auto* const layout = new QHBoxLayout(this);
        auto* const side = new QVBoxLayout;
        auto* const list = new QListWidget;
        auto* const night = new QPushButton(QStringLiteral("Light / dark"));
        auto* const stack = new QStackedWidget;
        list->setFixedWidth(160);
        side->addWidget(list);
        side->addWidget(night);
        layout->addLayout(side);
        layout->addWidget(stack, 1);
        // List and stack are filled in the same order, so a list row serves directly as a stack
        // index.
        for (const GalleryPage& page : GalleryPage::all()) {
            list->addItem(page.name);
            stack->addWidget(page.make());
        }
        connect(list, &QListWidget::currentRowChanged, stack, &QStackedWidget::setCurrentIndex);
        connect(night, &QPushButton::clicked, this, [] {
            platform::SystemAppearance::instance().setOverride(!LQStyle::currentStyle()->isNight);
        });
    }
};

} // namespace

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    // When writing pictures, one page's window is gone before the next opens, and that must not
    // quit the application.
    QApplication::setQuitOnLastWindowClosed(argc < 2);
    platform::NotificationCenter::defaultCenter().addObserver(
        &application, LQStyleDidChangeNotification, [](const auto&) { LQStyleAdapter::updateStyle(); });
    // Called after the observer is in place, so that a notification posted during it is received.
    LQStyle::currentStyle();
    if (argc > 1)
        return writePages(QDir(QString::fromLocal8Bit(argv[1]))) ? 0 : 1;
    Browser browser;
    browser.resize(1200, 800);
    browser.show();
    return QApplication::exec();
}
