#pragma once

#include "Widgets/Style/LQStyledView.h"

#include <QImage>
#include <QVariantAnimation>
#include <functional>

// A picture, usually fetched by URL in the size that the view needs. The
// picture shown before stays until the next one has come, which then fades in.
class LQImageView : public QWidget, public LQStyledView {
    Q_OBJECT
    Q_PROPERTY(bool highlighted MEMBER highlighted WRITE setHighlighted)
public:
    enum Scaling { ScaleDown, ScaleToFit, ScaleToFill, ScaleNone };

    explicit LQImageView(QWidget* parent = nullptr);
    explicit LQImageView(const QImage& image, QWidget* parent = nullptr);

    QImage image() const { return plainImage; }
    void setImage(const QImage& image);
    void setImage(const QImage& image, bool animated);
    // Shown while there's nothing else.
    void setPlaceholderImage(const QImage& image);
    void setHighlightedImage(const QImage& image);
    void setHighlighted(bool highlighted);

    QString imageUrl() const { return url; }
    // A null text cancels the load and empties the view.
    void setImageUrl(const QString& url);
    // The size in points at which pictures are asked for; the view's own, taken
    // at the first load, unless set.
    QSizeF imageSize() const { return requestSize; }
    void setImageSize(QSizeF size) { requestSize = size; }
    // Called after each load, with a null picture when it failed.
    void setImageDidLoadBlock(std::function<void(const QImage&)> block) { didLoad = std::move(block); }
    void setAnimated(bool value) { animated = value; }

    void setImageScaling(Scaling scaling);
    // Fully rounded ends: a circle when square. Goes before the corner level.
    void setRounded(bool rounded);
    // Corners of 2 points a level.
    void setCornerLevel(int level);
    void setBackgroundColor(const QColor& color);
    void setOverlayColor(const QColor& color);
    // The picture's shape in one colour; ignored while not enabled.
    void setTintColor(const QColor& color);
    void setTintEnabled(bool enabled) { tintEnabled = enabled; }

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    void reloadImage();
    void loadIfLaidOut();
    QRectF placeOf(const QImage& image) const;

    QImage plainImage;
    QImage previousImage; // fading out
    QImage placeholder;
    QImage highlightedImage;
    QString url;
    QSizeF requestSize{0, 0};
    std::function<void(const QImage&)> didLoad;
    QColor background, overlay, tint;
    Scaling scaling = ScaleDown;
    int cornerLevel = 0;
    bool rounded = false;
    bool highlighted = false;
    bool animated = true;
    bool tintEnabled = true;
    bool loadsOnLayout = false;
    QVariantAnimation fade;
};

// Runs its signal on the press, once for each. The value tells several apart.
class LQClickImage : public LQImageView {
    Q_OBJECT
public:
    using LQImageView::LQImageView;
    quint64 value = 0;

signals:
    void imageClicked(LQClickImage* image);

protected:
    void mousePressEvent(QMouseEvent* event) override;
};
