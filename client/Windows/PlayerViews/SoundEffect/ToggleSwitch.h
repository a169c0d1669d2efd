#pragma once

#include "Widgets/Style/LQStyledView.h"

#include <QAbstractButton>
#include <QVariantAnimation>

// On or off, with a knob that slides across. Signals are QAbstractButton's.
class ToggleSwitch : public QAbstractButton, public LQStyledView {
    Q_OBJECT
public:
    explicit ToggleSwitch(QWidget* parent = nullptr);

    QSize sizeHint() const override { return {40, 22}; }
    void viewDidChangeStyle() override { update(); }

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QVariantAnimation slide_;
};
