/*
 * Shows the registered pages in tabs of a window, with a switch for the dark style, or writes them
 * to picture files when started with --write and a folder. Pages put themselves into a map before
 * main; their widgets are made later, when the application exists.
 */
#include "Gallery.h"

#include "Style/LQStyle.h"
#include "SystemAppearance.h"
#include "View/Base/LQView.h"

#include <QApplication>
#include <QCheckBox>
#include <QDir>
#include <QTabWidget>
#include <QTest>
#include <QVBoxLayout>
#include <map>

namespace {

// Inside a function, so that the map exists for the first page that registers, in whatever order
// the files' globals are constructed. It sorts by name, and a second page of the same name
// replaces the first.
std::map<QString, GalleryPage::Make>& pages() {
    static std::map<QString, GalleryPage::Make> all;
    return all;
}

// Each page on its own ground, once in each style: <page>-light.png, <page>-dark.png.
int writePictures(const QString& folder) {
    const QDir target(folder);
    if (!target.mkpath("."))
        return 1;
    for (const auto& [name, make] : pages()) {
        // The page before ended in dark. This one has to be made in light too, so that its dark
        // picture shows a switch of style.
        platform::SystemAppearance::instance().setOverride(false);
        LQPrimaryBackgroundView ground;
        auto* const layout = new QVBoxLayout(&ground);
        layout->setContentsMargins(24, 24, 24, 24);
        layout->addWidget(make());
        // Sized once, so both pictures have the same measures.
        ground.resize(ground.sizeHint());
        for (const bool dark : {false, true}) {
            platform::SystemAppearance::instance().setOverride(dark);
            ground.show();
            QTest::qWait(300); // pictures fade in
            if (!ground.grab().save(target.filePath(name + (dark ? "-dark.png" : "-light.png"))))
                return 1;
        }
    }
    return 0;
}

} // namespace

GalleryPage::GalleryPage(const char* name, Make make) {
    pages()[name] = make;
}

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    QApplication::setApplicationVersion("7.0.6");
    const QStringList arguments = QApplication::arguments();
    // The program's own name counts as the first of the three.
    if (arguments.size() == 3 && arguments[1] == "--write")
        return writePictures(arguments[2]);

    LQPrimaryBackgroundView window;
    auto* const layout = new QVBoxLayout(&window);
    auto* const dark = new QCheckBox("Dark");
    QObject::connect(dark, &QCheckBox::toggled,
                     [](bool on) { platform::SystemAppearance::instance().setOverride(on); });
    auto* const tabs = new QTabWidget;
    for (const auto& [name, make] : pages())
        tabs->addTab(make(), name);
    layout->addWidget(dark);
    layout->addWidget(tabs);
    window.resize(1000, 760);
    window.show();
    return QApplication::exec();
}
