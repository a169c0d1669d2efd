/*
 * Checks how controls look in their states by grabbing them as pictures and comparing single
 * pixels or whole grabs before and after a change. Hovering is played by an enter event, without
 * moving the real pointer, while the tests about focus first wait for an active window. Some tests
 * check geometry, stacking or recorded events instead, where a picture would not tell.
 */
#include "Widgets/Base/LQBlurView.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Form/LQInput.h"
#include "Widgets/Form/LQRadio.h"
#include "Widgets/Form/LQTextView.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Menu/LQMenu.h"
#include "Widgets/Search/LQSearchField.h"
#include "Widgets/Style/LQStyle.h"

#include <QEnterEvent>
#include <QTest>
#include <gtest/gtest.h>

namespace {

// Sent through the application rather than to the handler, because that is where Qt also marks the
// widget as under the mouse.
void hover(QWidget& widget) {
    QEnterEvent enter({1, 1}, {1, 1}, {1, 1});
    QApplication::sendEvent(&widget, &enter);
}

TEST(ControlStates, AButtonThatIsOnShowsItsSecondPicture) {
    // Each picture is one plain colour, so the pixel in the middle tells which of them is on show.
    const auto picture = [](const QColor& color) { return LQImageUtils::imageWithColor(color, {20, 20}, 0); };
    LQButton button;
    button.setImagePosition(LQButton::ImageOnly);
    button.resize(20, 20);
    button.setImage(picture(Qt::blue));
    button.setHoverImage(picture(Qt::green));
    button.setAlternateImage(picture(Qt::red));
    const auto shown = [&] { return button.grab().toImage().pixelColor(10, 10); };

    EXPECT_FALSE(button.isOn());
    button.setOn(true);
    EXPECT_EQ(shown(), QColor(Qt::red));
    hover(button);
    // The picture for being on goes before the one for hovering.
    EXPECT_EQ(shown(), QColor(Qt::red));
    QTest::mouseClick(&button, Qt::LeftButton);
    EXPECT_TRUE(button.isOn()) << "only its owner switches it";
    button.setOn(false);
    // The pointer has not left since, so switching off uncovers the hover picture and not the blue
    // one.
    EXPECT_EQ(shown(), QColor(Qt::green));
    button.setImage(picture(Qt::black));
    EXPECT_EQ(shown(), QColor(Qt::black)) << "a new picture shows at once";
}

TEST(ControlStates, AButtonThatHasClosedItsWindowIsNotLitWhenThatReturns) {
    LQButton button;
    // Otherwise the button could get the keyboard when its window shows, and the grabs could
    // differ by more than hovering.
    button.setFocusPolicy(Qt::NoFocus);
    button.setHoverImage(LQImageUtils::imageWithColor(Qt::green, {20, 20}, 0));
    button.resize(20, 20);
    button.show();
    const QImage resting = button.grab().toImage();
    hover(button);
    EXPECT_NE(button.grab().toImage(), resting);
    // The test sends no leave event, so hiding and showing alone have to end the hovered look.
    button.hide();
    button.show();
    EXPECT_EQ(button.grab().toImage(), resting);
}

TEST(ControlStates, ALinkTakesItsHoveredTextUntilTheTextChanges) {
    LQLinkLabel link("歌手");
    // Without the underline, only the other text can make the hovered grab differ.
    link.setUnderlinesWhenHover(false);
    link.setHoveredAttributedText(QString("查看歌手"));
    link.resize(100, 20);
    link.show();
    link.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&link));
    link.clearFocus();
    const QImage resting = link.grab().toImage();
    hover(link);
    EXPECT_NE(link.grab().toImage(), resting);
    // The space at the end makes this another text that looks the same, so the grab can be
    // compared with the resting one although the link is still hovered.
    link.setText("歌手 ");
    const QImage other = link.grab().toImage();
    EXPECT_EQ(other, resting);
}

TEST(ControlStates, ALinkThatLeadsNowhereLooksLikeText) {
    LQTertiaryLinkLabel link("专辑");
    LQPrimaryLabel text("专辑");
    const auto looks = [](LQLabel& label) {
        label.viewDidChangeStyle();
        label.resize(100, 20);
        return label.grab().toImage();
    };
    EXPECT_NE(looks(link), looks(text));
    link.setEnabled(false);
    EXPECT_EQ(looks(link), looks(text));
}

