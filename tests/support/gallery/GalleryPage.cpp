/*
 * Collects the pages that globals define and builds their widgets on demand. Constructing a page
 * only stores its name and function; make() then creates the ground and lets the function fill it
 * row by row.
 */
#include "GalleryPage.h"

#include "Widgets/Base/LQView.h"
#include "Widgets/Label/LQStyledLabels.h"

#include <QHBoxLayout>

namespace {

QList<GalleryPage>& pages() {
    static QList<GalleryPage> all;
    return all;
}

} // namespace

GalleryRows::GalleryRows(QWidget* page) : grid(new QGridLayout(page)) {
    grid->setContentsMargins(32, 28, 32, 28);
    grid->setHorizontalSpacing(24);
    grid->setVerticalSpacing(20);
    grid->setColumnStretch(1, 1);
}

void GalleryRows::add(const QString& caption, const QList<QWidget*>& widgets) {
    // An empty grid already counts one row, so the first caption lands in row 1.
    const int row = grid->rowCount();
    auto* const label = new LQSecondaryLabel(caption);
    label->setMinimumWidth(label->sizeHint().width());
    grid->addWidget(label, row, 0, Qt::AlignLeft | Qt::AlignVCenter);
    auto* const line = new QHBoxLayout;
    line->setSpacing(16);
    for (QWidget* const widget : widgets) {
        // Qt sets this once a widget was given a size by resize(), which a layout would otherwise
        // override.
        if (widget->testAttribute(Qt::WA_Resized))
            widget->setFixedSize(widget->size());
        line->addWidget(widget, 0, Qt::AlignVCenter);
    }
    line->addStretch();
    grid->addLayout(line, row, 1);
}

GalleryPage::GalleryPage(const QString& n, Build b) : name(n), build(std::move(b)) {
    pages() << *this;
}

QWidget* GalleryPage::make() const {
    auto* const page = new LQPrimaryBackgroundView;
    // May go at the end: it only points to the grid, which belongs to the page.
    GalleryRows rows(page);
    build(rows);
    return page;
}

const QList<GalleryPage>& GalleryPage::all() {
    return pages();
}
