#pragma once

#include "Base/Utils/LQDelegateSlot.h"
#include "ILQInput.h"

#include <QPointer>
#include <QVariantMap>
#include <QWidget>
#include <vector>

class LQForm;
class LQSubmitButton;
class QButtonGroup;

enum LQFormValidationState : quint64 {
    LQFormValidationStateInitial = 0,      // the form has just found the input
    LQFormValidationStateValueChanged = 1, // its value has changed
    LQFormValidationStateSubmit = 2,       // the form is being submitted
};

// What a form's owner adds. Everything is optional.
struct LQFormDelegate {
    // Every input has passed; take params().
    std::function<void()> formDidSubmit = {};
    // The owner's own rule: whether the input passes, and what to tell if not.
    // Not asked about a required input that is empty.
    std::function<bool(ILQInput& input, QString& tips, LQFormValidationState state)> validateInput = {};
    // After each check: the place to show the tips or to take them away.
    std::function<void(ILQInput& input, bool passed, const QString& tips, LQFormValidationState state)>
        didValidateInput = {};
    std::function<void()> formDidInvalidChanged = {};
};

// Holds inputs and one LQSubmitButton, at any depth. Each time the form shows
// it looks for them anew; an input added later waits for that. The button is
// enabled while every input passes. Return submits, Tab goes round all that the
// form holds, radios of one name exclude each other.
class LQForm : public QWidget {
    Q_OBJECT
public:
    explicit LQForm(QWidget* parent = nullptr);
    ~LQForm() override;

    void setFormDelegate(const QObject* owner, LQFormDelegate functions);

    // Parameters that are always sent along; inputs of the same name replace them.
    void setHiddenParams(const QVariantMap& params) { hidden_ = params; }
    const QVariantMap& hiddenParams() const { return hidden_; }
    // The values by name: dates as whole seconds since 1970; radios and
    // inputs that are off or empty are left out.
    QVariantMap params() const;

    bool isInvalid() const { return invalid_; }
    bool validateInput(ILQInput& input, LQFormValidationState state);
    // Does nothing while the form is invalid. Stops at the first input that fails.
    void submit();
    // Puts the keyboard into the input last edited, or the first.
    void focus();

    // A form with a colour keeps the mouse from what lies behind it.
    void setBackgroundColor(const QColor& color);
    const QColor& backgroundColor() const { return background_; }

protected:
    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    struct Input {
        QPointer<QWidget> view;
        ILQInput* input;
    };

    void findInputs();
    void findInputsIn(QWidget& view);
    Input* inputOf(const QObject* view);
    int focusedInput() const;
    void inputChanged(const QObject* view);
    void updateInvalid();

    LQDelegateSlot<LQFormDelegate> delegate_;
    std::vector<Input> inputs_;
    QPointer<LQSubmitButton> submitButton_;
    std::vector<std::unique_ptr<QButtonGroup>> radioGroups_;
    std::vector<const ILQInput*> invalidInputs_;
    bool invalid_ = false;
    QPointer<QWidget> presentedInput_; // the one edited last
    QVariantMap hidden_;
    QColor background_;
};
