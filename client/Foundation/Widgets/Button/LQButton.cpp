/*
 * Draws the push button and works out which colours, picture and overlay its state calls for.
 * Setters store a value and ask for a repaint, and for a new layout where sizeHint() depends on
 * it. Pointer events set the hover flags and run an animation between 0 and 1. paintEvent() puts
 * it all together: the background with its overlay, then picture and title at the places from
 * layOutParts(), and the focus ring last.
 */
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
    // The strength scales the style's own alpha: an alpha of 0.1 becomes 0.05 halfway through the
    // fade and 0.2 during a press.
    const auto style = LQStyle::currentStyle();
    QColor color = style->hoverColor;
    if (style->isNight)
        color = QColor(255 - color.red(), 255 - color.green(), 255 - color.blue(), color.alpha());
    color.setAlphaF(float(color.alphaF() * strength));
    return color;
}

bool isSeen(const QColor& color) {
    // Both tests are needed, as an invalid QColor reports full alpha.
    return color.isValid() && color.alpha() > 0;
}

} // namespace

bool LQPressWithReturn(QAbstractButton& button, const QKeyEvent& key) {
    const bool isReturn = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    if (isReturn)
        button.click();
    return isReturn;
}

LQButton::LQButton(QWidget* parent) : LQButton(QString(), parent) {}

