#pragma once

#include "Widgets/Style/LQStyledView.h"

#include <QImage>
#include <QVariantAnimation>
#include <functional>

// A picture, usually fetched by URL in the size that the view needs. The
// picture shown before stays until the next one has come, which then fades in.
class LQImageView : public QWidget, public LQStyledView {
    Q_OBJECT
    Q_PROPERTY(bool highlighted MEMBER highlighted_ WRITE setHighlighted)
public:
    enum Scaling { ScaleDown, ScaleToFit, ScaleToFill, ScaleNone };

    explicit LQImageView(QWidget* parent = nullptr);
    explicit LQImageView(const QImage& image, QWidget* parent = nullptr);

    QImage image() const { return plainImage_; }
    void setImage(const QImage& image);
    void setImage(const QImage& image, bool animated);
    // Shown while there's nothing else.
    void setPlaceholderImage(const QImage& image);
    void setHighlightedImage(const QImage& image);
    void setHighlighted(bool highlighted);

    QString imageUrl() const { return url_; }
    // A null text cancels the load and empties the view.
    void setImageUrl(const QString& url);
    // The size in points at which pictures are asked for; the view's own, taken
    // at the first load, unless set.
    QSizeF imageSize() const { return requestSize_; }
    void setImageSize(QSizeF size) { requestSize_ = size; }
    // Called after each load, with a null picture when it failed.
    void setImageDidLoadBlock(std::function<void(const QImage&)> block) { didLoad_ = std::move(block); }
    void setAnimated(bool value) { animated_ = value; }

    void setImageScaling(Scaling scaling);
    // Fully rounded ends: a circle when square. Goes before the corner level.
    void setRounded(bool rounded);
    // Corners of 2 points a level.
    void setCornerLevel(int level);
    void setBackgroundColor(const QColor& color);
    void setOverlayColor(const QColor& color);
    // The picture's shape in one colour; ignored while not enabled.
    void setTintColor(const QColor& color);
    void setTintEnabled(bool enabled) { tintEnabled_ = enabled; }

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    void reloadImage();
    void loadIfLaidOut();
    void loadForTodaysScreens();
    QRectF placeOf(const QImage& image) const;

    QImage plainImage_;
    QImage previousImage_; // fading out
    QImage placeholder_;
    QImage highlightedImage_;
    QString url_;
    QSizeF requestSize_{0, 0};
    double loadedScale_ = 0; // of the screens that the loaded picture was asked for; 0: none is loaded
    std::function<void(const QImage&)> didLoad_;
    QColor background_, overlay_, tint_;
    Scaling scaling_ = ScaleDown;
    int cornerLevel_ = 0;
    bool rounded_ = false;
    bool highlighted_ = false;
    bool animated_ = true;
    bool tintEnabled_ = true;
    bool loadsOnLayout_ = false;
    QVariantAnimation fade_;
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
