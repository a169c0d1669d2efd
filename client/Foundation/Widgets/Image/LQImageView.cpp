#include "LQImageView.h"

#include "Base/Utils/LQURLUtils.h"
#include "LQImageLoader.h"
#include "LQImageUtils.h"

#include <QMouseEvent>
#include <QPainter>
#include <cmath>

LQImageView::LQImageView(QWidget* parent) : LQImageView(QImage(), parent) {}

LQImageView::LQImageView(const QImage& image, QWidget* parent) : QWidget(parent), plainImage(image) {
    fade.setDuration(350);
    fade.setEasingCurve(QEasingCurve::InOutQuad);
    fade.setStartValue(0.0);
    fade.setEndValue(1.0);
    connect(&fade, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
    connect(&fade, &QVariantAnimation::finished, this, [this] { previousImage = {}; });
}

void LQImageView::setImage(const QImage& image) {
    fade.stop();
    previousImage = {};
    const bool resized = image.deviceIndependentSize() != plainImage.deviceIndependentSize();
    plainImage = image;
    if (resized)
        updateGeometry();
    update();
}

void LQImageView::setImage(const QImage& image, bool fades) {
    const QImage before = plainImage;
    setImage(image);
    if (!fades || !isVisible())
        return;
    previousImage = before;
    fade.start();
}

void LQImageView::setPlaceholderImage(const QImage& image) {
    placeholder = image;
    if (plainImage.isNull())
        setImage(image);
}

void LQImageView::setHighlightedImage(const QImage& image) {
    highlightedImage = image;
    update();
}

void LQImageView::setHighlighted(bool value) {
    highlighted = value;
    update();
}

void LQImageView::setImageUrl(const QString& value) {
    url = value;
    loadsOnLayout = requestSize.isNull();
    if (loadsOnLayout)
        loadIfLaidOut();
    else
        reloadImage();
}

// Before it is shown, a view's size says nothing yet.
void LQImageView::loadIfLaidOut() {
    if (!loadsOnLayout || !isVisible() || size().isEmpty())
        return;
    loadsOnLayout = false;
    requestSize = size();
    reloadImage();
}

void LQImageView::reloadImage() {
    auto& loader = LQImageLoader::sharedInstance();
    if (url.isEmpty()) {
        loader.cancel(this);
        setImage({});
        return;
    }
    if (plainImage.isNull())
        setImage(placeholder);
    const QUrl request = LQURLUtils::URLWithUnicodeString(
        LQURLUtils::stringByClipUrl(url, requestSize, LQImageUtils::screenScale()));
    const QImage known = loader.cachedImage(request);
    if (!known.isNull())
        setImage(known);
    loader.load(this, request, [this, shown = !known.isNull()](const QImage& image) {
        if (!shown)
            setImage(image, animated);
        if (didLoad)
            didLoad(image);
    });
}

void LQImageView::setImageScaling(Scaling value) {
    scaling = value;
    update();
}

void LQImageView::setRounded(bool value) {
    rounded = value;
    update();
}

void LQImageView::setCornerLevel(int level) {
    cornerLevel = level;
    update();
}

void LQImageView::setBackgroundColor(const QColor& color) {
    background = color;
    update();
}

void LQImageView::setOverlayColor(const QColor& color) {
    overlay = color;
    update();
}

void LQImageView::setTintColor(const QColor& color) {
    if (!tintEnabled)
        return;
    tint = color;
    update();
}

QSize LQImageView::sizeHint() const {
    return LQImageUtils::sizeInPoints(plainImage).toSize();
}

QRectF LQImageView::placeOf(const QImage& image) const {
    QSizeF size = LQImageUtils::sizeInPoints(image);
    const bool tooLarge = size.width() > width() || size.height() > height();
    if (scaling == ScaleToFill)
        size.scale(this->size(), Qt::KeepAspectRatioByExpanding);
    else if (scaling == ScaleToFit || (scaling == ScaleDown && tooLarge))
        size.scale(this->size(), Qt::KeepAspectRatio);
    const double scale = devicePixelRatioF();
    const QPointF corner((width() - size.width()) / 2, (height() - size.height()) / 2);
    // Whole device pixels keep icons sharp.
    return {QPointF(std::round(corner.x() * scale), std::round(corner.y() * scale)) / scale, size};
}

void LQImageView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setPen(Qt::NoPen);
    const double radius = rounded ? height() / 2.0 : 2.0 * cornerLevel;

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

    fill(background);
    if (highlighted) {
        draw(highlightedImage.isNull() ? plainImage : highlightedImage, 1);
    } else {
        const bool fading = fade.state() == QAbstractAnimation::Running;
        const double progress = fading ? fade.currentValue().toDouble() : 1;
        // The old picture stays whole below the new one, or nothing would be opaque half-way.
        if (fading)
            draw(LQImageUtils::imageWithTintColor(previousImage, tint),
                 plainImage.isNull() ? 1 - progress : 1);
        draw(LQImageUtils::imageWithTintColor(plainImage, tint), progress);
    }
    fill(overlay);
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
