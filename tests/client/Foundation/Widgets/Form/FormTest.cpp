/*
 * Checks a form together with its inputs: validation, submitting, collecting values, the way of
 * the Tab key and restyling. The fixture's form holds a row with a submit button, and each test
 * puts its inputs into that row before show(), when the form first judges them and sets the
 * button. Keys go to the form's focus widget, because an input may pass the keyboard on to an
 * inner field. The tests at the end check an input's layout, the text rules and the error label on
 * their own.
 */
#include "Widgets/Form/LQErrorTipsLabel.h"
#include "Widgets/Form/LQForm.h"
#include "Widgets/Form/LQFormUtils.h"
#include "Widgets/Form/LQInput.h"
#include "Widgets/Form/LQRadio.h"
#include "Widgets/Form/LQSubmitButton.h"
#include "Widgets/Form/LQTextView.h"
#include "Widgets/Menu/LQPopUpButton.h"
#include "Widgets/Style/LQAppearance.h"

#include <QAccessible>
#include <QInputMethod>
#include <QTest>
#include <gmock/gmock.h>

namespace {

// An input of another module: its value is a list.
class RangeInput : public QWidget, public ILQInput {
public:
    using QWidget::QWidget;
    QWidget* inputView() override { return this; }
    QVariant value() const override { return list; }
    void setValue(const QVariant& value) override { list = value; }
    QVariant list;
};

// The members depend on their order: the row needs the form, and the button needs the row. The
// form owns both and deletes them.
class FormTest : public testing::Test {
protected:
    void show() {
        form_.resize(300, 300);
        form_.show();
        form_.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&form_));
    }

    LQForm form_;
    QWidget* row_ = new QWidget(&form_); // inputs lie at any depth
    LQSubmitButton* button_ = new LQSubmitButton("OK", row_);
};

