#pragma once

#include <QLineEdit>

// A plain text field, always in black on a light, rounded background of its own.
class LQTextField : public QLineEdit {
    Q_OBJECT
public:
    explicit LQTextField(QWidget* parent = nullptr);

    // Invalid: the desktop's own field.
    void setBgColor(const QColor& color);
    void setCornerRadius(double radius);

protected:
    void paintEvent(QPaintEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    QColor bgColor_;
    double cornerRadius_ = 0;
};
