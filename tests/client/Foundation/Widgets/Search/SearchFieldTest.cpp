/*
 * Clicks and types in a search field in an active window and compares what it tells its delegate.
 * SetUp fills the delegate with callbacks that append a word to calls_; a test that needs to
 * refuse something adds a callback to delegate_ and hands it over again. Setting a text from code
 * adds no "change", so calls_ holds what the user caused.
 */
#include "Widgets/Button/LQButton.h"
#include "Widgets/Search/LQSearchField.h"

#include <QTest>
#include <gmock/gmock.h>

namespace {

class SearchFieldTest : public testing::Test {
protected:
    void SetUp() override {
        delegate_.didClick = [this] { calls_ << "click"; };
        delegate_.magnifyingButtonClicked = [this] { calls_ << "magnifier"; };
        delegate_.didBeginEditing = [this] { calls_ << "begin"; };
        delegate_.didEndEditing = [this] { calls_ << "end"; };
        delegate_.textDidChange = [this] { calls_ << "change"; };
        field_.setSearchDelegate(&field_, delegate_);
        field_.resize(200, 32);
        window_.resize(300, 100);
        window_.show();
        window_.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window_));
    }

    void press(int x) { QTest::mouseClick(&field_, Qt::LeftButton, {}, {x, 16}); }
    LQButton* clearButton() { return field_.findChild<LQButton*>(); }

    QWidget window_;
    LQSearchField field_{&window_};
    LQSearchFieldDelegate delegate_;
    QStringList calls_;
};

TEST_F(SearchFieldTest, hasThreeZones) {
    field_.setText("some text that is far too long for the field");
    // The field is 200 wide: the button ends at 165 + 16 = 181, and the text runs from 47 for 118
    // pixels, up to the button. So 20 is on the magnifier, 100 on the text and 190 past the
    // button, where a press counts as a click only while the field is empty.
    EXPECT_EQ(clearButton()->x(), 165);
    EXPECT_EQ(clearButton()->size(), QSize(16, 16));
    EXPECT_EQ(field_.searchTextRect().x(), 47);
    EXPECT_EQ(field_.searchTextRect().width(), 118);
    calls_.clear();
    press(20);
    EXPECT_EQ(calls_, QStringList("magnifier"));
    calls_.clear();
    press(100);
    press(190); // beside the clear button
    EXPECT_EQ(calls_, QStringList("click"));
    field_.setText("");
    press(190);
    EXPECT_EQ(calls_, QStringList({"click", "click"}));
}

TEST_F(SearchFieldTest, clearsUnlessItsOwnerRefuses) {
    EXPECT_TRUE(clearButton()->isHidden());
    field_.setFocus();
    QTest::keyClicks(&field_, "abc");
    EXPECT_EQ(calls_, QStringList({"begin", "change", "change", "change"}));
    calls_.clear();

    bool allowed = false;
    // Captured by reference, so changing allowed later changes the answer without setting the
    // delegate again.
    delegate_.shouldClear = [&] { return allowed; };
    field_.setSearchDelegate(&field_, delegate_);
    QTest::mouseClick(clearButton(), Qt::LeftButton);
    EXPECT_EQ(field_.text(), "abc");
    allowed = true;
    QTest::mouseClick(clearButton(), Qt::LeftButton);
    EXPECT_EQ(field_.text(), "");
    EXPECT_TRUE(clearButton()->isHidden());
    EXPECT_EQ(calls_, QStringList("change"));
}

TEST_F(SearchFieldTest, asksBeforeTypedTextChangesAndBeforeKeysWork) {
    field_.setText("12345");
    delegate_.shouldChangeText = [&](int start, int length, const QString& text) {
        calls_ << QString("%1+%2=%3").arg(start).arg(length).arg(text);
        return text != "x";
    };
    delegate_.shouldDeleteBackward = [] { return false; };
    field_.setSearchDelegate(&field_, delegate_);
    field_.setFocus();
    calls_.clear();
    field_.setSelection(1, 2);
    // The selection "23" would be replaced: start 1, length 2. A refusal leaves "12345", while "a"
    // below gives "1a45".
    QTest::keyClicks(&field_, "x");
    EXPECT_EQ(field_.text(), "12345");
    field_.setSelection(1, 2);
    QTest::keyClicks(&field_, "a");
    EXPECT_EQ(field_.text(), "1a45");
    QTest::keyClick(&field_, Qt::Key_Backspace);
    EXPECT_EQ(field_.text(), "1a45");
    EXPECT_THAT(calls_, testing::AllOf(testing::Contains("1+2=x"), testing::Contains("1+2=a")));
    QTest::keyClick(&field_, Qt::Key_Escape);
    EXPECT_FALSE(field_.hasFocus());
    EXPECT_EQ(calls_.last(), "end");
}

TEST_F(SearchFieldTest, dropsWhatIsBeingComposedWhenItGetsAText) {
    field_.setFocus();
    field_.setText("chosen");
    // Composed text is not part of text(), so what is left of it can be seen only in a picture.
    // The field has the focus in both pictures, so that makes no difference between them.
    const QImage alone = field_.grab().toImage();
    field_.setText("");
    calls_.clear();
    QInputMethodEvent composing("ni hao", {});
    QApplication::sendEvent(&field_, &composing);
    field_.setText("chosen");
    EXPECT_EQ(field_.grab().toImage(), alone);
    EXPECT_EQ(calls_, QStringList());
}

TEST_F(SearchFieldTest, keepsTheKeyboardWhileItsOwnerRefusesToEndEditing) {
    bool mayEnd = false;
    delegate_.shouldEndEditing = [&] { return mayEnd; };
    field_.setSearchDelegate(&field_, delegate_);
    QLineEdit other(&window_);
    other.setGeometry(0, 50, 100, 30);
    other.show();
    field_.setFocus();
    calls_.clear();
    QTest::mouseClick(&other, Qt::LeftButton);
    QTest::keyClick(&field_, Qt::Key_Tab);
    EXPECT_TRUE(field_.hasFocus());
    // Goes to the window, which passes it to the widget with the focus, so it also proves where
    // the keyboard is.
    QTest::keyClick(window_.windowHandle(), 'a');
    EXPECT_EQ(field_.text(), "a");
    EXPECT_EQ(calls_, QStringList("change"));
    mayEnd = true;
    QTest::mouseClick(&other, Qt::LeftButton);
    EXPECT_TRUE(other.hasFocus());
    EXPECT_EQ(calls_.last(), "end");
}

} // namespace
