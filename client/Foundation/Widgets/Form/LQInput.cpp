#include "LQInput.h"

#include "Widgets/Style/LQStyle.h"
#include "Widgets/Text/LineEdit.h"

LQInput::LQInput(QWidget* parent) : LQTextBox(parent), field(new LineEdit(this)) {
    colorText();
    field->setPlaceholderColor(LQStyle::currentStyle()->CB1);
    setFocusProxy(field);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setCursor(Qt::IBeamCursor);
    connect(field, &LineEdit::editingBegan, this, [this] { post(LQInputDidBeginEditingNotification); });
    connect(field, &LineEdit::editingEnded, this, [this] { post(LQInputDidEndEditingNotification); });
    connect(field, &QLineEdit::textChanged, this, [this] { post(LQInputValueDidChangeNotification); });
}

void LQInput::setType(const QString& type) {
    field->setHidesText(type == QLatin1String("password"));
}

QString LQInput::type() const {
    return field->echoMode() == QLineEdit::Password ? QStringLiteral("password") : QStringLiteral("text");
}

QString LQInput::text() const {
    return field->text();
}

void LQInput::setText(const QString& text) {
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

void LQInput::colorText() {
    field->setTextColor(textColor());
    field->setCaretColor(tintColor());
}

void LQInput::setCaretLeading(int points) {
    caretLeading = points;
    layoutSubviews();
}

void LQInput::setLeftView(QWidget* view) {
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