TEST(ControlStates, ATextFieldShowsThatItHasTheKeyboard) {
    QWidget window;
    LQInput input(&window);
    LQTextView several(&window);
    LQSearchField search(&window);
    int y = 0;
    // The fields lie at 0, 60 and 120, each 50 high, so no edge touches its neighbour.
    for (QWidget* const field : std::initializer_list<QWidget*>{&input, &several, &search})
        field->setGeometry(0, std::exchange(y, y + 60), 200, 50);
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    for (QWidget* const field : std::initializer_list<QWidget*>{&input, &several, &search}) {
        // This is the middle of the top edge, away from the corners. Grabbing from the window
        // includes what shows through the field.
        const auto edge = [&] { return window.grab(field->geometry()).toImage().pixelColor(100, 1); };
        window.setFocus();
        const QColor resting = edge();
        field->setFocus(Qt::TabFocusReason);
        EXPECT_EQ(edge(), LQStyle::currentStyle()->CA0);
        window.setFocus();
        EXPECT_EQ(edge(), resting);
    }
}

TEST(ControlStates, ATitleInColoursLastsUntilTheNextText) {
    LQCheckBox choice;
    const auto looks = [&] { return choice.grab().toImage(); };
    choice.resize(200, 24);
    // The plain text ends in a space and the coloured one does not, so text() can tell which of
    // them was set last.
    choice.setText("快捷键 ");
    const QImage plain = looks();
    choice.setAttributedTitle(LQAttributedString("快捷键").addColor(Qt::red, 1));
    EXPECT_NE(looks(), plain);
    EXPECT_EQ(choice.text(), "快捷键");
    choice.setText("快捷键 ");
    EXPECT_EQ(looks(), plain);
}

TEST(ControlStates, AMenuLeavesNothingLitWhereThePointerIsNot) {
    // Records the event as well, because underMouse() alone does not tell whether the button heard
    // that hovering ended.
    struct Button : LQButton {
        bool event(QEvent* event) override {
            hoverLeft = hoverLeft || event->type() == QEvent::HoverLeave;
            return LQButton::event(event);
        }
        bool hoverLeft = false;
    } button;
    // Only with this attribute does Qt turn enter and leave into hover events for the widget.
    button.setAttribute(Qt::WA_Hover);
    // The button lies 50 pixels away from the real pointer, so nothing but the event sent below
    // makes it hovered.
    button.setGeometry(QRect(QCursor::pos() + QPoint(50, 50), QSize(20, 20)));
    button.show();
    hover(button);
    ASSERT_TRUE(button.underMouse());
    for (const bool hasLeft : {false, true}) { // as Qt tells it when a click opens the menu
        button.hoverLeft = false;
        // The first round leaves the mark on and the second has it cleared already. The button has
        // to hear of the leave in both.
        button.setAttribute(Qt::WA_UnderMouse, !hasLeft);
        LQMenu menu;
        menu.addAction("下一首播放"); // without any it may not open
        menu.popup(QCursor::pos());
        menu.close();
        EXPECT_FALSE(button.underMouse());
        EXPECT_TRUE(button.hoverLeft) << hasLeft;
    }
}

TEST(ControlStates, AnInsertedBlurFillsItsViewAndLetsClicksThrough) {
    QWidget view;
    view.resize(100, 100);
    QWidget above(&view);
    const QWidget* const blur = LQBlurView::insertInto(&view, false);
    view.show();
    // The view grows after the insertion, so a blur that took its size only once would stay at 100
    // by 100.
    view.resize(300, 200);
    EXPECT_EQ(blur->geometry(), view.rect());
    // Children are listed from the bottom up, and the blur came after the other child, so it has
    // to be lowered.
    EXPECT_EQ(view.children().first(), blur) << "below what was there before";
    // The point is inside the blur but outside the other child, which keeps Qt's small default
    // size. Null means that the blur is passed over for the mouse.
    EXPECT_EQ(view.childAt(200, 150), nullptr);
}

} // namespace
