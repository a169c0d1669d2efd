#pragma once

#include <QImage>
#include <QWidget>

// The ground of the large players: the cover, far out of focus under a veil. It
// is blurred once for each picture and size, not at each painting.
class BlurredCover : public QWidget {
    Q_OBJECT
public:
    explicit BlurredCover(QWidget* parent);

    void setImage(const QImage& cover); // null: the veil alone, on the style's ground
    void setVeil(const QColor& color);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void makeGround();

    QImage small_;
    QColor veil_;
    QPixmap ground_; // as large as the view
};
