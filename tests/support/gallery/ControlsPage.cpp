/*
 * Shows sliders, a progress bar, search and text fields, a drop-down list and segments on the
 * gallery's "controls" page. Small helpers make a new widget for each value or text, because the
 * same control appears in several states.
 */
#include "GalleryPage.h"

#include "Widgets/Base/LQView.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Menu/LQPopUpButton.h"
#include "Widgets/Menu/LQSegmentedControl.h"
#include "Widgets/Search/LQSearchField.h"
#include "Widgets/Slider/LQProgressBar.h"
#include "Widgets/Slider/LQSlider.h"
#include "Widgets/Slider/LQSliderBar.h"
#include "Widgets/Text/LQTextField.h"

namespace {

// The bubble is given its size before the label inside takes over its rectangle. No layout keeps
// the two together, so a later resize of the bubble would leave the label behind.
LQSliderBar* sliderBar(double value) {
    auto* const bubble = new LQView;
    // 178 of 255 is about 70 % opaque.
    bubble->setBackgroundColor(QColor(0, 0, 0, 178));
    bubble->setCornerRadius(10);
    bubble->resize(77, 20);
    auto* const time = new LQLabel("01:59 / 03:58", bubble);
    time->setGeometry(bubble->rect());
    time->setAlignment(Qt::AlignCenter);
    // A colour made from one number ignores the alpha part and is opaque, so six digits are
    // enough.
    time->setTextColor(QColor(0xB5B5B5));

    auto* const bar = new LQSliderBar;
    bar->setFixedSize(240, 20);
    bar->setIndicatorView(bubble);
    bar->setLeftTrackColor(QColor(0xFF410F));
    bar->setValue(value);
    return bar;
}

LQSlider* slider(double value) {
    auto* const slider = new LQSlider;
    slider->setValue(value);
    return slider;
}

LQSearchField* searchField(const QString& text) {
    auto* const field = new LQSearchField;
    field->setPlaceholderText("搜索音乐、歌手、专辑");
    field->setText(text);
    return field;
}

LQPopUpButton* dropDown() {
    auto* const button = new LQPopUpButton;
    button->addItems({"中国 +86", "Deutschland +49"});
    return button;
}

const GalleryPage controls("controls", [](GalleryRows& rows) {
    rows.add("Playback slider", {sliderBar(0), sliderBar(0.5)});
    rows.add("at its end, with the keyboard", {focused(sliderBar(1))});
    rows.add("Slider", {slider(0), slider(0.5), slider(1), disabled(slider(0.5))});
    auto* const progress = new LQProgressBar(70);
    // The value comes first, then start and pause follow at once, so the page gets a bar that is
    // paused on its way.
    progress->update(0.4, 200);
    progress->start();
    progress->pause();
    rows.add("Progress", {sized(300, 3, progress)});
    // The empty text leaves the placeholder to be seen; the other is long enough to test the
    // field's width.
    rows.add("Search", {searchField({}), searchField("沈未晴舟 and a long list of everything else")});
    rows.add("Drop-down list", {dropDown(), disabled(dropDown())});
    auto* const segments = new LQSegmentedControl;
    for (const char* title : {"音效", "均衡器", "Environment"})
        segments->addTab(title);
    // Counts from 0, so this is the middle one of the three. The tabs have to be there first.
    segments->setCurrentIndex(1);
    rows.add("Segments", {segments});
    auto* const text = new LQTextField;
    text->setBgColor(QColor(0xEEEEEE));
    text->setCornerRadius(4);
    text->setText("Always black 永远是黑色");
    rows.add("Text field", {sized(220, 28, text)});
});

} // namespace
