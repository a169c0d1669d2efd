/*
 * Draws a one-line search input as a capsule with a magnifier and a clear button, and lets its
 * owner's delegate functions decide on what the user does. An edit passes through TypingGuard to
 * mayChangeTo(), which works out what was replaced and asks the owner; acceptedText_ holds the
 * text from before the edit and moves on with textChanged. setText(), which the clear button uses
 * too, sets acceptedText_ first, so that the validator finds nothing to ask about. Certain keys,
 * and focus lost to a click or Tab, are put to the owner before the base class acts on them.
 */
#include "LQSearchField.h"

#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Button/LQButton.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QKeyEvent>
#include <QPainter>
#include <QTimer>
#include <QValidator>

using namespace Qt::StringLiterals;

namespace {
constexpr int magnifierLeft = 16;
constexpr int magnifierSize = 24;
constexpr int textLeft = 47;
constexpr int clearSize = 16;
constexpr int clearRoom = 35;     // from the clear button's left edge to the field's right
constexpr int gap = 4;            // between a long text and the clear button
constexpr int lineEditMargin = 2; // QLineEdit keeps this much beside its text
} // namespace

// Asked by Qt about every edit, whether typed, pasted, dropped or composed.
class TypingGuard : public QValidator {
public:
    // The field is the parent too, so the guard is deleted with it and field_ stays valid.
    explicit TypingGuard(LQSearchField* field) : QValidator(field), field_(field) {}

    State validate(QString& text, int&) const override {
        // Invalid makes QLineEdit take the edit back, so after a refusal the old text stands.
        return field_->mayChangeTo(text) ? Acceptable : Invalid;
    }

private:
    LQSearchField* field_;
};

// Some input methods hand over their letters when they are reset, as if chosen.
class LettersStop : public QObject {
    // Returning true swallows the event, so the letters never reach the field.
    bool eventFilter(QObject*, QEvent* event) override { return event->type() == QEvent::InputMethod; }
};

LQSearchField::LQSearchField(QWidget* parent) : LineEdit(parent), clearButton_(new LQButton(this)) {
    const auto style = LQStyle::currentStyle();
    magnifier_ = LQImageUtils::imageWithTintColor(LQImageUtils::imageNamed(u"common-search-inner"_s),
                                                  style->isNight ? style->CB1 : style->CB2);
    barTint_ = style->isNight ? QColor(255, 255, 255, 13) : QColor(0, 0, 0, 13);
    // The base class's setters, because this class's own would mark the colours as customized.
    LineEdit::setTextColor(style->CB0);
    LineEdit::setPlaceholderColor(style->isNight ? style->CB2 : style->CB1);
    setCaretColor(style->CA0);
    // QLineEdit adds its own 2, so margins of 45 and 37 let the text run from x = 47 to 39 before
    // the right edge, 4 short of the clear button.
    setTextMargins(textLeft - lineEditMargin, 0, clearRoom + gap - lineEditMargin, 0);
    setFocusPolicy(Qt::StrongFocus);
    setAccessibleName(u"搜索"_s);

    clearButton_->setImage(
        LQImageUtils::imageWithTintColor(LQImageUtils::imageNamed(u"ic-clear"_s), style->CB0));
    clearButton_->setImagePosition(LQButton::ImageOnly);
    // If a click moved the focus to the button, focusOutEvent() would ask shouldEndEditing before
    // anything was cleared.
    clearButton_->setFocusPolicy(Qt::NoFocus);
    clearButton_->setAccessibleName(u"清除"_s);
    clearButton_->resize(clearSize, clearSize);
    clearButton_->hide();

    setValidator(new TypingGuard(this));
    connect(clearButton_, &QAbstractButton::clicked, this, &LQSearchField::clearByUser);
    // Comes after the validator has let a change through, so while mayChangeTo() runs,
    // acceptedText_ is still the text before it.
    connect(this, &QLineEdit::textChanged, this, [this](const QString& text) {
        acceptedText_ = text;
        clearButton_->setVisible(!text.isEmpty());
    });
    connect(this, &QLineEdit::textEdited, this,
            [this] { delegate_.tell(&LQSearchFieldDelegate::textDidChange); });
    connect(this, &LineEdit::editingBegan, this,
            [this] { delegate_.tell(&LQSearchFieldDelegate::didBeginEditing); });
    connect(this, &LineEdit::editingEnded, this,
            [this] { delegate_.tell(&LQSearchFieldDelegate::didEndEditing); });
}

