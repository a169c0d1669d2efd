#pragma once

#include "Widgets/Style/LQStyledView.h"

// A box with a background, rounded corners and a border, all optional.
class LQView : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    explicit LQView(QWidget* parent = nullptr);

    QColor backgroundColor() const { return background_; }
    void setBackgroundColor(const QColor& color);
    QString backgroundStyle() const { return styleKey_; }
    // The current style's colour for the key, looked up now; it doesn't follow the style.
    void setBackgroundStyle(const QString& key);
    double cornerRadius() const { return radius_; }
    void setCornerRadius(double points);
    void setBorder(double width, const QColor& color);

    // Whether a press here drags a window that moves by its background.
    virtual bool mouseDownCanMoveWindow() const { return false; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QColor background_;
    QString styleKey_;
    double radius_ = 0;
    double borderWidth_ = 0;
    QColor borderColor_;
};

// Panels in the style's first and second panel colour.
class LQPrimaryBackgroundView : public LQView {
    Q_OBJECT
public:
    using LQView::LQView;
    virtual QColor prefersBackgroundColor() const;
    void viewDidChangeStyle() override;
    bool mouseDownCanMoveWindow() const override { return true; }
};

class LQSecondaryBackgroundView : public LQPrimaryBackgroundView {
    Q_OBJECT
public:
    using LQPrimaryBackgroundView::LQPrimaryBackgroundView;
    QColor prefersBackgroundColor() const override;
};
