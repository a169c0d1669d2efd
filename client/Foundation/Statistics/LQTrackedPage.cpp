#include "LQTrackedPage.h"

#include "LQStatistics.h"
#include "ZKAnalytics.h"

#include <QEvent>
#include <QWidget>

namespace {

LQTrackedPage* lastAppeared = nullptr;

// Spontaneous events come from the desktop: a minimised page is still open.
class Watcher : public QObject {
public:
    explicit Watcher(LQTrackedPage& page) : m_page(page) {}

    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Show && !event->spontaneous())
            m_page.trk_trackPageAppear();
        else if (event->type() == QEvent::Hide && !event->spontaneous())
            m_page.trk_trackPageDisappear();
        return false;
    }

private:
    LQTrackedPage& m_page;
};

QString trackedName(const LQTrackedPage& page) {
    return QStringLiteral("Page_Jx") + page.trk_pageName();
}

} // namespace

LQTrackedPage::LQTrackedPage(QWidget* widget) : m_watcher(std::make_unique<Watcher>(*this)) {
    widget->installEventFilter(m_watcher.get());
}

LQTrackedPage::~LQTrackedPage() {
    parted();
    if (lastAppeared == this)
        lastAppeared = nullptr;
}

void LQTrackedPage::trk_trackPageAppear() {
    const QString name = trk_pageName();
    if (name.isNull())
        return;
    LQStatistics::setCurrentPageName(name);
    QVariantMap properties = trk_pageParams();
    properties.insert(LQStatistics::takeNextPageParams());
    properties.insert(QStringLiteral("trk_cnt"), u"k5gdl.%1.0.0"_qs.arg(name));

    LQTrackedPage* last = lastAppeared;
    if (last && last != this && trk_needsManuallyTrackAppearanceForLastPage()) {
        last->reportLeft();
        m_beneath = last;
        last->m_above = this;
    }
    lastAppeared = this;
    ZKAnalytics::getInstance().pageAppear(trackedName(*this), properties);
}

void LQTrackedPage::trk_trackPageDisappear() {
    if (trk_pageName().isNull())
        return;
    if (LQTrackedPage* above = m_above) { // both go, and this one was reported when the other came
        parted();
        above->reportLeft();
        return;
    }
    const bool overlay = trk_needsManuallyTrackAppearanceForLastPage();
    LQTrackedPage* beneath = m_beneath;
    if (overlay && !beneath)
        return;
    parted();
    reportLeft();
    if (overlay)
        beneath->trk_trackPageAppear();
}

void LQTrackedPage::reportLeft() {
    lastAppeared = nullptr;
    ZKAnalytics::getInstance().pageDisAppear(trackedName(*this));
}

void LQTrackedPage::parted() {
    if (m_beneath)
        m_beneath->m_above = nullptr;
    if (m_above)
        m_above->m_beneath = nullptr;
    m_beneath = m_above = nullptr;
}
