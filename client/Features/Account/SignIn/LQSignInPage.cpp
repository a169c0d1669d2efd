#include "LQSignInPage.h"

#include "Account/LQAccount.h"
#include "Widgets/Form/LQErrorTipsLabel.h"
#include "Widgets/Form/LQInput.h"
#include "Widgets/Form/LQSubmitButton.h"
#include "Widgets/Label/LQStyledLabels.h"

#include <QHBoxLayout>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {
constexpr int tipsHeight = 28;
}

LQSignInPage::LQSignInPage(const QString& title) : rows_(new QVBoxLayout(this)) {
    rows_->setContentsMargins({});
    rows_->setSpacing(0);
    rows_->setAlignment(Qt::AlignTop);
    if (!title.isEmpty()) {
        auto* const label = new LQPrimaryLabel(title);
        label->setTextStyle(u"FB16"_s);
        label->setAlignment(Qt::AlignCenter);
        rows_->addWidget(label);
        rows_->addSpacing(24);
    }
    setFormDelegate(
        this, {.formDidSubmit =
                   [this] {
                       clearErrorTips();
                       submitted();
                   },
               .validateInput =
                   [this](ILQInput& input, QString& tips, LQFormValidationState) {
                       const auto* const line = qobject_cast<const LQInput*>(input.inputView());
                       tips = line ? problemOf(*line) : QString();
                       return tips.isEmpty();
                   },
               .didValidateInput =
                   [this](ILQInput& input, bool passed, const QString& tips, LQFormValidationState state) {
                       // An untouched form isn't wrong yet, nor is a field that is being typed in.
                       if (state == LQFormValidationStateSubmit)
                           showErrorTips(passed ? QString() : tips, input.inputView());
                       else if (state == LQFormValidationStateValueChanged)
                           clearErrorTips();
                       if (const auto* const line = qobject_cast<const LQInput*>(input.inputView()))
                           validated(*line, passed);
                   }});
}

void LQSignInPage::showEvent(QShowEvent* event) {
    LQForm::showEvent(event);
    if (event->spontaneous())
        return;
    focus();
    // A remembered name gives way to the one that is typed.
    if (auto* const line = qobject_cast<QLineEdit*>(focusWidget()))
        line->selectAll();
}

void LQSignInPage::addField(LQInput* input, QWidget* beside) {
    auto* const row = new QHBoxLayout;
    row->setSpacing(8);
    row->addWidget(input);
    if (beside)
        row->addWidget(beside);
    rows_->addLayout(row);
    auto* const tips = new LQErrorTipsLabel;
    tips->setFixedHeight(tipsHeight);
    rows_->addWidget(tips);
    fields_ << Field{input, tips};
}

void LQSignInPage::addSubmitButton(const QString& title) {
    auto* const button = new LQSubmitButton(title);
    button->setFixedHeight(36);
    rows_->addWidget(button);
}

void LQSignInPage::addBackButton(const QString& title) {
    auto* const back = new LQTertiaryButton(title);
    rows_->addSpacing(8);
    rows_->addWidget(back, 0, Qt::AlignCenter);
    connect(back, &QAbstractButton::clicked, this, &LQSignInPage::wentBack);
}

void LQSignInPage::showErrorTips(const QString& text, const QWidget* field) {
    for (const Field& each : fields_) {
        if (each.input == field || (!field && &each == &fields_.last()))
            each.tips->setText(text);
    }
}

void LQSignInPage::clearErrorTips() {
    for (const Field& field : fields_)
        field.tips->setText({});
}

void LQSignInPage::signInWithToken(const LQHTTPAuthToken& token) {
    LQAccount::loginWithToken(
        token, [](const LQUser&) { LQAccount::dismissLogin(); },
        [self = QPointer(this)](const LQError& error) {
            if (self)
                self->showError(error);
        });
}
