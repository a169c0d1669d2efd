/*
 * Lets a label be pressed by mouse, keyboard or accessibility tool, all of which end in clicked().
 * The event handlers keep hovered_ and pressed_ up to date and ask for a repaint where the look
 * depends on them. The overrides of shownText() and shownColor() then turn hover and focus into
 * text, underline and colour, which LQLabel's painting picks up.
 */
#include "LQLinkLabel.h"

#include "Widgets/Style/LQStyle.h"

#include <QAccessibleWidget>
#include <QKeyEvent>
#include <QPainter>

namespace {

// QLabel speaks to accessibility tools as plain text; this one can be pressed.
class AccessibleLink : public QAccessibleWidget {
public:
    explicit AccessibleLink(LQLinkLabel* label) : QAccessibleWidget(label, QAccessible::Link) {}

    QString text(QAccessible::Text which) const override {
        const QString own = QAccessibleWidget::text(which);
        return which == QAccessible::Name && own.isEmpty() ? static_cast<QLabel*>(widget())->text() : own;
    }
    QStringList actionNames() const override { return {pressAction()}; }
    void doAction(const QString& action) override {
        // An action asked for here doesn't pass through Qt's input events, which a disabled widget
        // doesn't get, so the state is checked by hand.
        if (action == pressAction() && widget()->isEnabled())
            emit static_cast<LQLinkLabel*>(widget())->clicked();
    }
};

QAccessibleInterface* accessibleLink(const QString&, QObject* object) {
    auto* const label = qobject_cast<LQLinkLabel*>(object);
    // Null for other objects lets Qt go on to its other factories.
    return label ? new AccessibleLink(label) : nullptr;
}

} // namespace

LQLinkLabel::LQLinkLabel(QWidget* parent) : LQLinkLabel(QString(), parent) {}

LQLinkLabel::LQLinkLabel(const QString& text, QWidget* parent) : LQLabel(text, parent) {
    // A static, so the factory is installed once, with the first link label, and not again for
    // later ones.
    [[maybe_unused]] static const bool installed = (QAccessible::installFactory(accessibleLink), true);
    setCursor(Qt::PointingHandCursor);
    setFocusPolicy(Qt::TabFocus);
}

void LQLinkLabel::setHoverTextColor(const QColor& color) {
    hoverColor_ = color;
    update();
}

void LQLinkLabel::setUnderlinesWhenHover(bool value) {
    underlines_ = value;
    update();
}

void LQLinkLabel::setHoveredAttributedText(const LQAttributedString& text) {
    // Remembers the text it was set over. Once the label gets another text, the comparison in
    // shownText() fails and the old hover text stays away; so set the label's text first, then
    // this.
    hoverText_ = {attributedStringValue(), text};
    update();
}

LQAttributedString LQLinkLabel::shownText() const {
    if (hovered_ && !hoverText_.shown.text.isEmpty() && hoverText_.resting == attributedStringValue())
        return hoverText_.shown;
    LQAttributedString text = LQLabel::shownText();
    // Keyboard focus underlines even where setUnderlinesWhenHover(false) was called. The format
    // goes onto a copy, over its whole length, and the stored text stays as it was.
    if ((hovered_ && underlines_) || hasFocus()) {
        QTextCharFormat line;
        line.setFontUnderline(true);
        line.setUnderlineColor(shownColor());
        text.add(line);
    }
    return text;
}

QColor LQLinkLabel::shownColor() const {
    return hovered_ && hoverColor_.isValid() ? hoverColor_ : LQLabel::shownColor();
}

void LQLinkLabel::paintEvent(QPaintEvent* event) {
    if (hasFocus()) {
        // A ring would run through the letters.
        QColor ground = LQStyle::currentStyle()->CA0;
        ground.setAlphaF(0.2f);
        // This painter ends with the block, before LQLabel opens its own: a widget can't have two
        // active at once.
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(ground);
        painter.drawRoundedRect(rect(), 3, 3);
    }
    LQLabel::paintEvent(event);
}

void LQLinkLabel::enterEvent(QEnterEvent* event) {
    LQLabel::enterEvent(event);
    hovered_ = isEnabled() && isActiveWindow();
    update();
}

void LQLinkLabel::leaveEvent(QEvent* event) {
    LQLabel::leaveEvent(event);
    hovered_ = false;
    update();
}

void LQLinkLabel::mousePressEvent(QMouseEvent* event) {
    // Other buttons are left unaccepted, so the press goes on to the parent.
    pressed_ = event->button() == Qt::LeftButton;
    event->setAccepted(pressed_);
}

void LQLinkLabel::mouseReleaseEvent(QMouseEvent* event) {
    // The flag is cleared whether or not the pointer is still inside; dragging off the label and
    // letting go gives no click.
    if (std::exchange(pressed_, false) && rect().contains(event->position().toPoint()))
        emit clicked();
}

void LQLinkLabel::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Space || event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        emit clicked();
    else
        LQLabel::keyPressEvent(event);
}

void LQLinkLabel::changeEvent(QEvent* event) {
    LQLabel::changeEvent(event);
    if (event->type() == QEvent::EnabledChange) {
        setCursor(isEnabled() ? Qt::PointingHandCursor : Qt::ArrowCursor);
        // Disabling under a resting pointer ends the hover. Enabling again doesn't bring it back
        // until the pointer next enters.
        hovered_ = hovered_ && isEnabled();
        update();
    }
}
