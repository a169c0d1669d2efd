/*
 * Collects a text and a contact in a form and sends them with one request. The form calls back
 * into this page to check a field, to report one that failed and to submit. submit() turns the
 * fields into parameters, and the answer either closes the window or leaves it open for another
 * try. submitting_ is set from the submission until the answer or the error, so only one request
 * of a page is under way at a time.
 */
#include "LQFeedbackVC.h"

#include "Base/Environment/LQEnvironment.h"
#include "Gateway/LQHTTPManager.h"
#include "Widgets/Form/LQErrorTipsLabel.h"
#include "Widgets/Form/LQForm.h"
#include "Widgets/Form/LQFormUtils.h"
#include "Widgets/Form/LQInput.h"
#include "Widgets/Form/LQSubmitButton.h"
#include "Widgets/Form/LQTextView.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Window/LQModalWindow.h"

#include <QPointer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

LQFeedbackVC::LQFeedbackVC() : LQTrackedPage(this), form_(new LQForm), tipsLabel_(new LQErrorTipsLabel) {
    setWindowTitle(u"意见反馈"_s);
    auto* const content = new LQTextView;
    content->setName(u"content"_s);
    content->setPlaceholder(u"请描述你的问题或建议"_s);
    content->setAccessibleName(u"问题或建议"_s);
    content->setRequired(true);
    content->setRequiredTips(u"请输入反馈内容"_s);
    // Tab goes on to the contact field instead of into the text.
    content->setTabChangesFocus(true);
    auto* const account = new LQInput;
    account->setName(u"account"_s);
    account->setPlaceholder(u"邮箱或手机号码"_s);
    account->setAccessibleName(u"邮箱或手机号码"_s);
    account->setRequired(true);
    account->setRequiredTips(u"请输入联系方式"_s);

    auto* const fields = new QVBoxLayout(form_);
    fields->setContentsMargins(0, 0, 0, 0);
    fields->setSpacing(12);
    fields->addWidget(content, 1);
    fields->addWidget(account);
    fields->addWidget(tipsLabel_);
    fields->addWidget(new LQSubmitButton(u"提交"_s));
    auto* const place = new QVBoxLayout(this);
    place->setContentsMargins(40, 76, 40, 32);
    place->addWidget(form_);
    resize(440, 400);
    // Focus given to the page lands in the text field; showModalWindow() relies on this.
    setFocusProxy(content);

    form_->setFormDelegate(
        this, {.formDidSubmit = [this] { submit(); },
               .validateInput =
                   [](ILQInput& input, QString& tips, LQFormValidationState state) {
                       // The contact's format is checked on submission only, so an address that is
                       // still being typed isn't called wrong.
                       if (state == LQFormValidationStateSubmit && input.name() == "account"_L1)
                           tips = tipsForAccount(input.value().toString().trimmed());
                       // A field passes when tips is empty. For the content field nothing is added
                       // to it here.
                       return tips.isEmpty();
                   },
               .didValidateInput =
                   [this](ILQInput&, bool passed, const QString& tips, LQFormValidationState state) {
                       if (!passed && state == LQFormValidationStateSubmit)
                           tipsLabel_->setText(tips);
                   }});
}

void LQFeedbackVC::showModalWindow() {
    LQModalWindow window;
    auto* const feedback = new LQFeedbackVC;
    window.setContentView(feedback);
    // Focus is set before show(), which doesn't return until the window is closed.
    feedback->setFocus();
    window.show();
}

QString LQFeedbackVC::tipsForAccount(const QString& account) {
    // The @ alone decides which format is tried: "a@" is judged as a mail address, "12a" as a
    // telephone number.
    if (account.contains(u'@'))
        return LQFormUtils::isEmail(account) ? QString() : u"邮箱格式错误"_s;
    return LQFormUtils::isNumber(account) ? QString() : u"手机号码格式错误"_s;
}

void LQFeedbackVC::submit() {
    // A second submission before the answer is dropped. Both callbacks below reset the flag, or no
    // further try would be possible.
    if (std::exchange(submitting_, true))
        return;
    tipsLabel_->setText({});
    QVariantMap parameters = form_->params();
    const QString account = parameters[u"account"_s].toString().trimmed();
    // The same test for @ as in tipsForAccount() picks the key, so the two have to change
    // together.
    parameters[account.contains(u'@') ? u"mail"_s : u"phoneNumber"_s] = account;
    parameters[u"platformType"_s] = u"mac"_s;
    parameters[u"_appVersion"_s] = LQEnvironment::environment().appVersion();
    // The window may be closed before the answer is there.
    const QPointer<LQFeedbackVC> self(this);
    LQHTTPManager::manager().GET(
        u"wexo.nimbara.social.feedbackservice.send"_s, parameters,
        [self](const QVariant& data) {
            // An answer without a status reads as false and counts as not sent; the window then
            // stays open with what was typed.
            const bool sent = data.toMap()[u"status"_s].toBool();
            if (self) {
                self->submitting_ = false;
                if (sent)
                    self->window()->close();
            }
            // The toast doesn't need the page, so the result is told even when the window is gone.
            // An error below has only the page's label to appear in.
            LQToast::show(sent ? u"提交成功"_s : u"提交失败，请稍候再试"_s);
        },
        [self](const LQError& error) {
            if (!self)
                return;
            self->submitting_ = false;
            self->tipsLabel_->setText(error.message);
        });
}

QString LQFeedbackVC::trk_pageName() const {
    return u"feedback"_s;
}
