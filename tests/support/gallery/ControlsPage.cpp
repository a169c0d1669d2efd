#include "Gallery.h"

#include "View/Base/LQView.h"
#include "View/Label/LQStyledLabels.h"
#include "View/Menu/LQPopUpButton.h"
#include "View/Menu/LQSegmentedControl.h"
#include "View/Search/LQSearchField.h"
#include "View/Slider/LQProgressBar.h"
#include "View/Slider/LQSlider.h"
#include "View/Slider/LQSliderBar.h"
#include "View/Text/LQTextField.h"

#include <QFormLayout>

namespace {

QWidget* bubble(const QString& text) {
    auto* const view = new LQView;
    view->setBackgroundColor(QColor(0, 0, 0, 178));
    view->setCornerRadius(10);
    view->resize(77, 20);
    auto* const label = new LQLabel(text, view);
    label->setGeometry(view->rect());
    label->setAlignment(Qt::AlignCenter);
    label->setTextColor(QColor(0xB5B5B5));
    return view;
}

QWidget* makePage() {
    auto* const page = new QWidget;
    auto* const rows = new QFormLayout(page);
    rows->setVerticalSpacing(18);
    rows->setHorizontalSpacing(24);
    const auto add = [&](const char* name, QWidget* widget) {
        rows->addRow(new LQSecondaryLabel(name), widget);
    };

    for (const double value : {0.0, 0.5, 1.0}) {
        auto* const bar = new LQSliderBar;
        bar->setIndicatorView(bubble("01:59 / 03:58"));
        bar->setLeftTrackColor(QColor(0xFF410F));
        bar->setValue(value);
        add("Slider bar", bar);
    }
    for (const double value : {0.0, 0.5, 1.0}) {
        auto* const slider = new LQSlider;
        slider->setValue(value);
        slider->setEnabled(value < 1);
        add(value < 1 ? "Slider" : "Slider, disabled", slider);
    }
    auto* const progress = new LQProgressBar(70);
    progress->update(0.4, 200);
    progress->start();
    progress->pause();
    add("Progress", progress);

    auto* const empty = new LQSearchField;
    empty->setPlaceholderText("搜索音乐、歌手、专辑");
    add("Search, empty", empty);
    auto* const filled = new LQSearchField;
    filled->setText("周杰伦 Jay Chou, the long list of everything");
    add("Search", filled);

    auto* const list = new LQPopUpButton;
    list->addItems({"中国 +86", "Deutschland +49"});
    add("Drop-down", list);
    auto* const segments = new LQSegmentedControl;
    for (const char* title : {"音效", "均衡器", "Environment"})
        segments->addTab(title);
    segments->setCurrentIndex(1);
    add("Segments", segments);
    auto* const text = new LQTextField;
    text->setBgColor(QColor(0xEEEEEE));
    text->setCornerRadius(4);
    text->setText("Always black 永远是黑色");
    add("Text field", text);
    page->setMinimumWidth(560);
    return page;
}

const GalleryPage page("controls", makePage);

} // namespace
