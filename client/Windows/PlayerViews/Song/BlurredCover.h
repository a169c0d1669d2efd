#pragma once

#include <QImage>
#include <QVariantAnimation>
#include <QWidget>

// The ground of the large players: the cover, far out of focus under a veil. It
// is blurred once for each picture and size, not at each painting.
class BlurredCover : public QWidget {
    Q_OBJECT
public:
    explicit BlurredCover(QWidget* parent);

    // Fades over, with the covers in front of it. Null: the veil alone, on the style's ground.
    void setImage(const QImage& cover);
    void setVeil(const QColor& color);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void makeGround();

    QImage small_;
    QColor veil_;
    QPixmap ground_; // as large as the view
    QPixmap previousGround_;
    QVariantAnimation fade_;
};
