#pragma once

#include <QVariantMap>

#include <memory>

class QObject;
class QWidget;

// A second base of widgets that count as pages: their showing and hiding is
// reported under the name that they give.
//
// A page that lies over another without hiding it (a separate window, an
// overlay) says so; the page beneath is then reported as left, and as back when
// the overlay goes.
class LQTrackedPage {
public:
    explicit LQTrackedPage(QWidget* widget);
    virtual ~LQTrackedPage();
    LQTrackedPage(const LQTrackedPage&) = delete;
    LQTrackedPage& operator=(const LQTrackedPage&) = delete;

    virtual QString trk_pageName() const { return {}; } // null: not counted
    virtual QVariantMap trk_pageParams() const { return {}; }
    virtual bool trk_needsManuallyTrackAppearanceForLastPage() const { return false; }

    // For a widget that becomes another page while it stays where it is:
    // disappear, then appear under the new name.
    void trk_trackPageAppear();
    void trk_trackPageDisappear();

private:
    void reportLeft();
    void parted();

    std::unique_ptr<QObject> watcher_;
    QString appearedAs_; // it leaves under the same name
    LQTrackedPage* beneath_ = nullptr;
    LQTrackedPage* above_ = nullptr;
};
