#pragma once

#include "LQButton.h"

// Buttons in the style's colours; subclasses choose others in the two prefers functions.

// Filled with the accent: the one thing to do here.
class LQPrimaryButton : public LQButton {
    Q_OBJECT
public:
    explicit LQPrimaryButton(QWidget* parent = nullptr);
    explicit LQPrimaryButton(const QString& title, QWidget* parent = nullptr);

    virtual QColor prefersBackgroundColor() const;
    virtual QColor prefersTitleColor() const;
    void viewDidChangeStyle() override;
    QSize sizeHint() const override;
};

// Grey: the way out.
class LQSecondaryButton : public LQPrimaryButton {
    Q_OBJECT
public:
    using LQPrimaryButton::LQPrimaryButton;
    QColor prefersBackgroundColor() const override;
    QColor prefersTitleColor() const override;
};

// Flat; its picture follows the title's colour unless told otherwise.
class LQTertiaryButton : public LQPrimaryButton {
    Q_OBJECT
public:
    using LQPrimaryButton::LQPrimaryButton;
    void setTintsImageWithThemeColor(bool tints);
    QColor prefersBackgroundColor() const override;
    QColor prefersTitleColor() const override;
    void viewDidChangeStyle() override;

protected:
    QImage currentImage() const override;

private:
    bool tintsImage_ = true;
};
