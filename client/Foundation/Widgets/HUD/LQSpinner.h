#pragma once

#include <QColor>
#include <QVariantAnimation>
#include <QWidget>

// Says that something is going on. Turns only while it can be seen.
class LQSpinner : public QWidget {
    Q_OBJECT
public:
    explicit LQSpinner(QWidget* parent = nullptr);
    void setColor(const QColor& color);
    QSize sizeHint() const override { return {36, 36}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    QColor color_ = Qt::white;
    QVariantAnimation turn_;
};
