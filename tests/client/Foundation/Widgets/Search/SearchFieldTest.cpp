#include "Widgets/Button/LQButton.h"
#include "Widgets/Search/LQSearchField.h"

#include <QTest>
#include <gmock/gmock.h>

namespace {

class SearchFieldTest : public testing::Test {
protected:
    void SetUp() override {
        delegate.didClick = [this] { calls << "click"; };
        delegate.magnifyingButtonClicked = [this] { calls << "magnifier"; };
        delegate.didBeginEditing = [this] { calls << "begin"; };
        delegate.didEndEditing = [this] { calls << "end"; };
        delegate.textDidChange = [this] { calls << "change"; };
        field.setSearchDelegate(&field, delegate);
        field.resize(200, 32);
        window.resize(300, 100);
        window.show();
        window.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    void press(int x) { QTest::mouseClick(&field, Qt::LeftButton, {}, {x, 16}); }
    LQButton* clearButton() { return field.findChild<LQButton*>(); }

    QWidget window;
    LQSearchField field{&window};
    LQSearchFieldDelegate delegate;
    QStringList calls;
};

TEST_F(SearchFieldTest, hasThreeZones) {
    field.setText("some text that is far too long for the field");
    EXPECT_EQ(clearButton()->x(), 165);
    EXPECT_EQ(clearButton()->size(), QSize(16, 16));
    EXPECT_EQ(field.searchTextRect().x(), 47);
    EXPECT_EQ(field.searchTextRect().width(), 118);
    calls.clear();
    press(20);
    EXPECT_EQ(calls, QStringList("magnifier"));
    calls.clear();
    press(100);
    press(190); // beside the clear button
    EXPECT_EQ(calls, QStringList("click"));
    field.setText("");
    press(190);
    EXPECT_EQ(calls, QStringList({"click", "click"}));
}

TEST_F(SearchFieldTest, clearsUnlessItsOwnerRefuses) {
    EXPECT_TRUE(clearButton()->isHidden());
    field.setFocus();
    QTest::keyClicks(&field, "abc");
    EXPECT_EQ(calls, QStringList({"begin", "change", "change", "change"}));
    calls.clear();

    bool allowed = false;
    delegate.shouldClear = [&] { return allowed; };
    field.setSearchDelegate(&field, delegate);
    QTest::mouseClick(clearButton(), Qt::LeftButton);
    EXPECT_EQ(field.text(), "abc");
    allowed = true;
    QTest::mouseClick(clearButton(), Qt::LeftButton);
    EXPECT_EQ(field.text(), "");
    EXPECT_TRUE(clearButton()->isHidden());
    EXPECT_EQ(calls, QStringList("change"));
}

TEST_F(SearchFieldTest, asksBeforeTypedTextChangesAndBeforeKeysWork) {
    field.setText("12345");
    delegate.shouldChangeText = [&](int start, int length, const QString& text) {
        calls << QString("%1+%2=%3").arg(start).arg(length).arg(text);
        return text != "x";
    };
    delegate.shouldDeleteBackward = [] { return false; };
    field.setSearchDelegate(&field, delegate);
    field.setFocus();
    calls.clear();
    field.setSelection(1, 2);
    QTest::keyClicks(&field, "x");
    EXPECT_EQ(field.text(), "12345");
    field.setSelection(1, 2);
    QTest::keyClicks(&field, "a");
    EXPECT_EQ(field.text(), "1a45");
    QTest::keyClick(&field, Qt::Key_Backspace);
    EXPECT_EQ(field.text(), "1a45");
    EXPECT_THAT(calls, testing::AllOf(testing::Contains("1+2=x"), testing::Contains("1+2=a")));
    QTest::keyClick(&field, Qt::Key_Escape);
    EXPECT_FALSE(field.hasFocus());
    EXPECT_EQ(calls.last(), "end");
}

TEST_F(SearchFieldTest, keepsTheKeyboardWhileItsOwnerRefusesToEndEditing) {
    bool mayEnd = false;
    delegate.shouldEndEditing = [&] { return mayEnd; };
    field.setSearchDelegate(&field, delegate);
    QLineEdit other(&window);
    other.setGeometry(0, 50, 100, 30);
    other.show();
    field.setFocus();
    calls.clear();
    QTest::mouseClick(&other, Qt::LeftButton);
    QTest::keyClick(&field, Qt::Key_Tab);
    EXPECT_TRUE(field.hasFocus());
    QTest::keyClick(window.windowHandle(), 'a');
    EXPECT_EQ(field.text(), "a");
    EXPECT_EQ(calls, QStringList("change"));
    mayEnd = true;
    QTest::mouseClick(&other, Qt::LeftButton);
    EXPECT_TRUE(other.hasFocus());
    EXPECT_EQ(calls.last(), "end");
}

} // namespace
