#pragma once

#include <QUrl>
#include <QVariantMap>

class QAbstractButton;

// How the client is used: pages (see LQTrackedPage), clicks and events. Main
// thread only, except for commitEvent().
class LQStatistics {
public:
    static void setup(); // once, when the application has started

    static void commitEvent(const QString& event, const QVariantMap& params = {});
    // A click on a control of a page; without a page name, of the current one.
    static void sendClickEvent(const QString& control, const QString& page = {},
                               const QVariantMap& params = {});
    // The page that appears within the next half second was opened from this control.
    static void markNextPageShowFromControl(const QString& control, const QString& page = {});

    // The page that appeared last, even if it has gone since.
    static QString currentPageName();
    static void updateUser(const QString& nick, const QString& userId);

    static void setRealtimeTracking(bool on);
    static QUrl debugVerificationURL(); // empty when the service has no such page

private:
    friend class LQTrackedPage;
    static void setCurrentPageName(const QString& page);
    static QVariantMap takeNextPageParams();
};

void LQTrackLog(const QString& event, const QVariantMap& params = {});
void LQTrackClick3(const QString& page, const QString& control, const QVariantMap& params = {});

// Count every click on the button from now on, or take it for the way to the next page.
void LQTrackDefineClick(QAbstractButton* button, const QString& control, const QString& page = {},
                        const QVariantMap& params = {});
void LQTrackDefineOpen(QAbstractButton* button, const QString& control, const QString& page = {});
