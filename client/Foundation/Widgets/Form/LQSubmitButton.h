#pragma once

#include "Widgets/Button/LQStyledButtons.h"

// The button that a form finds, wires to its submit() and enables while it is valid.
class LQSubmitButton : public LQPrimaryButton {
    Q_OBJECT
public:
    explicit LQSubmitButton(const QString& title = {}, QWidget* parent = nullptr);
};
