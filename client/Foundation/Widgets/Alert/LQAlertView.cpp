#include "LQAlertView.h"

#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

#include <QKeyEvent>

namespace {

constexpr int sideMargin = 40;
constexpr int buttonHeight = 48;
constexpr int aboveButtons = 30;
constexpr int screenMargin = 24;

} // namespace

LQAlertView::LQAlertView(const Content& c, QWidget* b) : content(c), body(b) {
    const auto style = LQStyle::currentStyle();
    if (!content.fillsContentView) {
        imageView = new LQImageView(content.image, this);
        auto* const label = new LQPrimaryLabel(content.title, this);
        label->setFont(style->FB16);
        label->setAlignment(Qt::AlignCenter);
        titleLabel = label;
    }
    body->setParent(this);

    // In the order in which the tab key visits them.
    if (content.showsCancelButton) {
        cancelButton = new LQSecondaryButton(
            content.cancelTitle.isEmpty() ? QStringLiteral("取消") : content.cancelTitle, this);
        cancelButton->setFont(style->F16);
        connect(cancelButton, &LQButton::clicked, this, [this] { closeThen(content.closeAction); });
    }
    confirmButton = new LQPrimaryButton(content.confirmTitle, this);
    confirmButton->setFont(style->F16);
    connect(confirmButton, &LQButton::clicked, this, [this] { closeThen(content.confirmAction); });
    closeButton = new LQToolbarButton(QStringLiteral("common-close-dark"), this);
    closeButton->setAccessibleName(QStringLiteral("关闭"));
    connect(closeButton, &LQButton::clicked, this, [this] { closeThen(content.closeAction); });

    QSize size = content.size;
    const int bodyHeight = size.height() - bodyTop() - sideMargin - buttonHeight - aboveButtons;
    if (body->hasHeightForWidth())
        size.rheight() += std::max(0, body->heightForWidth(size.width() - 2 * sideMargin) - bodyHeight);
    // A text longer than the screen scrolls; the buttons have to stay in reach.
    size.setHeight(std::min(size.height(), screen()->availableGeometry().height() - 2 * screenMargin));
    resize(size);
}

int LQAlertView::bodyTop() const {
    if (content.fillsContentView)
        return 40;
    const int imageHeight = imageView->sizeHint().height();
    return 20 + (content.displaysImageAheadTitle ? 30 + imageHeight + 20 + titleLabel->sizeHint().height()
                                                 : 76 + imageHeight);
}

void LQAlertView::resizeEvent(QResizeEvent* event) {
    LQPrimaryBackgroundView::resizeEvent(event);
    closeButton->setGeometry(10, 10, 32, 32);
    if (!content.fillsContentView) {
        const QSize image = imageView->sizeHint();
        const int imageTop = content.displaysImageAheadTitle ? 30 : 76;
        imageView->setGeometry((width() - image.width()) / 2, imageTop, image.width(), image.height());
        const int titleTop = content.displaysImageAheadTitle ? imageTop + image.height() + 20 : 30;
        titleLabel->setGeometry(52, titleTop, width() - 104, titleLabel->sizeHint().height());
    }
    const int buttonTop = height() - sideMargin - buttonHeight;
    body->setGeometry(sideMargin, bodyTop(), width() - 2 * sideMargin, buttonTop - aboveButtons - bodyTop());
    if (cancelButton) {
        const int buttonWidth = (width() - 2 * sideMargin - 24) / 2;
        cancelButton->setGeometry(sideMargin, buttonTop, buttonWidth, buttonHeight);
        confirmButton->setGeometry(width() - sideMargin - buttonWidth, buttonTop, buttonWidth, buttonHeight);
    } else {
        confirmButton->setGeometry(80, buttonTop, width() - 160, buttonHeight);
    }
}

void LQAlertView::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        confirmButton->click();
    else if (event->key() == Qt::Key_Escape)
        closeThen(content.closeAction);
    else
        LQPrimaryBackgroundView::keyPressEvent(event);
}

void LQAlertView::closeThen(const std::function<void()>& action) {
    if (window()->close() && action)
        action();
}
