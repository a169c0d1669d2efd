/*
 * Builds a centred notice from a picture, two lines of text and a button, and turns two events
 * into the one signal retry(): a click on the button, and a network change after which the network
 * is reachable. It loads nothing itself and starts hidden, until its owner shows it.
 */
#include "UnreachablePageView.h"

#include "Gateway/LQReachabilityManager.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QVBoxLayout>

using namespace Qt::StringLiterals;

UnreachablePageView::UnreachablePageView(QWidget* parent) : LQPrimaryBackgroundView(parent) {
    const auto style = LQStyle::currentStyle();
    auto* const mascot = new LQImageView(LQImageUtils::imageNamed(u"common-mascot-sad"_s));
    auto* const title = new LQPrimaryLabel(u"页面加载失败"_s);
    title->setFont(style->FSB16);
    auto* const hint = new LQSecondaryLabel(u"请检查网络设置后重试"_s);
    auto* const button = new LQPrimaryButton(u"重新加载"_s);
    button->setFixedSize(112, 32);
    button->setCornerRadius(16);
    connect(button, &LQButton::clicked, this, &UnreachablePageView::retry);

    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(style->safeAreaInsets.toMargins());
    layout->setSpacing(8);
    // The spare height is split 2 to 3: of 100 spare pixels, 40 go above the words and 60 below.
    layout->addStretch(2);
    layout->addWidget(mascot, 0, Qt::AlignHCenter);
    layout->addSpacing(8);
    layout->addWidget(title, 0, Qt::AlignHCenter);
    layout->addWidget(hint, 0, Qt::AlignHCenter);
    layout->addSpacing(12);
    layout->addWidget(button, 0, Qt::AlignHCenter);
    layout->addStretch(3);

    platform::NotificationCenter::defaultCenter().addObserver(
        this, LQNetworkStatusChangedNotification, [this](const auto&) {
            // While hidden it stays silent, so a returning network asks for no reload of a page
            // that isn't covered.
            if (isVisible() && LQReachabilityManager::sharedIntance().isReachable())
                emit retry();
        });
    hide();
}

// Touches the direct children and not the view itself, whose background goes on covering the page.
void UnreachablePageView::showWords(bool visible) {
    for (QWidget* const part : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        part->setVisible(visible);
}
