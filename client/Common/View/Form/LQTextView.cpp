/*
 * Wraps a QTextEdit subclass in a box that this widget paints itself. The inner edit is
 * transparent, so the box's background shows through, and its caret is a separate Caret object.
 * Changes of text arrive by signal and changes of focus through an event filter; both go out as
 * notifications with the outer view as sender. Text and tint colours reach the edit by way of its
 * palette in colorText, whereas background and border only need a repaint.
 */
#include "LQTextView.h"

#include "NotificationCenter.h"
#include "Style/LQStyle.h"
#include "View/Scroll/LQScroller.h"
#include "View/Text/Caret.h"

#include <QFocusEvent>
#include <QPainter>
#include <QSignalBlocker>
#include <QTextEdit>

// With the kit's caret in place of Qt's.
class TextEdit : public QTextEdit {
public:
    // The caret belongs to the viewport, since that is the widget a QTextEdit paints its text on.
    // A cursor width of 0 hides Qt's own.
    explicit TextEdit(QWidget* parent) : QTextEdit(parent), caret(new Caret(viewport())) {
        setCursorWidth(0);
        setAcceptRichText(false);
        // The cursor also moves when code changes the text, and without focus that must not bring
        // up a caret.
        const auto showCaret = [this] {
            if (hasFocus())
                caret->show();
        };
        connect(this, &QTextEdit::cursorPositionChanged, caret, showCaret);
        connect(this, &QTextEdit::selectionChanged, caret, showCaret);
    }
    Caret* const caret;

protected:
    void paintEvent(QPaintEvent* event) override {
        QTextEdit::paintEvent(event);
        // Painted after the text so that it lies on top, and left out while a selection marks the
        // place.
        if (!textCursor().hasSelection())
            caret->paint(cursorRect());
    }
    void focusInEvent(QFocusEvent* event) override {
        QTextEdit::focusInEvent(event);
        caret->show();
    }
    void focusOutEvent(QFocusEvent* event) override {
        QTextEdit::focusOutEvent(event);
        caret->hide();
    }
};

LQTextView::LQTextView(QWidget* parent) : QWidget(parent), edit(new TextEdit(this)) {
    const auto style = LQStyle::currentStyle();
    colors = {style->CB0, style->isNight ? style->CB4 : style->CW0, style->isNight ? style->CL2 : style->CB2,
              style->CA0};
    edit->setFrameShape(QFrame::NoFrame);
    edit->setFont(style->F12);
    edit->document()->setDocumentMargin(2);
    edit->installEventFilter(this);
    new LQScroller(edit);
    setFocusProxy(edit);
    colorText();
    connect(edit, &QTextEdit::textChanged, this, [this] { post(LQInputValueDidChangeNotification); });
}

void LQTextView::post(const QString& notification) {
    platform::NotificationCenter::defaultCenter().post(notification, this);
}

QString LQTextView::text() const {
    return edit->toPlainText();
}

void LQTextView::setText(const QString& text) {
    // Blocks the edit's textChanged, and with it the notification. The edit's cursor and selection
    // signals are silent as well until the function returns.
    const QSignalBlocker quiet(edit);
    edit->setPlainText(text);
}

void LQTextView::setPlaceholder(const QString& text) {
    edit->setPlaceholderText(text);
    edit->setAccessibleName(text);
}

// Builds on the edit's present palette, so roles not named here keep their colours. It has to run
// again after each change of text or tint.
void LQTextView::colorText() {
    edit->caret->setColor(colors.tint);
    QPalette palette = edit->palette();
    palette.setColor(QPalette::Base, Qt::transparent);
    palette.setColor(QPalette::Text, colors.text);
    palette.setColor(QPalette::PlaceholderText, LQStyle::currentStyle()->CB1);
    QColor selection = colors.tint;
    // A quarter of the tint's strength keeps selected text readable in its normal colour.
    selection.setAlphaF(0.25f);
    palette.setColor(QPalette::Highlight, selection);
    palette.setColor(QPalette::HighlightedText, colors.text);
    edit->setPalette(palette);
}

void LQTextView::setTextColor(const QColor& color) {
    markCustomized("textColor");
    colors.text = color;
    colorText();
}

void LQTextView::setBackgroundColor(const QColor& color) {
    markCustomized("backgroundColor");
    colors.background = color;
    update();
}

void LQTextView::setBorderColor(const QColor& color) {
    markCustomized("borderColor");
    colors.border = color;
    update();
}

void LQTextView::setTintColor(const QColor& color) {
    markCustomized("tintColor");
    colors.tint = color;
    colorText();
}

QSize LQTextView::sizeHint() const {
    return {320, 120};
}

void LQTextView::resizeEvent(QResizeEvent*) {
    // The margin of 8 on each side leaves the edit 304 by 104 at the hinted size of 320 by 120.
    edit->setGeometry(rect().adjusted(8, 8, -8, -8));
}

void LQTextView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(colors.border);
    painter.setBrush(colors.background);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 2, 2);
}

bool LQTextView::eventFilter(QObject*, QEvent* event) {
    // A popup, such as the context menu, takes the focus only for a while, so losing it that way
    // does not count as the end of editing.
    if (event->type() == QEvent::FocusIn)
        post(LQInputDidBeginEditingNotification);
    else if (event->type() == QEvent::FocusOut &&
             static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason)
        post(LQInputDidEndEditingNotification);
    // The events are only observed; the edit must still get them to handle its focus and caret.
    return false;
}
