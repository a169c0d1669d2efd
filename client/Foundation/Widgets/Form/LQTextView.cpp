#include "LQTextView.h"

#include "Widgets/Scroll/LQScroller.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Text/Caret.h"
#include "Widgets/Text/EditMenu.h"

#include <QFocusEvent>
#include <QSignalBlocker>
#include <QTextEdit>

// With the kit's caret in place of Qt's.
class TextEdit : public QTextEdit {
public:
    explicit TextEdit(QWidget* parent) : QTextEdit(parent), caret(new Caret(viewport())) {
        setCursorWidth(0);
        setAcceptRichText(false);
        const auto showCaret = [this] {
            if (hasFocus())
                caret->show();
        };
        connect(this, &QTextEdit::cursorPositionChanged, caret, showCaret);
        connect(this, &QTextEdit::selectionChanged, caret, showCaret);
    }
    Caret* const caret;

    // Qt's caret has no width here, and would be no place for an input method to show its words at.
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override {
        const QVariant answer = QTextEdit::inputMethodQuery(query);
        return query == Qt::ImCursorRectangle ? answer.toRectF().adjusted(0, 0, 1, 0) : answer;
    }

protected:
    void paintEvent(QPaintEvent* event) override {
        QTextEdit::paintEvent(event);
        if (!textCursor().hasSelection())
            caret->paint(cursorRect());
    }
    void contextMenuEvent(QContextMenuEvent* event) override { EditMenu::exec(*this, event->globalPos()); }
    bool focusNextPrevChild(bool next) override {
        return (!next || tabChangesFocus()) && QWidget::focusNextPrevChild(next);
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Tab && event->modifiers() == Qt::ControlModifier)
            QWidget::focusNextPrevChild(true);
        else
            QTextEdit::keyPressEvent(event);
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

LQTextView::LQTextView(QWidget* parent) : LQTextBox(parent), edit_(new TextEdit(this)) {
    edit_->setFrameShape(QFrame::NoFrame);
    setFont(LQStyle::currentStyle()->F12); // the editor's too
    edit_->document()->setDocumentMargin(2);
    edit_->document()->clearUndoRedoStacks(); // the margin is no edit_
    edit_->installEventFilter(this);
    new LQScroller(edit_);
    setFocusProxy(edit_);
    colorText();
    connect(edit_, &QTextEdit::textChanged, this, [this] { post(LQInputValueDidChangeNotification); });
}

QString LQTextView::text() const {
    return edit_->toPlainText();
}

void LQTextView::setText(const QString& text) {
    const QSignalBlocker quiet(edit_);
    edit_->setPlainText(text);
}

void LQTextView::setPlaceholder(const QString& text) {
    edit_->setPlaceholderText(text);
    edit_->setAccessibleName(text);
}

void LQTextView::setTabChangesFocus(bool changes) {
    edit_->setTabChangesFocus(changes);
}

void LQTextView::colorText() {
    edit_->caret->setColor(tintColor());
    QPalette palette = edit_->palette();
    palette.setColor(QPalette::Base, Qt::transparent);
    palette.setColor(QPalette::Text, textColor());
    palette.setColor(QPalette::PlaceholderText, LQStyle::currentStyle()->CB1);
    QColor selection = tintColor();
    selection.setAlphaF(0.25f);
    palette.setColor(QPalette::Highlight, selection);
    palette.setColor(QPalette::HighlightedText, textColor());
    edit_->setPalette(palette);
}

QSize LQTextView::sizeHint() const {
    return {320, 120};
}

void LQTextView::resizeEvent(QResizeEvent*) {
    edit_->setGeometry(rect().adjusted(8, 8, -8, -8));
}

bool LQTextView::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::FocusIn)
        post(LQInputDidBeginEditingNotification);
    else if (event->type() == QEvent::FocusOut &&
             static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason)
        post(LQInputDidEndEditingNotification);
    return false;
}
