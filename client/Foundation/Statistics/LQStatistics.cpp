/*
 * Passes clicks and other usage events on to ZKAnalytics, which setup() has to give an identity
 * and a file sink before the first of them. The state shared here is the current page's name,
 * which LQTrackedPage sets and clicks without a page name fall back on, and the origin that a
 * click leaves for the next page, which LQTrackedPage takes when it appears. That state has no
 * lock.
 */
#include "LQStatistics.h"

#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "EventFile.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/MainThread.h"
#include "platform/Paths.h"

#include <QAbstractButton>
#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

struct State {
    QString currentPage;
    QVariantMap nextPageParams;
};

State& state() {
    static State state;
    return state;
}

QString pageOrCurrent(const QString& page) {
    // Only a null name means the current page; an empty one that isn't null is used as it stands.
    return page.isNull() ? state().currentPage : page;
}

} // namespace

void LQStatistics::setup() {
    using platform::ApplicationLifecycle;
    ZKAnalytics::getInstance().setIdentity({.appKey = LQServiceSettings::appKey,
                                            .secret = LQServiceSettings::statisticsSecret,
                                            .channel = LQEnvironment::environment().channelID()});
    ZKAnalytics::getInstance().setSink(
        std::make_shared<EventFile>(platform::paths::clientApplicationSupport() + u"/statistics.jsonl"_s));
    ApplicationLifecycle& application = ApplicationLifecycle::instance();
    QObject::connect(&application, &ApplicationLifecycle::didBecomeActive, &application, [] {
        ZKAnalytics::getInstance().sendControlHit(u"Page_Jxhomerecommend"_s, u"App-active"_s, {});
    });
    commitEvent(u"AppLaunch"_s);
}

void LQStatistics::commitEvent(const QString& event, const QVariantMap& params) {
    ZKAnalytics::getInstance().sendCustomHit(event, params);
}

void LQStatistics::sendClickEvent(const QString& control, const QString& page, const QVariantMap& params) {
    if (control.isEmpty())
        return;
    // "player.next" is reported as "Button-player_next".
    const QString name = QString(control).replace(u'.', u'_');
    ZKAnalytics::getInstance().sendControlHit(u"Page_Jx"_s + pageOrCurrent(page), u"Button-"_s + name,
                                              params);
}

void LQStatistics::markNextPageShowFromControl(const QString& control, const QString& page) {
    // Page "Home" and control "play" give "k5gdl.Home.play". Both values go into one arg() call,
    // so a "%2" within the page name isn't replaced.
    state().nextPageParams = {{u"trk-url"_s, u"k5gdl.%1.%2"_s.arg(pageOrCurrent(page), control)}};
    // Taking also clears, so an origin that no page has claimed by then is dropped.
    platform::runOnMainThreadAfter(std::chrono::milliseconds(500), qApp, [] { takeNextPageParams(); });
}

QVariantMap LQStatistics::takeNextPageParams() {
    // Leaves an empty map behind: one click is credited to one page at most.
    return std::exchange(state().nextPageParams, {});
}

QString LQStatistics::currentPageName() {
    return state().currentPage;
}

void LQStatistics::setCurrentPageName(const QString& page) {
    state().currentPage = page;
}

void LQStatistics::updateUser(const QString& nick, const QString& userId) {
    ZKAnalytics::getInstance().updateUserAccount(nick, userId);
}

void LQStatistics::setRealtimeTracking(bool on) {
    ZKAnalytics::getInstance().setRealTimeDebug(on);
}

QUrl LQStatistics::debugVerificationURL() {
    if (LQServiceSettings::statisticsHost.isEmpty())
        return {};
    return QUrl(u"http://%1/validate/verify?debugKey=%2"_s.arg(LQServiceSettings::statisticsHost,
                                                               LQEnvironment::environment().zkdid()));
}

void LQTrackLog(const QString& event, const QVariantMap& params) {
    LQStatistics::commitEvent(event, params);
}

void LQTrackClick3(const QString& page, const QString& control, const QVariantMap& params) {
    LQStatistics::sendClickEvent(control, page, params);
}

void LQTrackDefineClick(QAbstractButton* button, const QString& control, const QString& page,
                        const QVariantMap& params) {
    // The button is also the context object, so the connection ends with it. The lambda keeps
    // copies of its values, and a null page is resolved at each click, not here.
    QObject::connect(button, &QAbstractButton::clicked, button,
                     [=] { LQStatistics::sendClickEvent(control, page, params); });
}

void LQTrackDefineOpen(QAbstractButton* button, const QString& control, const QString& page) {
    // Qt calls slots in the order of their connection. A handler that shows the page directly has
    // to be connected after this one, or the page appears before its origin is marked.
    QObject::connect(button, &QAbstractButton::clicked, button,
                     [=] { LQStatistics::markNextPageShowFromControl(control, page); });
}
