#pragma once

#include "LQLoginRepo.h"
#include "Widgets/Form/LQForm.h"

class LQErrorTipsLabel;
class LQInput;
class QVBoxLayout;

// A page of the sign-in windows: a form whose fields lie below each other, each
// with room beneath it for what is wrong with it.
class LQSignInPage : public LQForm {
    Q_OBJECT
public:
    void showErrorTips(const QString& text, const QWidget* field = nullptr); // null: the last one
    void showError(const LQError& error) { showErrorTips(error.message); }
    void clearErrorTips();

signals:
    void wentBack();

protected:
    explicit LQSignInPage(const QString& title = {});

    virtual void submitted() = 0;
    // An input's own rule, beside the required ones; what to tell when it doesn't pass.
    virtual QString problemOf(const LQInput&) const { return {}; }
    virtual void validated(const LQInput&, bool /*passed*/) {}

    void showEvent(QShowEvent* event) override;
    // Tab leads on to what stands around the form.
    bool focusNextPrevChild(bool next) override { return QWidget::focusNextPrevChild(next); }

    void addField(LQInput* input, QWidget* beside = nullptr);
    void addSubmitButton(const QString& title);
    void addBackButton(const QString& title);
    QVBoxLayout& rows() { return *rows_; }
    // Signs in with the token that the page has got: the window closes, or the page says why not.
    void signInWithToken(const LQHTTPAuthToken& token);

private:
    struct Field {
        QWidget* input;
        LQErrorTipsLabel* tips;
    };

    QVBoxLayout* rows_;
    QList<Field> fields_;
};
