#pragma once

#include <QGridLayout>
#include <QWidget>
#include <functional>

// A page of the gallery. To add one, define a global:
//
//     const GalleryPage sliders("sliders", [](GalleryRows& rows) {
//         rows.add("Volume", {new LQSlider, disabled(new LQSlider)});
//     });
class GalleryRows {
public:
    explicit GalleryRows(QWidget* page);
    // A caption and, right of it, widgets at their natural size or the size they were given.
    void add(const QString& caption, const QList<QWidget*>& widgets);

private:
    QGridLayout* grid;
};

struct GalleryPage {
    using Build = std::function<void(GalleryRows& rows)>;
    GalleryPage(const QString& name, Build build);
    QWidget* make() const;

    QString name;
    Build build;

    static const QList<GalleryPage>& all();
};

// States that otherwise take a hand on the mouse. Apply last: after setting texts and pictures.
template <class Widget>
Widget* disabled(Widget* widget) {
    widget->setEnabled(false);
    return widget;
}
template <class Widget>
Widget* sized(int width, int height, Widget* widget) {
    widget->setFixedSize(width, height);
    return widget;
}
// As under the pointer, once the page is on screen.
template <class Widget>
Widget* hovered(Widget* widget) {
    widget->setProperty("galleryHover", true);
    return widget;
}
// With the keyboard; one a page.
template <class Widget>
Widget* focused(Widget* widget) {
    widget->setProperty("galleryFocus", true);
    return widget;
}
