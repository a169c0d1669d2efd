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

class FormTest : public testing::Test {
protected:
    void show() {
        form.resize(300, 300);
        form.show();
        form.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    }

    LQForm form;
    QWidget* row = new QWidget(&form); // inputs lie at any depth
    LQSubmitButton* button = new LQSubmitButton("OK", row);
};

TEST_F(FormTest, isValidOnceWhatIsRequiredHasBeenTyped) {
    auto* text = new LQInput(row);
    text->setName("account");
    text->setRequired(true);
    auto* range = new RangeInput(row);
    range->setName("a,b");
    range->setValue(QVariantList{1, 2, 3});
    auto* check = new LQCheckBox("Agree", row);
    check->setName("agree");
    std::vector<LQRadio*> radios;
    for (const char* value : {"x", "y", "z"}) {
        radios.push_back(new LQRadio(value, row));
        radios.back()->setName("g");
        radios.back()->setValue(value);
    }
    auto* other = new LQRadio("of another group", row);
    other->setName("h");
    other->setChecked(true);
    QStringList tips;
    int submits = 0;
    form.setFormDelegate(&form, {.formDidSubmit = [&] { ++submits; },
                                 .didValidateInput =
                                     [&](ILQInput&, bool passed, const QString& tip, LQFormValidationState) {
                                         if (!passed)
                                             tips << tip;
                                     }});
    form.setHiddenParams({{"from", "test"}, {"account", "hidden"}});
    show();
    EXPECT_FALSE(button->isEnabled());
    EXPECT_EQ(tips, QStringList("必填"));
    form.submit();
    EXPECT_EQ(submits, 0);

    form.focus();
    QTest::keyClicks(form.focusWidget(), "me");
    EXPECT_TRUE(button->isEnabled());
    QTest::mouseClick(radios[0], Qt::LeftButton);
    QTest::mouseClick(radios[2], Qt::LeftButton);
    EXPECT_FALSE(radios[0]->isChecked());
    EXPECT_TRUE(other->isChecked());
    EXPECT_EQ(QAccessible::queryAccessibleInterface(radios[0])->role(), QAccessible::RadioButton);
    QTest::mouseClick(check, Qt::LeftButton);
    EXPECT_EQ(
        form.params(),
        (QVariantMap{{"from", "test"}, {"account", "me"}, {"g", "z"}, {"agree", 1}, {"a", 1}, {"b", 2}}));
    QTest::keyClick(form.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(submits, 1);
    QTest::mouseClick(button, Qt::LeftButton);
    EXPECT_EQ(submits, 2);
}

TEST_F(FormTest, forgetsAnInvalidInputThatWasTakenAway) {
    auto* kept = new LQInput(row);
    kept->setText("x");
    auto* removed = new LQInput(row);
    removed->setRequired(true);
    show();
    EXPECT_TRUE(form.isInvalid());
    delete removed;
    form.hide();
    form.show();
    EXPECT_FALSE(form.isInvalid());
    EXPECT_TRUE(button->isEnabled());
}

TEST_F(FormTest, goesRoundItsControlsWithTheTabKey) {
    auto* text = new LQInput(row);
    auto* country = new LQPopUpButton(row); // no input, but the keyboard has to get there
    new LQInput(new LQForm(row));           // a form of its own
    auto* check = new LQCheckBox("Remember", row);
    auto* lines = new LQTextView(row);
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
        {Qt::Key_Tab, Qt::ControlModifier, button},
        {Qt::Key_Backtab, Qt::ShiftModifier, lines->focusProxy()},
        {Qt::Key_Backtab, Qt::ShiftModifier, check},
    };
    text->setFocus();
    for (const auto& [key, modifiers, next] : steps) {
        QTest::keyClick(form.focusWidget(), key, modifiers);
        EXPECT_TRUE(next->hasFocus());
    }
    EXPECT_EQ(lines->text(), "\t");
}

TEST_F(FormTest, stopsASubmitAtTheOwnersOwnRule) {
    auto* text = new LQInput(row);
    text->setText("123");
    QString told;
    form.setFormDelegate(&form, {.validateInput =
                                     [](ILQInput& input, QString& tips, LQFormValidationState state) {
                                         tips = "not an address";
                                         return state != LQFormValidationStateSubmit ||
                                                LQFormUtils::isEmail(input.value().toString());
                                     },
                                 .didValidateInput = [&](ILQInput&, bool, const QString& tips,
                                                         LQFormValidationState) { told = tips; }});
    show();
    EXPECT_EQ(told, "");
    form.submit();
    EXPECT_EQ(told, "not an address");
    EXPECT_TRUE(button->isEnabled());
}

TEST_F(FormTest, keepsTypedTextWhenTheStyleChanges) {
    auto* text = new LQInput(row);
    text->setText("old");
    auto* lines = new LQTextView(row);
    show();
    text->setFocus();
    QTest::keyClicks(form.focusWidget(), "er");
    LQAppearance::restyleAllViews();
    text->setPlaceholder("changed");
    EXPECT_EQ(text->text(), "older");
    lines->setFocus();
    QTest::keyClick(form.focusWidget(), Qt::Key_Return);
    EXPECT_EQ(lines->text(), "\n");
}

TEST(LQInput, leavesRoomForItsLeftView) {
    LQInput input;
    input.resize(240, 36);
    auto* left = new QWidget;
    left->resize(30, 10);
    input.setLeftView(left);
    const QWidget* field = input.focusProxy();
    EXPECT_EQ(field->x(), 38);
    EXPECT_EQ(field->width(), 240 - 76);
}

TEST(FormUtils, checksAddressesAndNumbers) {
    using namespace LQFormUtils;
    const std::pair<const char*, bool> addresses[] = {
        {"a@b.co", true},    {"a.b+c@d-e.info", true}, {"a@b.c", false},   {"a@b.museum", false},
        {"a b@c.de", false}, {"a@b.co\n", false},      {"中@b.co", false}, {"", false}};
    for (const auto& [text, valid] : addresses)
        EXPECT_EQ(isEmail(text), valid) << text;
    EXPECT_TRUE(isMobileNumber("13800138000"));
    EXPECT_FALSE(isMobileNumber("1380013800"));
    EXPECT_FALSE(isMobileNumber("1380-138000"));
    EXPECT_TRUE(isNumber("007"));
    EXPECT_FALSE(isNumber(""));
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
