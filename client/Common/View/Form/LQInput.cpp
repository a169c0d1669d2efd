/*
 * Draws a rounded box and leaves the text, caret and keyboard to a child LineEdit placed inside
 * it. The colours sit in one struct: text and tint are handed to the child at once, while
 * background and border are read at the next paint. The child's signals become notifications with
 * the input as their sender. A new size, leading or left view ends in layoutSubviews, which places
 * both children by hand, as there is no QLayout.
 */
#include "LQInput.h"

#include "NotificationCenter.h"
#include "Style/LQStyle.h"
#include "View/Text/LineEdit.h"

#include <QPainter>

LQInput::LQInput(QWidget* parent) : QWidget(parent), field(new LineEdit(this)) {
    const auto style = LQStyle::currentStyle();
    // The order is that of the struct: text, background, border, tint.
    colors = {style->CB0, style->isNight ? style->CB4 : style->CW0, style->isNight ? style->CL2 : style->CB2,
              style->CA0};
    field->setTextColor(colors.text);
    field->setCaretColor(colors.tint);
    field->setPlaceholderColor(style->CB1);
    // Focus given to the input goes to the field, so callers can treat the two as one widget.
    setFocusProxy(field);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setCursor(Qt::IBeamCursor);
    connect(field, &LineEdit::editingBegan, this, [this] { post(LQInputDidBeginEditingNotification); });
    connect(field, &LineEdit::editingEnded, this, [this] { post(LQInputDidEndEditingNotification); });
    connect(field, &QLineEdit::textChanged, this, [this] { post(LQInputValueDidChangeNotification); });
}

void LQInput::post(const QString& notification) {
    platform::NotificationCenter::defaultCenter().post(notification, this);
}

void LQInput::setType(const QString& type) {
    field->setHidesText(type == QLatin1String("password"));
}

QString LQInput::type() const {
    // The type is not stored but read back from the echo mode, so it cannot disagree with what the
    // field shows.
    return field->echoMode() == QLineEdit::Password ? QStringLiteral("password") : QStringLiteral("text");
}

QString LQInput::text() const {
    return field->text();
}

void LQInput::setText(const QString& text) {
    // QLineEdit emits textChanged for this too, so a text set by code is announced like typing
    // when it differs from the old one.
    field->setText(text);
}

QString LQInput::placeholder() const {
    return field->placeholderText();
}

void LQInput::setPlaceholder(const QString& text) {
    field->setPlaceholderText(text);
    // What the eye reads in the empty box names it for everybody else.
    if (accessibleName().isEmpty())
        field->setAccessibleName(text);
}

void LQInput::setTextColor(const QColor& color) {
    markCustomized("textColor");
    colors.text = color;
    field->setTextColor(color);
}

void LQInput::setBackgroundColor(const QColor& color) {
    markCustomized("backgroundColor");
    colors.background = color;
    update();
}

void LQInput::setBorderColor(const QColor& color) {
    markCustomized("borderColor");
    colors.border = color;
    update();
}

void LQInput::setTintColor(const QColor& color) {
    markCustomized("tintColor");
    colors.tint = color;
    field->setCaretColor(color);
}

void LQInput::setBorderWidth(double width) {
    borderWidth = width;
    update();
}

void LQInput::setCornerRadius(double radius) {
    cornerRadius = radius;
    update();
}

void LQInput::setCaretLeading(int points) {
    caretLeading = points;
    layoutSubviews();
}

void LQInput::setLeftView(QWidget* view) {
    // Without this check the next step would delete the view that is about to be shown.
    if (view == left)
        return;
    delete std::exchange(left, view);
    if (view) {
        view->setParent(this);
        view->show();
    }
    layoutSubviews();
}

QSize LQInput::sizeHint() const {
    return {240, 36};
}

void LQInput::resizeEvent(QResizeEvent*) {
    layoutSubviews();
}

void LQInput::layoutSubviews() {
    // The leading comes after the left view. At a width of 240 and a leading of 8, a view 20 wide
    // puts the field at 28. The same 28 stays free at the right, which leaves 184 for the text.
    const int x = caretLeading + (left ? left->width() : 0);
    if (left)
        left->setGeometry(0, 0, left->width(), height());
    const int fieldHeight = std::min(height(), field->sizeHint().height());
    field->setGeometry(x, (height() - fieldHeight) / 2, std::max(0, width() - 2 * x), fieldHeight);
}

void LQInput::mousePressEvent(QMouseEvent*) {
    // The box around the text is part of the field.
    field->setFocus(Qt::MouseFocusReason);
}

void LQInput::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(borderWidth > 0 ? QPen(colors.border, borderWidth) : QPen(Qt::NoPen));
    painter.setBrush(colors.background);
    // The pen is centred on its path, so the box shrinks by half the border to keep the stroke
    // inside the widget.
    const double inset = borderWidth / 2;
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), cornerRadius,
                            cornerRadius);
}