TEST_F(FormTest, isValidOnceWhatIsRequiredHasBeenTyped) {
    auto* text = new LQInput(row_);
    text->setName("account");
    text->setRequired(true);
    auto* range = new RangeInput(row_);
    // A name with commas spreads a list over several parameters: "a,b" with 1, 2, 3 gives a = 1
    // and b = 2, and the 3 is dropped.
    range->setName("a,b");
    range->setValue(QVariantList{1, 2, 3});
    auto* check = new LQCheckBox("Agree", row_);
    check->setName("agree");
    std::vector<LQRadio*> radios;
    for (const char* value : {"x", "y", "z"}) {
        radios.push_back(new LQRadio(value, row_));
        radios.back()->setName("g");
        radios.back()->setValue(value);
    }
    // It shares its parent with the others but not their name, so a click on one of them must not
    // uncheck it. It has no value, and the parameters below hold no "h".
    auto* other = new LQRadio("of another group", row_);
    other->setName("h");
    other->setChecked(true);
    QStringList tips;
    int submits = 0;
    form_.setFormDelegate(&form_,
                          {.formDidSubmit = [&] { ++submits; },
                           .didValidateInput =
                               [&](ILQInput&, bool passed, const QString& tip, LQFormValidationState) {
                                   if (!passed)
                                       tips << tip;
                               }});
    // What an input gives goes before a hidden parameter of the same name: "account" ends as "me",
    // while "from" stays.
    form_.setHiddenParams({{"from", "test"}, {"account", "hidden"}});
    show();
    // Showing the form is enough to judge it: the empty account disables the button and gives one
    // tip before anything is typed.
    EXPECT_FALSE(button_->isEnabled());
    EXPECT_EQ(tips, QStringList("必填"));
    // Submitting from code is held to the same rules as the button, so the delegate hears nothing.
    form_.submit();
    EXPECT_EQ(submits, 0);

    form_.focus();
    QTest::keyClicks(form_.focusWidget(), "me");
    EXPECT_TRUE(button_->isEnabled());
    QTest::mouseClick(radios[0], Qt::LeftButton);
    // The second click in the group "g" unchecks the first, and the parameter takes the value of
    // the last.
    QTest::mouseClick(radios[2], Qt::LeftButton);
    EXPECT_FALSE(radios[0]->isChecked());
    EXPECT_TRUE(other->isChecked());
    EXPECT_EQ(QAccessible::queryAccessibleInterface(radios[0])->role(), QAccessible::RadioButton);
    QTest::mouseClick(check, Qt::LeftButton);
    EXPECT_EQ(
        form_.params(),
        (QVariantMap{{"from", "test"}, {"account", "me"}, {"g", "z"}, {"agree", 1}, {"a", 1}, {"b", 2}}));
    // Return in a text input submits as the button does.
    QTest::keyClick(form_.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(submits, 1);
    QTest::mouseClick(button_, Qt::LeftButton);
    EXPECT_EQ(submits, 2);
}

TEST_F(FormTest, forgetsAnInvalidInputThatWasTakenAway) {
    auto* kept = new LQInput(row_);
    kept->setText("x");
    auto* removed = new LQInput(row_);
    removed->setRequired(true);
    show();
    EXPECT_TRUE(form_.isInvalid());
    delete removed;
    // The form looks at its inputs again when it is shown. By then the deleted one must be neither
    // counted nor touched.
    form_.hide();
    form_.show();
    EXPECT_FALSE(form_.isInvalid());
    EXPECT_TRUE(button_->isEnabled());
}

// The way follows the order in which the controls were made and goes round: the button was made
// first, by the fixture, and so comes after the last input. The input of the inner form is left
// out.
TEST_F(FormTest, goesRoundItsControlsWithTheTabKey) {
    auto* text = new LQInput(row_);
    auto* country = new LQPopUpButton(row_); // no input, but the keyboard has to get there
    new LQInput(new LQForm(row_));           // a form of its own
    auto* check = new LQCheckBox("Remember", row_);
    auto* lines = new LQTextView(row_);
    show();
    // Where Tab is part of the text, Control and Shift lead on.
    const struct {
        Qt::Key key;
        Qt::KeyboardModifiers modifiers;
        QWidget* next;
    } steps[] = {
        {Qt::Key_Tab, {}, country},
        {Qt::Key_Tab, {}, check},
        {Qt::Key_Backtab, Qt::ShiftModifier, country},
        {Qt::Key_Tab, {}, check},
        {Qt::Key_Tab, {}, lines->focusProxy()},
        {Qt::Key_Tab, {}, lines->focusProxy()},
        {Qt::Key_Tab, Qt::ControlModifier, button_},
        {Qt::Key_Backtab, Qt::ShiftModifier, lines->focusProxy()},
        {Qt::Key_Backtab, Qt::ShiftModifier, check},
    };
    text->setFocus();
    for (const auto& [key, modifiers, next] : steps) {
        QTest::keyClick(form_.focusWidget(), key, modifiers);
        EXPECT_TRUE(next->hasFocus());
    }
    // Of the two presses of Tab, the first led into the text view and the second was typed there.
    // The way out by Control and back by Shift added nothing.
    EXPECT_EQ(lines->text(), "\t");
}

TEST_F(FormTest, stopsASubmitAtTheOwnersOwnRule) {
    auto* text = new LQInput(row_);
    text->setText("123");
    QString told;
    // The rule refuses only when submitting, so "123" passes while the form is merely shown. It
    // fills in its tip each time, whatever it answers.
    form_.setFormDelegate(&form_, {.validateInput =
                                       [](ILQInput& input, QString& tips, LQFormValidationState state) {
                                           tips = "not an address";
                                           return state != LQFormValidationStateSubmit ||
                                                  LQFormUtils::isEmail(input.value().toString());
                                       },
                                   .didValidateInput = [&](ILQInput&, bool, const QString& tips,
                                                           LQFormValidationState) { told = tips; }});
    show();
    // The tip of an input that passed is not handed on.
    EXPECT_EQ(told, "");
    form_.submit();
    EXPECT_EQ(told, "not an address");
    // A submit that was refused leaves the button usable for the next try.
    EXPECT_TRUE(button_->isEnabled());

    button_->setEnabled(false); // while the owner is busy
    // The form's input stays valid, but a change to it must not enable a button that the owner has
    // disabled.
    text->setText("1234");
    EXPECT_FALSE(button_->isEnabled());
}

TEST_F(FormTest, tellsInputMethodsWhereItsCaretIs) {
    auto* const box = new LQTextView(row_);
    row_->resize(300, 200);
    show();
    box->setFocus();
    const auto caret = [] { return QGuiApplication::inputMethod()->cursorRectangle(); };
    // Taken before the key, so that the new line can be seen to move the caret down.
    const QRectF first = caret();
    EXPECT_TRUE(first.isValid()) << "Qt takes a place without a width for none";
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_GT(caret().top(), first.top());
}

TEST_F(FormTest, keepsTypedTextWhenTheStyleChanges) {
    auto* text = new LQInput(row_);
    text->setText("old");
    auto* lines = new LQTextView(row_);
    show();
    text->setFocus();
    QTest::keyClicks(form_.focusWidget(), "er");
    // Restyling and the new placeholder both touch a field in use; neither may bring back the
    // "old" that was set from code.
    LQAppearance::restyleAllViews();
    text->setPlaceholder("changed");
    EXPECT_EQ(text->text(), "older");
    lines->setFocus();
    // In a text view, Return is part of the text.
    QTest::keyClick(form_.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(lines->text(), "\n");
}

TEST(LQInput, leavesRoomForItsLeftView) {
    LQInput input;
    input.resize(240, 36);
    auto* left = new QWidget;
    left->resize(30, 10);
    input.setLeftView(left);
    const QWidget* field = input.focusProxy();
    // The left view takes 30 and another 8 are kept free. The same 38 are given up on the right,
    // which leaves 164 of 240.
    EXPECT_EQ(field->x(), 38);
    EXPECT_EQ(field->width(), 240 - 76);
}

TEST(FormUtils, checksAddressesAndNumbers) {
    using namespace LQFormUtils;
    // The last part needs at least two letters. The line break at the end is there because a
    // pattern's "$" can match before it.
    const std::pair<const char*, bool> addresses[] = {
        {"a@b.co", true},    {"a.b+c@d-e.info", true}, {"a@b.c", false},   {"a@b.museum", true},
        {"a b@c.de", false}, {"a@b.co\n", false},      {"中@b.co", false}, {"", false}};
    for (const auto& [text, valid] : addresses)
        EXPECT_EQ(isEmail(text), valid) << text;
    EXPECT_TRUE(isMobileNumber("13800138000"));
    EXPECT_FALSE(isMobileNumber("1380013800"));
    // This has eleven characters like a valid number, so counting them is not enough.
    EXPECT_FALSE(isMobileNumber("1380-138000"));
    EXPECT_TRUE(isNumber("007"));
    EXPECT_FALSE(isNumber(""));
    // The low byte of this letter is that of the digit 0; a check that cuts characters down to
    // eight bits would take it.
    EXPECT_FALSE(isNumber(QString(QChar(0x130))));
}

TEST(ErrorTipsLabel, takesRoomOnlyForAText) {
    LQErrorTipsLabel label;
    EXPECT_EQ(label.sizeHint().width(), 0);
    label.setText("手机号码格式错误");
    EXPECT_GT(label.sizeHint().width(), 20);
    EXPECT_GE(label.sizeHint().height(), 16);
}

} // namespace
