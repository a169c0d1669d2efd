#include "LQImageView.h"

#include "LQImageLoader.h"
#include "LQImageUtils.h"

#include <QMouseEvent>
#include <QPainter>
#include <cmath>

LQImageView::LQImageView(QWidget* parent) : LQImageView(QImage(), parent) {}

LQImageView::LQImageView(const QImage& image, QWidget* parent) : QWidget(parent), plainImage_(image) {
    fade_.setDuration(350);
    fade_.setEasingCurve(QEasingCurve::InOutQuad);
    fade_.setStartValue(0.0);
    fade_.setEndValue(1.0);
    connect(&fade_, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
    connect(&fade_, &QVariantAnimation::finished, this, [this] { previousImage_ = {}; });
}

void LQImageView::setImage(const QImage& image) {
    fade_.stop();
    previousImage_ = {};
    const bool resized = image.deviceIndependentSize() != plainImage_.deviceIndependentSize();
    plainImage_ = image;
    if (resized)
        updateGeometry();
    update();
}

void LQImageView::setImage(const QImage& image, bool fades) {
    const QImage before = plainImage_;
    setImage(image);
    if (!fades || !isVisible())
        return;
    previousImage_ = before;
    fade_.start();
}

void LQImageView::setPlaceholderImage(const QImage& image) {
    placeholder_ = image;
    if (plainImage_.isNull())
        setImage(image);
}

void LQImageView::setHighlightedImage(const QImage& image) {
    highlightedImage_ = image;
    update();
}

void LQImageView::setHighlighted(bool value) {
    highlighted_ = value;
    update();
}

void LQImageView::setImageUrl(const QString& value) {
    url_ = value;
    loadsOnLayout_ = requestSize_.isNull();
    if (loadsOnLayout_)
        loadIfLaidOut();
    else
        reloadImage();
}

// Before it is shown, a view's size says nothing yet.
void LQImageView::loadIfLaidOut() {
    if (!loadsOnLayout_ || !isVisible() || size().isEmpty())
        return;
    loadsOnLayout_ = false;
    requestSize_ = size();
    reloadImage();
}

void LQImageView::reloadImage() {
    auto& loader = LQImageLoader::sharedInstance();
    loadedScale_ = 0;
    if (url_.isEmpty()) {
        loader.cancel(this);
        setImage({});
        return;
    }
    if (plainImage_.isNull())
        setImage(placeholder_);
    const QUrl request = LQImageLoader::addressFor(url_, requestSize_);
    const QImage known = loader.cachedImage(request);
    if (!known.isNull())
        setImage(known);
    const double scale = LQImageUtils::screenScale();
    loader.load(this, request, [this, scale, shown = !known.isNull()](const QImage& image) {
        if (!shown)
            setImage(image.isNull() ? placeholder_ : image, animated_);
        loadedScale_ = image.isNull() ? 0 : scale;
        if (didLoad_)
            didLoad_(image);
    });
}

// Where there is none for them, the old one stays.
void LQImageView::loadForTodaysScreens() {
    if (loadedScale_ == 0 || loadedScale_ == LQImageUtils::screenScale())
        return;
    loadedScale_ = LQImageUtils::screenScale();
    LQImageLoader::sharedInstance().load(this, LQImageLoader::addressFor(url_, requestSize_),
                                         [this](const QImage& image) {
                                             if (!image.isNull())
                                                 setImage(image);
                                         });
}

void LQImageView::setImageScaling(Scaling value) {
    scaling_ = value;
    update();
}

void LQImageView::setRounded(bool value) {
    rounded_ = value;
    update();
}

void LQImageView::setCornerLevel(int level) {
    cornerLevel_ = level;
    update();
}

void LQImageView::setBackgroundColor(const QColor& color) {
    background_ = color;
    update();
}

void LQImageView::setOverlayColor(const QColor& color) {
    overlay_ = color;
    update();
}

void LQImageView::setTintColor(const QColor& color) {
    if (!tintEnabled_)
        return;
    tint_ = color;
    update();
}

QSize LQImageView::sizeHint() const {
    return LQImageUtils::sizeInPoints(plainImage_).toSize();
}

QRectF LQImageView::placeOf(const QImage& image) const {
    QSizeF size = LQImageUtils::sizeInPoints(image);
    const bool tooLarge = size.width() > width() || size.height() > height();
    if (scaling_ == ScaleToFill)
        size.scale(this->size(), Qt::KeepAspectRatioByExpanding);
    else if (scaling_ == ScaleToFit || (scaling_ == ScaleDown && tooLarge))
        size.scale(this->size(), Qt::KeepAspectRatio);
    const double scale = devicePixelRatioF();
    const QPointF corner((width() - size.width()) / 2, (height() - size.height()) / 2);
    // Whole device pixels keep icons sharp.
    return {QPointF(std::round(corner.x() * scale), std::round(corner.y() * scale)) / scale, size};
}

void LQImageView::paintEvent(QPaintEvent*) {
    loadForTodaysScreens(); // only now: a long list would load hundreds that nobody sees
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setPen(Qt::NoPen);
    const double radius = rounded_ ? height() / 2.0 : 2.0 * cornerLevel_;

    const auto fill = [&](const QColor& color) {
        if (!color.isValid())
            return;
        painter.setBrush(color);
        painter.drawRoundedRect(rect(), radius, radius);
    };
    const auto draw = [&](const QImage& image, double opacity) {
        if (image.isNull() || opacity <= 0)
            return;
        const QRectF place = placeOf(image);
        painter.setOpacity(opacity);
        if (radius > 0) {
            // As a brush the picture gets smooth corners; a clip path would leave jagged ones.
            const QSizeF natural = LQImageUtils::sizeInPoints(image);
            QBrush brush(image);
            brush.setTransform(
                QTransform::fromScale(place.width() / natural.width(), place.height() / natural.height()));
            painter.setBrush(brush);
            painter.translate(place.topLeft());
            painter.drawRoundedRect((place & QRectF(rect())).translated(-place.topLeft()), radius, radius);
            painter.resetTransform();
        } else {
            painter.drawImage(place, image);
        }
        painter.setOpacity(1);
    };

    fill(background_);
    if (highlighted_) {
        draw(LQImageUtils::forTodaysScreens(highlightedImage_.isNull() ? plainImage_ : highlightedImage_), 1);
    } else {
        const bool fading = fade_.state() == QAbstractAnimation::Running;
        const double progress = fading ? fade_.currentValue().toDouble() : 1;
        // The old picture stays whole below the new one, or nothing would be opaque half-way.
        if (fading)
            draw(LQImageUtils::imageWithTintColor(previousImage_, tint_),
                 plainImage_.isNull() ? 1 - progress : 1);
        draw(LQImageUtils::imageWithTintColor(LQImageUtils::forTodaysScreens(plainImage_), tint_), progress);
    }
    fill(overlay_);
}

void LQImageView::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    loadIfLaidOut();
}

void LQImageView::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    loadIfLaidOut();
}

void LQClickImage::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton)
        emit imageClicked(this);
    else
        event->ignore();
}
