/*
 * Shows a whole form twice, empty and filled in, and choices with two-coloured titles, on the
 * gallery's "forms" page. The inputs sit in a layout of the form, and the result of their
 * validation comes back through a delegate, which writes failures into the tips label.
 */
#include "GalleryPage.h"

#include "Widgets/Form/LQErrorTipsLabel.h"
#include "Widgets/Form/LQForm.h"
#include "Widgets/Form/LQInput.h"
#include "Widgets/Form/LQRadio.h"
#include "Widgets/Form/LQSubmitButton.h"
#include "Widgets/Form/LQTextView.h"
#include "Widgets/Menu/LQPopUpButton.h"
#include "Widgets/Style/LQStyle.h"

#include <QHBoxLayout>

namespace {

// An empty account gives the empty form, with placeholders in place of texts; any other also fills
// in the password and the feedback. The layout is created on the form, which thereby owns the
// widgets added to it.
LQForm* makeForm(const QString& account) {
    auto* const form = new LQForm;
    auto* const rows = new QVBoxLayout(form);
    rows->setSpacing(14);

    auto* const mobile = new LQInput;
    mobile->setPlaceholder("手机号 Mobile number");
    mobile->setText(account);
    mobile->setRequired(true);
    mobile->setRequiredTips("请输入账号");
    auto* const country = new LQPopUpButton;
    country->setBorderWidth(0);
    country->addItems({"中国 +86", "Deutschland +49"});
    // Shorter titles for the button itself, in the order of the items above: "中国 +86" in the list
    // is "+86" when chosen. Change both together.
    country->setSelectedTitles({"+86", "+49"});
    country->resize(64, 36);
    mobile->setLeftView(country);
    rows->addWidget(mobile);

    auto* const password = new LQInput;
    password->setType("password");
    password->setPlaceholder("密码 Password");
    password->setText(account.isEmpty() ? "" : "secret");
    rows->addWidget(password);

    auto* const radios = new QHBoxLayout;
    for (const char* title : {"标准品质", "高品质", "Lossless"}) {
        auto* const radio = new LQRadio(title);
        radio->setName("quality");
        radio->setChecked(radios->isEmpty());
        // Counts the radios added before this one: 0 and 1 stay enabled, and the third, at 2, is
        // disabled.
        radio->setEnabled(radios->count() < 2);
        radios->addWidget(radio);
    }
    rows->addLayout(radios);
    auto* const checks = new QHBoxLayout;
    for (const bool on : {false, true}) {
        auto* const check = new LQCheckBox(on ? "自动登录" : "I agree");
        check->setChecked(on);
        checks->addWidget(check);
    }
    rows->addLayout(checks);

    auto* const feedback = new LQTextView;
    feedback->setPlaceholder("说说你的建议 Your ideas");
    feedback->setText(account.isEmpty() ? "" : "歌词显示很好。\nThe queue could be wider.");
    rows->addWidget(feedback);
    auto* const tips = new LQErrorTipsLabel;
    rows->addWidget(tips);
    auto* const submit = new LQSubmitButton("登录 Sign in");
    submit->setMinimumHeight(40);
    rows->addWidget(submit);
    // The label is captured as a copy of the pointer, since the variable is gone when the form
    // validates. An input that passes leaves the text alone.
    form->setFormDelegate(form, {.didValidateInput = [tips](ILQInput&, bool passed, const QString& text,
                                                            LQFormValidationState) {
                              if (!passed)
                                  tips->setText(text);
                          }});
    form->setFixedWidth(320);
    return form;
}

// The title's length is where the colours meet. "启用全局快捷键" has 7 characters, so the first colour
// covers 0 to 6 and the second runs from 7 to the end of the subtitle.
template <class Choice>
Choice* inTwoColors(const QString& title, const QString& subtitle) {
    auto* const choice = new Choice;
    const auto style = LQStyle::currentStyle();
    choice->setAttributedTitle(LQAttributedString(title + subtitle)
                                   .addColor(style->CB1, 0, int(title.size()))
                                   .addColor(style->CB2, int(title.size())));
    choice->setFont(style->F14);
    return choice;
}

const GalleryPage forms("forms", [](GalleryRows& rows) {
    rows.add("Form", {makeForm({}), makeForm("13800138000")});
    rows.add("Two colours", {inTwoColors<LQCheckBox>("启用全局快捷键", " (在后台也能响应)"),
                             inTwoColors<LQRadio>("Lossless", " takes more room")});
});

} // namespace
