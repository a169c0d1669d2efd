#include "LQCommonAdapter.h"

#include "Base/Environment/LQEnvironment.h"
#include "Gateway/LQHTTPManager.h"
#include "Settings/LQGlobalConfiguration.h"
#include "Shell/LQShell.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Href/LQCommon.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Style/LQStyleAdapter.h"
#include "Widgets/Style/ToolTipStyle.h"
#include "Widgets/Window/LQWindowControlView.h"
#include "platform/NotificationCenter.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

quint64 gatewayEnvironment(quint64 type) {
    switch (type) {
    case LQEnvironment::Test:
        return 0;
    case LQEnvironment::PreRelease:
        return 1;
    default:
        return 2;
    }
}

void styleDidChange(const platform::Notification&) {
    LQStyleAdapter::updateStyle();
    LQTrackLog(u"appearance"_s, {{u"style"_s, LQStyle::currentStyle()->isNight ? u"dark"_s : u"light"_s}});
}

} // namespace

void LQCommonAdapter::setUp() {
    QApplication::setStyle(new ToolTipStyle);
    LQCommon::registerHrefClickHandler(
        [](QObject*, const QString& href) { LQShell::sharedInstance().exec(href); });
    LQEnvironment::registerEnvironmentChangeHandler(
        [](quint64 type) { LQHTTPManager::manager().setEnvironmentType(gatewayEnvironment(type)); });
    LQEnvironment::environment().setEnvironmentType(LQEnvironment::Production);
    platform::NotificationCenter::defaultCenter().addObserver(qApp, LQStyleDidChangeNotification,
                                                              styleDidChange);
    LQWindowControlView::registerCloseFeature([] { return LQGlobalConfiguration::closeFeature(); });
    LQStyle::currentStyle(); // its first use announces it
}
