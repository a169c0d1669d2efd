#pragma once

#include "LQLinkLabel.h"

// Labels in the style's colours.

class LQPrimaryLabel : public LQLabel {
    Q_OBJECT
public:
    using LQLabel::LQLabel;
    void viewDidChangeStyle() override;
};

class LQSecondaryLabel : public LQLabel {
    Q_OBJECT
public:
    using LQLabel::LQLabel;
    void viewDidChangeStyle() override;
};

// Names that lead somewhere: text until the pointer comes.
class LQPrimaryLinkLabel : public LQLinkLabel {
    Q_OBJECT
public:
    explicit LQPrimaryLinkLabel(QWidget* parent = nullptr);
    explicit LQPrimaryLinkLabel(const QString& text, QWidget* parent = nullptr);
    void viewDidChangeStyle() override;
};

class LQSecondaryLinkLabel : public LQPrimaryLinkLabel {
    Q_OBJECT
public:
    using LQPrimaryLinkLabel::LQPrimaryLinkLabel;
    void viewDidChangeStyle() override;
};

// Looks like a link as long as it is one: enabled.
class LQTertiaryLinkLabel : public LQLinkLabel {
    Q_OBJECT
public:
    using LQLinkLabel::LQLinkLabel;
    void viewDidChangeStyle() override;

protected:
    QColor shownColor() const override;
};
