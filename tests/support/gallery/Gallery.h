#pragma once

#include <QWidget>

// A page of the gallery. One file a page, which registers itself:
//
//     static const GalleryPage page("lists", [] { ... return widget; });
struct GalleryPage {
    using Make = QWidget* (*)();
    GalleryPage(const char* name, Make make);
};
