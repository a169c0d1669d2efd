#pragma once

#include "Widgets/Style/LQStyledView.h"

#include <QComboBox>
#include <QImage>

// The client's drop-down list. Items, selection and signals are QComboBox's;
// connect to activated() for the user's choices.
class LQPopUpButton : public QComboBox, public LQStyledView {
    Q_OBJECT
public:
    explicit LQPopUpButton(QWidget* parent = nullptr);

    // What the button itself shows for each item; items beyond show their own title.
    void setSelectedTitles(const QStringList& titles);
    QString titleOfSelectedItem() const;
    // A line of one pixel; 0 takes it away.
    void setBorderWidth(double width);
    void setCornerRadius(double points);
    // Invalid and null: the style's.
    void setBorderColor(const QColor& color);
    void setArrowImage(const QImage& image);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    void showPopup() override;
    void viewDidChangeStyle() override { update(); }

protected:
    void paintEvent(QPaintEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    QStringList selectedTitles_;
    double borderWidth_ = 1;
    double cornerRadius_ = 2;
    QColor borderColor_;
    QImage arrowImage_;
};