LQButton::LQButton(const QString& title, QWidget* parent) : QAbstractButton(parent) {
    setText(title);
    setFont(LQStyle::currentStyle()->F12);
    setFocusPolicy(Qt::TabFocus);
    setCursor(Qt::PointingHandCursor);
    // The fade runs forwards when the pointer enters and backwards when it leaves.
    // paintBackground() reads its current value, so each change has to repaint.
    hoverFade_.setDuration(350);
    hoverFade_.setEasingCurve(QEasingCurve::InOutQuad);
    hoverFade_.setStartValue(0.0);
    hoverFade_.setEndValue(1.0);
    connect(&hoverFade_, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
}

void LQButton::assign(QColor& field, const QColor& color) {
    if (field == color)
        return;
    field = color;
    update();
}

void LQButton::setImage(const QImage& image) {
    // Only the resting picture counts in sizeHint(), so a swap for one of the same size needs no
    // new layout.
    const bool resized = image.deviceIndependentSize() != restingImage_.deviceIndependentSize();
    restingImage_ = image;
    // The new picture shows even under the pointer; the hover picture returns when the pointer
    // next enters.
    showsHoverImage_ = false;
    if (resized)
        updateGeometry();
    update();
}

void LQButton::setHoverImage(const QImage& image) {
    hoverImage_ = image;
    // With the pointer already inside, the hover picture shows at once.
    showsHoverImage_ = hovered_;
    update();
}

void LQButton::setAlternateImage(const QImage& image) {
    alternateImage_ = image;
    update();
}

void LQButton::setOn(bool on) {
    // This has to come first, since Qt ignores setChecked() on a button that isn't checkable.
    // Clicks then leave the state alone because nextCheckState() does nothing.
    setCheckable(true); // so that assistive tools tell the state
    setChecked(on);
}

void LQButton::setTitleColor(const QColor& color) {
    markCustomized("titleColor");
    assign(titleColors_.normal, color);
}

void LQButton::setHighlightedTitleColor(const QColor& color) {
    assign(titleColors_.highlighted, color);
}

void LQButton::setDisabledTitleColor(const QColor& color) {
    assign(titleColors_.disabled, color);
}

void LQButton::setHoverTitleColor(const QColor& color) {
    assign(titleColors_.hover, color);
}

void LQButton::setBackgroundColor(const QColor& color) {
    markCustomized("backgroundColor");
    assign(backgroundColors_.normal, color);
}

void LQButton::setHighlightedBackgroundColor(const QColor& color) {
    assign(backgroundColors_.highlighted, color);
}

void LQButton::setDisabledBackgroundColor(const QColor& color) {
    assign(backgroundColors_.disabled, color);
}

void LQButton::setCornerRadius(double points) {
    radius_ = points;
    update();
}

void LQButton::setTitleStyle(const QString& name) {
    LQTextStyle::apply(name, *this, &LQButton::setTitleColor);
}

void LQButton::setHoverTitleColorName(const QString& key) {
    setHoverTitleColor(LQStyle::currentStyle()->colorForKey(key));
}

void LQButton::setImageHugTitleSpacing(double points) {
    spacing_ = points;
    updateGeometry();
    update();
}

void LQButton::setImagePosition(ImagePosition value) {
    position_ = value;
    updateGeometry();
    update();
}

void LQButton::setAlignment(Qt::Alignment alignment) {
    titleAlignment_ = alignment | Qt::AlignVCenter;
    update();
}

// Only a missing hover colour falls back to the normal one. Disabled and pressed can return an
// invalid colour, which paintEvent() replaces with the palette's text colour.
QColor LQButton::currentTitleColor() const {
    if (!isEnabled())
        return titleColors_.disabled;
    if (isDown())
        return titleColors_.highlighted;
    return hovered_ && titleColors_.hover.isValid() ? titleColors_.hover : titleColors_.normal;
}

QColor LQButton::currentBackgroundColor() const {
    // For an enabled button that isn't pressed this holds the pressed colour, but the next line
    // then takes the normal one. Hovering has no background of its own here; paintBackground()
    // lays an overlay on top.
    const QColor& own = !isEnabled() ? backgroundColors_.disabled : backgroundColors_.highlighted;
    return (!isEnabled() || isDown()) && own.isValid() ? own : backgroundColors_.normal;
}

bool LQButton::dimsBackgroundColorWhenHover() const {
    return isEnabled() && isSeen(currentBackgroundColor());
}

QImage LQButton::currentImage() const {
    QImage image = restingImage_;
    if (isOn() && !alternateImage_.isNull())
        image = alternateImage_; // a click has to show at once, with the pointer still there
    else if (showsHoverImage_ && isEnabled() && !hoverImage_.isNull())
        image = hoverImage_;
    return LQImageUtils::forTodaysScreens(image);
}

QSize LQButton::sizeHint() const {
    // Makes sure that the font is final before it is measured.
    ensurePolished();
    const QSizeF picture = LQImageUtils::sizeInPoints(restingImage_);
    if (position_ == ImageOnly)
        return picture.toSize();
    const QSizeF title(text().isEmpty() ? 0 : std::ceil(QFontMetricsF(font()).horizontalAdvance(text())),
                       QFontMetricsF(font()).height());
    // A spacing of 0 means the default of 4, and there is no gap unless both parts exist. A
    // picture of 16 by 16 and a title of 40 by 15 take 60 by 16 side by side, or 40 by 35 with the
    // picture above. layOutParts() has to use the same gap.
    const double gap = picture.isEmpty() || text().isEmpty() ? 0 : (spacing_ > 0 ? spacing_ : 4);
    if (position_ == ImageAbove)
        return QSizeF(std::max(picture.width(), title.width()), picture.height() + gap + title.height())
            .toSize();
    return QSizeF(picture.width() + gap + title.width(), std::max(picture.height(), title.height())).toSize();
}

void LQButton::paintBackground(QPainter& painter) const {
    const QColor background = currentBackgroundColor();
    if (!isSeen(background))
        return;
    painter.setBrush(background);
    painter.drawRoundedRect(rect(), radius_, radius_);
    // A press shows at once, also where no colour of its own says so.
    const double strength = isDown() ? 2 : hoverFade_.currentValue().toDouble();
    // The fade may still be running when the button gets disabled, so its value alone doesn't
    // decide.
    if (strength > 0 && isEnabled()) {
        painter.setBrush(hoverOverlay(strength));
        painter.drawRoundedRect(rect(), radius_, radius_);
    }
}

LQButton::Parts LQButton::layOutParts(QSizeF picture, const QString& title) const {
    const QFontMetricsF metrics(font());
    const double gap = picture.isEmpty() || title.isEmpty() ? 0 : (spacing_ > 0 ? spacing_ : 4);
    Parts parts{{{}, picture}, rect()};
    // Without a title the other branch serves every position: gap and title width are 0, which
    // centres the picture.
    if (position_ == ImageAbove && !title.isEmpty()) {
        const double top = (height() - picture.height() - gap - metrics.height()) / 2;
        parts.picture.moveTopLeft({(width() - picture.width()) / 2, top});
        parts.title = QRectF(0, parts.picture.bottom() + gap, width(), metrics.height());
    } else {
        // A cut title keeps off the edges of its background.
        const double margin = isSeen(currentBackgroundColor()) ? 8 : 0;
        const double room = width() - picture.width() - gap;
        const double titleWidth =
            std::min(std::ceil(metrics.horizontalAdvance(title)), std::max(room - 2 * margin, 0.0));
        // The title's share of the room is placed and the picture goes before it. In a width of
        // 100 with a picture of 16, a gap of 4 and a title of 50, the room is 80 and the group
        // starts at 15 when centred, or at 30 when right-aligned without a background. With a
        // background the margin makes that 22. A title of 200 is cut to 64 there, from 8 on.
        double left = (room - titleWidth) / 2;
        if (titleAlignment_ & Qt::AlignLeft)
            left = margin;
        else if (titleAlignment_ & Qt::AlignRight)
            left = room - titleWidth - margin;
        parts.picture.moveTopLeft({left, (height() - picture.height()) / 2});
        parts.title = QRectF(left + picture.width() + gap, 0, titleWidth, height());
    }
    // Whole device pixels keep the icon's edges sharp.
    const double scale = devicePixelRatioF();
    // At a scale of 1.5 a left edge of 15.5 is device pixel 23.25, which rounds to 23 and gives
    // about 15.33. The title stays where it was.
    const QPointF corner = parts.picture.topLeft() * scale;
    parts.picture.moveTopLeft(QPointF(std::round(corner.x()), std::round(corner.y())) / scale);
    return parts;
}

void LQButton::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setPen(Qt::NoPen);
    paintBackground(painter);
    // On a clear background there is no overlay to show a press, so picture and title turn fainter
    // instead.
    if (isDown() && !isSeen(currentBackgroundColor()))
        painter.setOpacity(0.6);

    const QImage picture = currentImage();
    const QString title = position_ == ImageOnly ? QString() : text();
    const Parts parts = layOutParts(LQImageUtils::sizeInPoints(picture), title);
    if (!picture.isNull())
        painter.drawImage(parts.picture, picture);
    if (!title.isEmpty()) {
        const QColor color = currentTitleColor();
        painter.setPen(color.isValid() ? color : palette().color(QPalette::WindowText));
        // The extra point keeps a title that just fits from being cut over a fraction.
        painter.drawText(parts.title, int(titleAlignment_ | Qt::AlignVCenter | Qt::TextSingleLine),
                         QFontMetricsF(font()).elidedText(title, Qt::ElideRight, parts.title.width() + 1));
    }
    // The focus ring is drawn in full strength, also during a press.
    painter.setOpacity(1);
    LQDrawFocusRing(painter, this, rect(), radius_ > 0 ? radius_ : 4);
}

