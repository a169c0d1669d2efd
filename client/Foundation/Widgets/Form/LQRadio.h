#pragma once

#include "ILQInput.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Style/LQStyledView.h"

#include <QCheckBox>
#include <QImage>
#include <QRadioButton>

// A picture of the state, 16 by 16, and a title after it. What LQRadio and
// LQCheckBox have in common.
template <class Button>
class LQChoice : public Button, public LQStyledView, public ILQInput {
public:
    QWidget* inputView() override { return this; }

    QImage uncheckedImage() const { return images_[0]; }
    void setUncheckedImage(const QImage& image);
    QImage checkedImage() const { return images_[1]; }
    void setCheckedImage(const QImage& image);

    // A title in which parts have formats of their own. Another text is plain.
    void setAttributedTitle(const LQAttributedString& title);
    // Invalid: the style's text colour.
    void setTitleColor(const QColor& color);
    // Font and colour by name ("F12_CB0"), of the current style.
    void setTitleStyle(const QString& name);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }
    void viewDidChangeStyle() override { this->update(); }

protected:
    LQChoice(const QString& title, QWidget* parent, const QString& unchecked, const QString& checked);
    void paintEvent(QPaintEvent* event) override;
    bool hitButton(const QPoint& point) const override { return this->rect().contains(point); }

private:
    QImage images_[2]; // unchecked, checked
    QColor titleColor_;
    LQAttributedString attributedTitle_;
};

extern template class LQChoice<QRadioButton>;
extern template class LQChoice<QCheckBox>;

// One choice of several. In a form, radios of one name exclude each other, and
// the value of the checked one is the parameter. Elsewhere the owner groups
// them with a QButtonGroup.
class LQRadio : public LQChoice<QRadioButton> {
    Q_OBJECT
    Q_PROPERTY(QImage uncheckedImage READ uncheckedImage WRITE setUncheckedImage)
public:
    explicit LQRadio(const QString& title = {}, QWidget* parent = nullptr);

    QVariant value() const override { return choice_; }
    void setValue(const QVariant& value) override { choice_ = value; }

protected:
    void nextCheckState() override;

private:
    QVariant choice_;
};

// On or off: 1 or 0 as a parameter; empty, for a required one, while it is off.
class LQCheckBox : public LQChoice<QCheckBox> {
    Q_OBJECT
    Q_PROPERTY(QImage uncheckedImage READ uncheckedImage WRITE setUncheckedImage)
public:
    explicit LQCheckBox(const QString& title = {}, QWidget* parent = nullptr);

    QVariant value() const override { return int(isChecked()); }
    void setValue(const QVariant& value) override { setChecked(value.toBool()); }
    bool isEmpty() const override { return !isChecked(); }

protected:
    void keyPressEvent(QKeyEvent* event) override;
};
