/*
 * Puts the settings column into a scroll area that fills the page, and passes the column's update
 * request on as its own signal. The column sits in a content widget whose margins are the style's
 * safe area, so that its ends can be scrolled clear. Focus given to the page goes to the scroll
 * area, which brings a control reached by Tab into view.
 */
#include "LQSettingsVC.h"

#include "LQSettingDocumentView.h"
#include "Widgets/Scroll/LQScroller.h"
#include "Widgets/Style/LQStyle.h"

#include <QScrollArea>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr int besideFocus = 100; // more than the bars take

// Bars lie over the page's ends: what the Tab key reaches has to come out from under them.
class ScrollView : public QScrollArea {
public:
    using QScrollArea::QScrollArea;

protected:
    bool focusNextPrevChild(bool next) override {
        const bool moved = QScrollArea::focusNextPrevChild(next);
        if (const QWidget* const view = focusWidget(); moved && view && isAncestorOf(view)) {
            const int top = view->mapTo(widget(), QPoint()).y();
            // Lower edge first, top second: for a control too tall for the viewport the last call
            // wins, so its top shows.
            ensureVisible(0, top + view->height(), 0, besideFocus);
            ensureVisible(0, top, 0, besideFocus);
        }
        return moved;
    }
};

} // namespace

LQSettingsVC::LQSettingsVC(LQKeyEquivalentManager& hotKeys, QWidget* parent)
    : LQBackgroundView(parent), LQTrackedPage(this) {
    auto* const content = new QWidget;
    auto* const document = new LQSettingDocumentView(hotKeys);
    connect(document, &LQSettingDocumentView::updateCheckRequested, this,
            &LQSettingsVC::updateCheckRequested);
    auto* const insets = new QVBoxLayout(content);
    insets->setContentsMargins(LQStyle::currentStyle()->safeAreaInsets.toMargins());
    insets->addWidget(document);

    auto* const scrollView = new ScrollView(this);
    scrollView->setFrameShape(QFrame::NoFrame);
    scrollView->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // The content takes its size from its layout here, so the layout has to be filled before.
    scrollView->setWidget(content);
    scrollView->viewport()->setAutoFillBackground(false);
    // After setWidget(), which turns this fill on.
    content->setAutoFillBackground(false);
    new LQScroller(scrollView);
    scrollView->setFocusPolicy(Qt::ClickFocus); // scrolls by keys, but Tab has nothing to do there
    setFocusProxy(scrollView);
    auto* const fill = new QVBoxLayout(this);
    fill->setContentsMargins(0, 0, 0, 0);
    fill->addWidget(scrollView);
}

QString LQSettingsVC::trk_pageName() const {
    return u"setting"_s;
}
