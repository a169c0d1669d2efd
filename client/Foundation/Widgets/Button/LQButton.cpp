#include "LQButton.h"

#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

#include <QKeyEvent>
#include <QPainter>
#include <cmath>

namespace {

// The style's hover colour is black: on dark grounds only its opposite is seen.
QColor hoverOverlay(double strength) {
    const auto style = LQStyle::currentStyle();
    QColor color = style->hoverColor;
    if (style->isNight)
        color = QColor(255 - color.red(), 255 - color.green(), 255 - color.blue(), color.alpha());
    color.setAlphaF(float(color.alphaF() * strength));
    return color;
}

bool isSeen(const QColor& color) {
    return color.isValid() && color.alpha() > 0;
}

} // namespace

LQButton::LQButton(QWidget* parent) : LQButton(QString(), parent) {}

LQButton::LQButton(const QString& title, QWidget* parent) : QAbstractButton(parent) {
    setText(title);
    setFont(LQStyle::currentStyle()->F12);
    setFocusPolicy(Qt::TabFocus);
    setCursor(Qt::PointingHandCursor);
    hoverFade.setDuration(350);
    hoverFade.setEasingCurve(QEasingCurve::InOutQuad);
    hoverFade.setStartValue(0.0);
    hoverFade.setEndValue(1.0);
    connect(&hoverFade, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
}

void LQButton::assign(QColor& field, const QColor& color) {
    if (field == color)
        return;
    field = color;
    update();
}

void LQButton::setImage(const QImage& image) {
    const bool resized = image.deviceIndependentSize() != restingImage.deviceIndependentSize();
    restingImage = image;
    if (resized)
        updateGeometry();
    update();
}

void LQButton::setHoverImage(const QImage& image) {
    hoverImage = image;
    update();
}

void LQButton::setAlternateImage(const QImage& image) {
    alternateImage = image;
    update();
}

void LQButton::setOn(bool on) {
    setCheckable(true); // so that assistive tools tell the state
    setChecked(on);
}

void LQButton::setTitleColor(const QColor& color) {
    markCustomized("titleColor");
    assign(titleColors.normal, color);
}

void LQButton::setHighlightedTitleColor(const QColor& color) {
    assign(titleColors.highlighted, color);
}

void LQButton::setDisabledTitleColor(const QColor& color) {
    assign(titleColors.disabled, color);
}

void LQButton::setHoverTitleColor(const QColor& color) {
    assign(titleColors.hover, color);
}

void LQButton::setBackgroundColor(const QColor& color) {
    markCustomized("backgroundColor");
    assign(backgroundColors.normal, color);
}

void LQButton::setHighlightedBackgroundColor(const QColor& color) {
    assign(backgroundColors.highlighted, color);
}

void LQButton::setDisabledBackgroundColor(const QColor& color) {
    assign(backgroundColors.disabled, color);
}

void LQButton::setCornerRadius(double points) {
    radius = points;
    update();
}

void LQButton::setTitleStyle(const QString& name) {
    LQTextStyle::apply(name, *this, &LQButton::setTitleColor);
}

void LQButton::setHoverTitleColorName(const QString& key) {
    setHoverTitleColor(LQStyle::currentStyle()->colorForKey(key));
}

void LQButton::setImageHugTitleSpacing(double points) {
    spacing = points;
    updateGeometry();
    update();
}

void LQButton::setImagePosition(ImagePosition value) {
    position = value;
    updateGeometry();
    update();
}

void LQButton::setAlignment(Qt::Alignment alignment) {
    titleAlignment = alignment | Qt::AlignVCenter;
    update();
}

QColor LQButton::currentTitleColor() const {
    if (!isEnabled())
        return titleColors.disabled;
    if (isDown())
        return titleColors.highlighted;
    return hovered && titleColors.hover.isValid() ? titleColors.hover : titleColors.normal;
}

QColor LQButton::currentBackgroundColor() const {
    const QColor& own = !isEnabled() ? backgroundColors.disabled : backgroundColors.highlighted;
    return (!isEnabled() || isDown()) && own.isValid() ? own : backgroundColors.normal;
}

bool LQButton::dimsBackgroundColorWhenHover() const {
    return isEnabled() && isSeen(currentBackgroundColor());
}

QImage LQButton::currentImage() const {
    // A click has to show at once, with the pointer still there.
    if (isOn() && !alternateImage.isNull())
        return alternateImage;
    return hovered && isEnabled() && !hoverImage.isNull() ? hoverImage : restingImage;
}

QSize LQButton::sizeHint() const {
    ensurePolished();
    const QSizeF picture = LQImageUtils::sizeInPoints(restingImage);
    if (position == ImageOnly)
        return picture.toSize();
    const QSizeF title(text().isEmpty() ? 0 : std::ceil(QFontMetricsF(font()).horizontalAdvance(text())),
                       QFontMetricsF(font()).height());
    const double gap = picture.isEmpty() || text().isEmpty() ? 0 : (spacing > 0 ? spacing : 4);
    if (position == ImageAbove)
        return QSizeF(std::max(picture.width(), title.width()), picture.height() + gap + title.height())
            .toSize();
    return QSizeF(picture.width() + gap + title.width(), std::max(picture.height(), title.height())).toSize();
}

void LQButton::paintBackground(QPainter& painter) const {
    const QColor background = currentBackgroundColor();
    if (!isSeen(background))
        return;
    painter.setBrush(background);
    painter.drawRoundedRect(rect(), radius, radius);
    // A press shows at once, also where no colour of its own says so.
    const double strength = isDown() ? 2 : hoverFade.currentValue().toDouble();
    if (strength > 0 && isEnabled()) {
        painter.setBrush(hoverOverlay(strength));
        painter.drawRoundedRect(rect(), radius, radius);
    }
}

LQButton::Parts LQButton::layOutParts(QSizeF picture, const QString& title) const {
    const QFontMetricsF metrics(font());
    const double gap = picture.isEmpty() || title.isEmpty() ? 0 : (spacing > 0 ? spacing : 4);
    Parts parts{{{}, picture}, rect()};
    if (position == ImageAbove && !title.isEmpty()) {
        const double top = (height() - picture.height() - gap - metrics.height()) / 2;
        parts.picture.moveTopLeft({(width() - picture.width()) / 2, top});
        parts.title = QRectF(0, parts.picture.bottom() + gap, width(), metrics.height());
    } else {
        // A cut title keeps off the edges of its background.
        const double margin = isSeen(currentBackgroundColor()) ? 8 : 0;
        const double room = width() - picture.width() - gap;
        const double titleWidth =
            std::min(std::ceil(metrics.horizontalAdvance(title)), std::max(room - 2 * margin, 0.0));
        double left = (room - titleWidth) / 2;
        if (titleAlignment & Qt::AlignLeft)
            left = margin;
        else if (titleAlignment & Qt::AlignRight)
            left = room - titleWidth - margin;
        parts.picture.moveTopLeft({left, (height() - picture.height()) / 2});
        parts.title = QRectF(left + picture.width() + gap, 0, titleWidth, height());
    }
    // Whole device pixels keep the icon's edges sharp.
    const double scale = devicePixelRatioF();
    const QPointF corner = parts.picture.topLeft() * scale;
    parts.picture.moveTopLeft(QPointF(std::round(corner.x()), std::round(corner.y())) / scale);
    return parts;
}

void LQButton::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setPen(Qt::NoPen);
    paintBackground(painter);
    if (isDown() && !isSeen(currentBackgroundColor()))
        painter.setOpacity(0.6);

    const QImage picture = currentImage();
    const QString title = position == ImageOnly ? QString() : text();
    const Parts parts = layOutParts(LQImageUtils::sizeInPoints(picture), title);
    if (!picture.isNull())
        painter.drawImage(parts.picture, picture);
    if (!title.isEmpty()) {
        const QColor color = currentTitleColor();
        painter.setPen(color.isValid() ? color : palette().color(QPalette::WindowText));
        painter.drawText(parts.title, int(titleAlignment | Qt::AlignVCenter | Qt::TextSingleLine),
                         QFontMetricsF(font()).elidedText(title, Qt::ElideRight, parts.title.width() + 1));
    }
    painter.setOpacity(1);
    LQDrawFocusRing(painter, this, rect(), radius > 0 ? radius : 4);
}

void LQButton::fadeHover(bool in) {
    hoverFade.setDirection(in ? QAbstractAnimation::Forward : QAbstractAnimation::Backward);
    if (hoverFade.state() != QAbstractAnimation::Running)
        hoverFade.start();
}

void LQButton::enterEvent(QEnterEvent* event) {
    QAbstractButton::enterEvent(event);
    hovered = true;
    if (dimsBackgroundColorWhenHover())
        fadeHover(true);
    update();
}

void LQButton::leaveEvent(QEvent* event) {
    QAbstractButton::leaveEvent(event);
    hovered = false;
    if (hoverFade.currentValue().toDouble() > 0 || hoverFade.state() == QAbstractAnimation::Running)
        fadeHover(false);
    update();
}

void LQButton::changeEvent(QEvent* event) {
    QAbstractButton::changeEvent(event);
    if (event->type() == QEvent::EnabledChange)
        setCursor(isEnabled() ? Qt::PointingHandCursor : Qt::ArrowCursor);
}

void LQButton::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        click();
    else
        QAbstractButton::keyPressEvent(event);
}
