/*
 * Puts a LineEdit into a box and lets the box speak for it. Text and placeholder are passed
 * through to the field, and the field's signals become the notifications that forms listen to.
 * Keyboard focus and clicks given to the box end up in the field, while layoutSubviews() places it
 * beside the optional left view.
 */
#include "LQInput.h"

#include "Widgets/Style/LQStyle.h"
#include "Widgets/Text/LineEdit.h"

using namespace Qt::StringLiterals;

LQInput::LQInput(QWidget* parent) : LQTextBox(parent), field_(new LineEdit(this)) {
    colorText();
    field_->setPlaceholderColor(LQStyle::currentStyle()->CB1);
    setFocusProxy(field_);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setCursor(Qt::IBeamCursor);
    connect(field_, &LineEdit::editingBegan, this, [this] { post(LQInputDidBeginEditingNotification); });
    connect(field_, &LineEdit::editingEnded, this, [this] { post(LQInputDidEndEditingNotification); });
    // textChanged also fires for setText(), where textEdited would report only typing.
    connect(field_, &QLineEdit::textChanged, this, [this] { post(LQInputValueDidChangeNotification); });
}

void LQInput::setType(const QString& type) {
    field_->setHidesText(type == "password"_L1);
}

QString LQInput::type() const {
    return field_->echoMode() == QLineEdit::Password ? u"password"_s : u"text"_s;
}

QString LQInput::text() const {
    return field_->text();
}

void LQInput::setText(const QString& text) {
    field_->setText(text);
}

QString LQInput::placeholder() const {
    return field_->placeholderText();
}

void LQInput::setPlaceholder(const QString& text) {
    field_->setPlaceholderText(text);
    // What the eye reads in the empty box names it for everybody else.
    if (accessibleName().isEmpty())
        field_->setAccessibleName(text);
}

void LQInput::colorText() {
    field_->setTextColor(textColor());
    field_->setCaretColor(tintColor());
}

void LQInput::setCaretLeading(int points) {
    caretLeading_ = points;
    layoutSubviews();
}

void LQInput::setLeftView(QWidget* view) {
    // Setting the same view again must stop here, or it would be deleted just before being used.
    // Null takes the old view away.
    if (view == left_)
        return;
    delete std::exchange(left_, view);
    if (view) {
        view->setParent(this);
        // A child added to a parent that is already visible stays hidden until it is shown.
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

// The left inset is kept free on the right as well: a leading of 8 and a left view 30 wide put the
// field at 38, and in a box 240 wide it gets 164. In a very narrow box the width stops at 0.
void LQInput::layoutSubviews() {
    const int x = caretLeading_ + (left_ ? left_->width() : 0);
    if (left_)
        left_->setGeometry(0, 0, left_->width(), height());
    const int fieldHeight = std::min(height(), field_->sizeHint().height());
    field_->setGeometry(x, (height() - fieldHeight) / 2, std::max(0, width() - 2 * x), fieldHeight);
}

void LQInput::mousePressEvent(QMouseEvent*) {
    // The box around the text is part of the field.
    field_->setFocus(Qt::MouseFocusReason);
}
