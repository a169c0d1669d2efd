/*
 * Checks where the slider widgets place their knob and fill, how they answer the mouse, the
 * keyboard and assistive tools, and how a progress bar moves on by itself. Callbacks and signals
 * are recorded in order, so that a missing or additional one shows up. The tests of the bar share
 * a width of 300 with a knob of 20, which leaves the knob 280 pixels of way for values from 0 to
 * 1.
 */
#include "Widgets/Slider/LQProgressBar.h"
#include "Widgets/Slider/LQSlider.h"
#include "Widgets/Slider/LQSliderBar.h"
#include "platform/NotificationCenter.h"

#include <QAccessible>
#include <QTest>
#include <gmock/gmock.h>

namespace {

// Sends two moves, one halfway and one at the end, so a drag that is followed reports two steps.
void drag(QWidget& widget, QPoint from, QPoint to) {
    QTest::mousePress(&widget, Qt::LeftButton, {}, from);
    // QTest::mouseMove() has no buttons.
    for (const QPoint at : {(from + to) / 2, to}) {
        QMouseEvent move(QEvent::MouseMove, at, widget.mapToGlobal(at), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(&widget, &move);
    }
    QTest::mouseRelease(&widget, Qt::LeftButton, {}, to);
}

class SliderBarTest : public testing::Test {
protected:
    SliderBarTest() {
        knob_->resize(20, 20);
        bar_.resize(300, 20);
        bar_.setIndicatorView(knob_);
        bar_.setDidBeginTouch([this] { calls_ += 'b'; });
        bar_.setDidMoveTouch([this] { calls_ += 'm'; });
        bar_.setDidEndTouch([this] { calls_ += 'e'; });
        bar_.show();
    }

    LQSliderBar bar_;
    QWidget* knob_ = new QWidget;
    // One letter for each callback: b for begin, m for move, e for end.
    std::string calls_;
};

TEST_F(SliderBarTest, keepsTheKnobInsideTheBar) {
    // The knob's left edge is the value times 280, so 0.5 gives 140; 1.5 and -0.2 are held at the
    // ends.
    const std::pair<double, int> places[] = {{0.5, 140}, {1, 280}, {1.5, 280}, {-0.2, 0}};
    for (const auto& [value, x] : places) {
        bar_.setValue(value);
        EXPECT_EQ(knob_->x(), x) << value;
    }
    // The previous value is the limited one: 1.5 was kept as 1 before -0.2 became 0. Setting
    // values from code calls no callback.
    EXPECT_EQ(bar_.prevValue(), 1);
    EXPECT_EQ(bar_.value(), 0);
    EXPECT_EQ(calls_, "");
    bar_.setMaxValue(0); // an empty range has one place
    EXPECT_EQ(knob_->x(), 0);
}

TEST_F(SliderBarTest, jumpsOnAClickAndFollowsOnlyTheKnob) {
    // The knob is centred on the click: 150 less half its width is 140, and 140 / 280 is 0.5.
    QTest::mouseClick(&bar_, Qt::LeftButton, {}, {150, 10});
    EXPECT_NEAR(bar_.value(), 0.5, 1e-6);
    EXPECT_EQ(calls_, "e");

    // The knob covers 140 to 160 now, so a press at 20 misses it and the drag changes nothing.
    drag(bar_, {20, 10}, {250, 10}); // the track
    EXPECT_NEAR(bar_.value(), 0.5, 1e-6);
    QTest::mouseClick(&bar_, Qt::LeftButton, {}, {145, 10}); // a click on the knob
    EXPECT_EQ(calls_, "e");
    drag(bar_, {145, 5}, {145, 15}); // up and down
    EXPECT_EQ(calls_, "e");

    // The grip of 5 pixels is kept: letting go at 215 puts the left edge at 210, and 210 / 280 is
    // 0.75.
    drag(bar_, {145, 10}, {215, 10}); // held 5 pixels from its left
    EXPECT_NEAR(bar_.value(), 0.75, 1e-6);
    EXPECT_EQ(calls_, "ebmme");
    EXPECT_FALSE(bar_.isHighlighted());

    QTest::keyClick(&bar_, Qt::Key_Home);
    EXPECT_EQ(bar_.value(), 0);
    EXPECT_EQ(calls_, "ebmmee");

    // The second move and the release now reach a disabled widget, yet the highlight must not stay
    // behind.
    bar_.setDidMoveTouch([this] { bar_.setEnabled(false); }); // in the middle of a drag
    drag(bar_, {5, 10}, {100, 10});
    bar_.setEnabled(true);
    EXPECT_FALSE(bar_.isHighlighted());
}

TEST(Slider, placesKnobAndFill) {
    const SliderKnobPath path{110};
    EXPECT_EQ(path.knobCentre(0.5), 56);
    EXPECT_EQ(path.fillLength(0.5), 50);
    // An empty range gives 0 where a plain division would be by zero.
    EXPECT_EQ(lqFraction(3, 7, 7), 0);

    LQSlider slider;
    slider.resize(110, 20);
    slider.setMaxValue(1000);
    slider.setValue(500);
    std::vector<double> told;
    QObject::connect(&slider, &LQSlider::valueChanged, [&](double value) { told.push_back(value); });
    // The way is 100 pixels for 1000, so the moves by 15 and 30 pixels add 150 and 300 to the 500.
    drag(slider, {56, 10}, {86, 10});
    EXPECT_THAT(told, testing::ElementsAre(testing::DoubleNear(650, 1e-6), testing::DoubleNear(800, 1e-6)));
    slider.setValue(2000);
    EXPECT_EQ(slider.value(), 1000);
    EXPECT_EQ(told.size(), 2u);
    // A value set through accessibility is announced like a drag, unlike setValue() above.
    QAccessible::queryAccessibleInterface(&slider)->valueInterface()->setCurrentValue(250);
    EXPECT_NEAR(told.back(), 250, 1e-6);
}

TEST(ProgressBar, movesOnByItselfInTheSongsTime) {
    int starts = 0;
    QObject observer;
    platform::NotificationCenter::defaultCenter().addObserver(
        &observer, LQProgressBarDidStartProgressAnimation, [&](const auto&) { ++starts; });
    LQProgressBar bar;
    // Without a duration there is nothing to measure against, and the progress stays at 0.
    bar.update(0.5); // of no song
    EXPECT_EQ(bar.progress(), 0);
    bar.update(0.25, 2.0);
    EXPECT_EQ(bar.progress(), 0.25);
    bar.start();
    bar.start();
    EXPECT_EQ(starts, 2);
    EXPECT_TRUE(QTest::qWaitFor([&] { return bar.progress() >= 0.35; }));
    bar.pause();
    const double paused = bar.progress();
    QTest::qWait(150);
    EXPECT_EQ(bar.progress(), paused);
    bar.update(7, 2.0);
    EXPECT_EQ(bar.progress(), 1);
}

} // namespace