void LQButton::fadeHover(bool in) {
    // A running fade turns round from the value it has reached, so quick passes of the pointer
    // don't make the colour jump. A stopped one has to be started, and backwards it begins at 1.
    hoverFade_.setDirection(in ? QAbstractAnimation::Forward : QAbstractAnimation::Backward);
    if (hoverFade_.state() != QAbstractAnimation::Running)
        hoverFade_.start();
}

void LQButton::enterEvent(QEnterEvent* event) {
    QAbstractButton::enterEvent(event);
    hovered_ = showsHoverImage_ = true;
    if (dimsBackgroundColorWhenHover())
        fadeHover(true);
    update();
}

void LQButton::leaveEvent(QEvent* event) {
    QAbstractButton::leaveEvent(event);
    hovered_ = showsHoverImage_ = false;
    // Without this test a button that never faded in would flash, as a backward run starts at full
    // strength. A fade that has only just begun can still be at 0, hence the look at its state.
    if (hoverFade_.currentValue().toDouble() > 0 || hoverFade_.state() == QAbstractAnimation::Running)
        fadeHover(false);
    update();
}

// The window that a button has closed doesn't hear of the pointer's leaving.
void LQButton::hideEvent(QHideEvent* event) {
    QAbstractButton::hideEvent(event);
    leaveEvent(event);
}

void LQButton::changeEvent(QEvent* event) {
    QAbstractButton::changeEvent(event);
    if (event->type() == QEvent::EnabledChange)
        setCursor(isEnabled() ? Qt::PointingHandCursor : Qt::ArrowCursor);
}

void LQButton::keyPressEvent(QKeyEvent* event) {
    if (!LQPressWithReturn(*this, *event))
        QAbstractButton::keyPressEvent(event);
}