void LQSearchField::setSearchDelegate(const QObject* owner, LQSearchFieldDelegate functions) {
    delegate_.set(owner, std::move(functions));
}

// Qt would leave what is being composed beside the new text.
void LQSearchField::endComposing() {
    // The input method serves the view with the focus, so a reset without it would disturb
    // composing elsewhere. The filter ends with this block, when stop is destroyed.
    if (hasFocus()) {
        LettersStop stop;
        installEventFilter(&stop);
        QGuiApplication::inputMethod()->reset();
    }
    // An empty event replaces the composed letters with nothing. It is handed over directly, since
    // the one from the reset was swallowed.
    QInputMethodEvent nothing;
    inputMethodEvent(&nothing);
}

void LQSearchField::setText(const QString& text) {
    endComposing();
    // Has to precede LineEdit::setText(), which runs the validator: mayChangeTo() then sees two
    // equal texts and does not ask the owner.
    acceptedText_ = text;
    LineEdit::setText(text);
}

// Looks

void LQSearchField::setSearchMaganifyingImage(const QImage& image) {
    markCustomized("searchMaganifyingImage");
    magnifier_ = image;
    update();
}

QImage LQSearchField::searchClearImage() const {
    return clearButton_->image();
}

void LQSearchField::setSearchClearImage(const QImage& image) {
    markCustomized("searchClearImage");
    clearButton_->setImage(image);
}

QColor LQSearchField::placeholderColor() const {
    return palette().color(QPalette::PlaceholderText);
}

void LQSearchField::setPlaceholderColor(const QColor& color) {
    markCustomized("placeholderColor");
    LineEdit::setPlaceholderColor(color);
}

QColor LQSearchField::textColor() const {
    return palette().color(QPalette::Text);
}

void LQSearchField::setTextColor(const QColor& color) {
    markCustomized("textColor");
    LineEdit::setTextColor(color);
}

void LQSearchField::setBarTintColor(const QColor& color) {
    markCustomized("barTintColor");
    barTint_ = color;
    update();
}

void LQSearchField::setBorder(double width, const QColor& color) {
    borderWidth_ = width;
    borderColor_ = color;
    update();
}

void LQSearchField::viewDidChangeStyle() {
    setCaretColor(LQStyle::currentStyle()->CA0);
}

QSize LQSearchField::sizeHint() const {
    return {220, 32};
}

QRect LQSearchField::searchTextRect() const {
    return {textLeft, 0, width() - textLeft - clearRoom, height()};
}

void LQSearchField::resizeEvent(QResizeEvent* event) {
    LineEdit::resizeEvent(event);
    // In a field of 220 by 32 the button lies at (185, 8).
    clearButton_->move(width() - clearRoom, (height() - clearSize) / 2);
}

void LQSearchField::paintEvent(QPaintEvent* event) {
    {
        // The block ends this painter before the base class opens its own, as a widget takes only
        // one at a time. The text is drawn last, over the capsule.
        QPainter painter(this);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        painter.setPen(borderWidth_ > 0 ? QPen(borderColor_, borderWidth_) : QPen(Qt::NoPen));
        painter.setBrush(barTint_);
        // A pen is centred on its outline. With a border of 2 the shape shrinks by 1 on each side,
        // so the outer half of the stroke is not cut off.
        const double inset = borderWidth_ / 2;
        painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), height() / 2.0,
                                height() / 2.0);
        painter.drawImage(QRectF(magnifierLeft, (height() - magnifierSize) / 2, magnifierSize, magnifierSize),
                          LQImageUtils::forTodaysScreens(magnifier_));
        LQDrawFocusRing(painter, this, rect(), height() / 2.0);
    }
    LineEdit::paintEvent(event);
}

// Mouse

bool LQSearchField::isMagnifier(const QPointF& point) const {
    return point.x() < textLeft;
}

