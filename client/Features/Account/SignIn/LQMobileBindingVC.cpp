/*
 * Lays out a number and a code field from the base page's parts, and binds the number when the
 * form is submitted. The code is verified first, and bindMobile is called from the callback of
 * that step.
 */
#include "LQMobileBindingVC.h"

#include "Widgets/HUD/LQToast.h"
#include "Widgets/Label/LQStyledLabels.h"

using namespace Qt::StringLiterals;

LQMobileBindingVC::LQMobileBindingVC() {
    setWindowTitle(u"绑定手机号"_s);
    rows().setContentsMargins(40, 72, 40, 32);
    auto* const reason = new LQSecondaryLabel(u"根据规定，绑定手机号后才能继续使用这项功能"_s);
    reason->setWordWrap(true);
    reason->setAlignment(Qt::AlignCenter);
    rows().addWidget(reason);
    rows().addSpacing(20);
    addMobileField();
    addCodeField();
    addSubmitButton(u"绑定"_s);
    resize(360, 320);
}

void LQMobileBindingVC::submitted() {
    // What was verified, whatever is typed meanwhile.
    verifyCode([this, of = mobile(), verified = code()] {
        repo_.bindMobile(of.number, of.country, verified, [this](bool bound, const auto& error) {
            // The service can refuse without an error, in which case the general text is shown.
            // The window stays open for another try.
            if (!bound)
                return showErrorTips(error ? error->message : u"绑定失败，请稍候再试"_s);
            window()->close();
            LQToast::show(u"绑定成功"_s);
        });
    });
}
