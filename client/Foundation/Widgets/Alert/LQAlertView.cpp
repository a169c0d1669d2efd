/*
 * Lays out an alert by hand and ties its buttons and keys to the actions in the content. The
 * constructor creates the children and settles the size once, from the height that the body wants;
 * resizeEvent() then places everything. Both rely on bodyTop(), so that the height reserved and
 * the height given agree. Buttons and keys end in closeThen(), which closes the window before it
 * runs an action.
 */
#include "LQAlertView.h"

#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

#include <QKeyEvent>

using namespace Qt::StringLiterals;

namespace {

constexpr int sideMargin = 40;
constexpr int buttonHeight = 48;
constexpr int aboveButtons = 30;
constexpr int screenMargin = 24;

} // namespace

LQAlertView::LQAlertView(const Content& c, QWidget* b) : content_(c), body_(b) {
    const auto style = LQStyle::currentStyle();
    if (!content_.fillsContentView) {
        imageView_ = new LQImageView(content_.image, this);
        auto* const label = new LQPrimaryLabel(content_.title, this);
        label->setFont(style->FB16);
        label->setAlignment(Qt::AlignCenter);
        titleLabel_ = label;
    }
    body_->setParent(this);

    // In the order in which the tab key visits them.
    if (content_.showsCancelButton) {
        cancelButton_ =
            new LQSecondaryButton(content_.cancelTitle.isEmpty() ? u"取消"_s : content_.cancelTitle, this);
        cancelButton_->setFont(style->F16);
        connect(cancelButton_, &LQButton::clicked, this, [this] { closeThen(content_.closeAction); });
    }
    confirmButton_ = new LQPrimaryButton(content_.confirmTitle, this);
    confirmButton_->setFont(style->F16);
    connect(confirmButton_, &LQButton::clicked, this, [this] { closeThen(content_.confirmAction); });
    closeButton_ = new LQToolbarButton(u"common-close-dark"_s, this);
    closeButton_->setAccessibleName(u"关闭"_s);
    connect(closeButton_, &LQButton::clicked, this, [this] { closeThen(content_.closeAction); });

    QSize size = content_.size;
    // What is left for the body at the given size. With a picture 80 high under the title, 374 -
    // 176 - 40 - 48 - 30 = 80; a text that needs 140 makes the alert 60 higher, 434.
    const int bodyHeight = size.height() - bodyTop() - sideMargin - buttonHeight - aboveButtons;
    if (body_->hasHeightForWidth())
        size.rheight() += std::max(0, body_->heightForWidth(size.width() - 2 * sideMargin) - bodyHeight);
    // A text longer than the screen scrolls; the buttons have to stay in reach.
    size.setHeight(std::min(size.height(), screen()->availableGeometry().height() - 2 * screenMargin));
    resize(size);
}

// Repeats the positions of resizeEvent() and adds a gap of 20, so the two have to change together.
// With fillsContentView there is no picture or title to measure, hence the early return.
int LQAlertView::bodyTop() const {
    if (content_.fillsContentView)
        return 40;
    const int imageHeight = imageView_->sizeHint().height();
    return 20 + (content_.displaysImageAheadTitle ? 30 + imageHeight + 20 + titleLabel_->sizeHint().height()
                                                  : 76 + imageHeight);
}

void LQAlertView::resizeEvent(QResizeEvent* event) {
    LQPrimaryBackgroundView::resizeEvent(event);
    closeButton_->setGeometry(10, 10, 32, 32);
    if (!content_.fillsContentView) {
        const QSize image = imageView_->sizeHint();
        const int imageTop = content_.displaysImageAheadTitle ? 30 : 76;
        imageView_->setGeometry((width() - image.width()) / 2, imageTop, image.width(), image.height());
        const int titleTop = content_.displaysImageAheadTitle ? imageTop + image.height() + 20 : 30;
        // The 52 at either side keep the title clear of the close button, which ends at 42.
        titleLabel_->setGeometry(52, titleTop, width() - 104, titleLabel_->sizeHint().height());
    }
    const int buttonTop = height() - sideMargin - buttonHeight;
    body_->setGeometry(sideMargin, bodyTop(), width() - 2 * sideMargin, buttonTop - aboveButtons - bodyTop());
    if (cancelButton_) {
        // At a width of 440 each button gets (440 - 80 - 24) / 2 = 168: one from 40 to 208, the
        // other from 232 to 400.
        const int buttonWidth = (width() - 2 * sideMargin - 24) / 2;
        cancelButton_->setGeometry(sideMargin, buttonTop, buttonWidth, buttonHeight);
        confirmButton_->setGeometry(width() - sideMargin - buttonWidth, buttonTop, buttonWidth, buttonHeight);
    } else {
        confirmButton_->setGeometry(80, buttonTop, width() - 160, buttonHeight);
    }
}

// Gets the keys that the focused child leaves unhandled. Return goes through click(), so a
// disabled confirm button stays without effect.
void LQAlertView::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        confirmButton_->click();
    else if (event->key() == Qt::Key_Escape)
        closeThen(content_.closeAction);
    else
        LQPrimaryBackgroundView::keyPressEvent(event);
}

void LQAlertView::closeThen(const std::function<void()>& action) {
    // If the window refuses to close, the action doesn't run. The action is a reference into
    // content_, so this view has to outlive close().
    if (window()->close() && action)
        action();
}
