#include "DebuggingCommands.h"

#include "AppDelegate.h"
#include "Base/Environment/LQEnvironment.h"
#include "Base/Utils/LQURLUtils.h"
#include "Desktop/Debug/LQDebugManager.h"
#include "Shell/Command/LQCommandManager.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Alert/LQAlert.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Window/LQWindow.h"

#include <QDesktopServices>

using namespace Qt::StringLiterals;

namespace {

void track(bool on) {
    LQStatistics::setRealtimeTracking(on);
    LQToast::show(on ? u"实时日志上报已开启"_s : u"实时日志上报已关闭"_s);
    if (const QUrl page = LQStatistics::debugVerificationURL(); on && !page.isEmpty())
        QDesktopServices::openUrl(page);
}

void showEnvironment() {
    switch (LQEnvironment::environment().type()) {
    case LQEnvironment::Local:
    case LQEnvironment::Test:
        return LQToast::show(u"当前为调试环境"_s);
    case LQEnvironment::PreRelease:
        return LQToast::show(u"当前为预发环境"_s);
    default:
        return LQToast::show(u"当前为线上环境"_s);
    }
}

LQFunctionRouteCommand::Operation setEnvironment(LQEnvironment::Type type) {
    return [type](const QVariantMap&) {
        LQEnvironment::environment().setEnvironmentType(type);
        showEnvironment();
    };
}

// Checks once for an update at another address than the usual one.
void setUpgradeUrl() {
    static QString lastUpgradeUrl;
    LQAlert::askText(u"输入更新地址"_s, lastUpgradeUrl, u"检查更新"_s, [](const QString& text) {
        if (text.isEmpty())
            return;
        const QUrl url = LQURLUtils::URLWithUnicodeString(text);
        if (!url.scheme().startsWith("http"_L1) || !url.path().endsWith(".xml"_L1))
            return LQToast::show(u"地址格式错误"_s);
        lastUpgradeUrl = text;
        LQEnvironment::environment().setUpgradeFeedsUrl(text);
        AppDelegate::current().checkForUpdate(false);
        LQEnvironment::environment().setUpgradeFeedsUrl({});
    });
}

class LQDebuggingCommand : public LQFunctionRouteCommand {
public:
    LQDebuggingCommand()
        : LQFunctionRouteCommand(
              u"debug"_s,
              {
                  {u"track/on"_s, [](const QVariantMap&) { track(true); }},
                  {u"track/off"_s, [](const QVariantMap&) { track(false); }},
                  {u"env/show"_s, [](const QVariantMap&) { showEnvironment(); }},
                  {u"env/debug"_s, setEnvironment(LQEnvironment::Test)},
                  {u"env/preview"_s, setEnvironment(LQEnvironment::PreRelease)},
                  {u"env/release"_s, setEnvironment(LQEnvironment::Production)},
                  {u"panel/open"_s,
                   [](const QVariantMap&) {
                       if (QWidget* const window = LQWindow::keyWindow())
                           LQDebugManager::open(window);
                   }},
                  {u"panel/close"_s, [](const QVariantMap&) { LQDebugManager::close(); }},
                  {u"update/url"_s,
                   [](const QVariantMap&) { LQToast::show(LQEnvironment::environment().upgradeFeedsUrl()); }},
                  {u"update/seturl"_s, [](const QVariantMap&) { setUpgradeUrl(); }},
              }) {}
};

} // namespace

void registerDebuggingCommands() {
    LQCommandManager::sharedInstance().registerCommands<LQDebuggingCommand>();
}
