/*
 * Turns the show and hide events of a widget into page reports and keeps track of which page lies
 * over which. The watcher calls trk_trackPageAppear() and trk_trackPageDisappear(); lastAppeared
 * tells an overlay which page it covers, and the two are then linked through beneath_ and above_.
 * The links always go in pairs, so parted() clears both ends, also on destruction.
 */
#include "LQTrackedPage.h"

#include "LQStatistics.h"
#include "ZKAnalytics.h"

#include <QEvent>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {

LQTrackedPage* lastAppeared = nullptr;

// Spontaneous events come from the desktop: a minimised page is still open.
class Watcher : public QObject {
public:
    explicit Watcher(LQTrackedPage& page) : page_(page) {}

    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Show && !event->spontaneous())
            page_.trk_trackPageAppear();
        else if (event->type() == QEvent::Hide && !event->spontaneous())
            page_.trk_trackPageDisappear();
        // The widget still has to handle the event itself.
        return false;
    }

private:
    LQTrackedPage& page_;
};

QString trackedName(const QString& page) {
    return u"Page_Jx"_s + page;
}

} // namespace

LQTrackedPage::LQTrackedPage(QWidget* widget) : watcher_(std::make_unique<Watcher>(*this)) {
    widget->installEventFilter(watcher_.get());
}

LQTrackedPage::~LQTrackedPage() {
    parted();
    if (lastAppeared == this)
        lastAppeared = nullptr;
}

void LQTrackedPage::trk_trackPageAppear() {
    const QString name = appearedAs_ = trk_pageName();
    if (name.isNull())
        return;
    LQStatistics::setCurrentPageName(name);
    QVariantMap properties = trk_pageParams();
    properties.insert(LQStatistics::takeNextPageParams());
    // Inserted last, since a later insert replaces an equal key: the page's own parameters can't
    // override this one.
    properties.insert(u"trk_cnt"_s, u"k5gdl.%1.0.0"_s.arg(name));

    LQTrackedPage* last = lastAppeared;
    if (last && last != this && trk_needsManuallyTrackAppearanceForLastPage()) {
        last->reportLeft();
        beneath_ = last;
        last->above_ = this;
    }
    lastAppeared = this;
    ZKAnalytics::getInstance().pageAppear(trackedName(name), properties);
}

void LQTrackedPage::trk_trackPageDisappear() {
    if (appearedAs_.isNull())
        return;
    // If the page beneath hides first, the overlay is reported as left here. With its link cut,
    // its own hide event then ends at the check below and isn't reported a second time.
    if (LQTrackedPage* above = above_) { // both go, and this one was reported when the other came
        parted();
        above->reportLeft();
        return;
    }
    const bool overlay = trk_needsManuallyTrackAppearanceForLastPage();
    LQTrackedPage* beneath = beneath_;
    if (overlay && !beneath)
        return;
    // The links go before the page beneath appears again; otherwise its next disappearance would
    // be taken for that of a covered page.
    parted();
    reportLeft();
    if (overlay)
        beneath->trk_trackPageAppear();
}

void LQTrackedPage::reportLeft() {
    lastAppeared = nullptr;
    ZKAnalytics::getInstance().pageDisAppear(trackedName(appearedAs_));
}

void LQTrackedPage::parted() {
    if (beneath_)
        beneath_->above_ = nullptr;
    if (above_)
        above_->beneath_ = nullptr;
    beneath_ = above_ = nullptr;
}