void LQSearchField::mousePressEvent(QMouseEvent* event) {
    const QPointF at = event->position();
    LineEdit::mousePressEvent(event);
    if (event->button() != Qt::LeftButton)
        return;
    // In a field 220 wide, x below 47 is the magnifier and x up to 185 the text. Further right a
    // press counts as didClick only while the field is empty and shows no clear button.
    if (isMagnifier(at))
        delegate_.tell(&LQSearchFieldDelegate::magnifyingButtonClicked);
    else if (at.x() <= width() - clearRoom || text().isEmpty())
        delegate_.tell(&LQSearchFieldDelegate::didClick);
}

void LQSearchField::mouseMoveEvent(QMouseEvent* event) {
    setCursor(isMagnifier(event->position()) ? Qt::PointingHandCursor : Qt::IBeamCursor);
    LineEdit::mouseMoveEvent(event);
}

void LQSearchField::clearByUser() {
    // Two questions, and either can refuse: first whether to clear at all, then the same change as
    // an edit that replaces everything with nothing.
    if (!delegate_.ask(true, &LQSearchFieldDelegate::shouldClear) ||
        !delegate_.ask(true, &LQSearchFieldDelegate::shouldChangeText, 0, int(text().size()), QString()))
        return;
    // QLineEdit emits no textEdited for a text that is set, so textDidChange has to be told by
    // hand below.
    setText({});
    setFocus(Qt::MouseFocusReason);
    delegate_.tell(&LQSearchFieldDelegate::textDidChange);
}

// Keyboard

bool LQSearchField::mayChangeTo(const QString& text) const {
    // Equal texts are let through unasked; setText() relies on this.
    if (text == acceptedText_ || !delegate_->shouldChangeText)
        return true;
    // What the two texts share at both ends was not touched.
    int start = 0;
    const int shorter = int(std::min(text.size(), acceptedText_.size()));
    while (start < shorter && text[start] == acceptedText_[start])
        ++start;
    // The tail must not reach into the shared start. From "aa" to "aaa" start is 2 and tail stays
    // 0, which gives an insertion of "a" at 2; without the limit the length would be negative.
    // From "abcd" to "abXd" start is 2 and tail 1, so one letter at 2 becomes "X".
    int tail = 0;
    while (tail < shorter - start &&
           text[text.size() - 1 - tail] == acceptedText_[acceptedText_.size() - 1 - tail])
        ++tail;
    return delegate_.ask(true, &LQSearchFieldDelegate::shouldChangeText, start,
                         int(acceptedText_.size()) - start - tail,
                         text.mid(start, text.size() - start - tail));
}

void LQSearchField::keyPressEvent(QKeyEvent* event) {
    std::function<bool()> LQSearchFieldDelegate::*question = nullptr;
    switch (event->key()) {
    case Qt::Key_Up:
        question = &LQSearchFieldDelegate::shouldMoveUp;
        break;
    case Qt::Key_Down:
        question = &LQSearchFieldDelegate::shouldMoveDown;
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        question = &LQSearchFieldDelegate::shouldReturn;
        break;
    case Qt::Key_Backspace:
        question = &LQSearchFieldDelegate::shouldDeleteBackward;
        break;
    case Qt::Key_Escape:
        // clearFocus() gives a reason that focusOutEvent() does not count as the user's, so Escape
        // ends editing without asking shouldEndEditing.
        return clearFocus();
    default:
        break;
    }
    // A false answer keeps the key from the base class. A Backspace let through here can still be
    // refused by shouldChangeText, once the validator sees the edit.
    if (!question || delegate_.ask(true, question))
        LineEdit::keyPressEvent(event);
}

void LQSearchField::focusOutEvent(QFocusEvent* event) {
    // Other reasons, such as another window becoming active, cannot be refused and go straight to
    // the base class.
    const bool byUser = event->reason() == Qt::MouseFocusReason || event->reason() == Qt::TabFocusReason ||
                        event->reason() == Qt::BacktabFocusReason;
    if (!byUser || delegate_.ask(true, &LQSearchFieldDelegate::shouldEndEditing))
        return LineEdit::focusOutEvent(event);
    // Taken back before the other view hears that it had it.
    setFocus(Qt::NoFocusReason);
    // Qt still tells input methods of the other view; Chinese has to go on here.
    QTimer::singleShot(0, this, [] { QGuiApplication::inputMethod()->update(Qt::ImEnabled); });
}
