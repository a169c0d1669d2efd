#include "LQSubmitButton.h"

#include "Widgets/Style/LQStyle.h"

LQSubmitButton::LQSubmitButton(const QString& title, QWidget* parent) : LQPrimaryButton(title, parent) {
    setFont(LQStyle::currentStyle()->F16);
}
