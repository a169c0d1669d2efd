/*
 * Two static commands are registered by alias, the web page executor by scheme. The proxy and the
 * executor's last branch go back into the router, so what they start passes the valves as a
 * command of its own. registerShellCommands() has to run before any of these is asked for, because
 * a command nobody knows is dropped.
 */
#include "ShellCommands.h"

#include "Base/Utils/LQURLUtils.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/LQCommandURL.h"
#include "Shell/LQShell.h"
#include "Widgets/Alert/LQAlert.h"
#include "Widgets/HUD/LQToast.h"

#include <QDesktopServices>

using namespace Qt::StringLiterals;

namespace {

class LQProxyCommand : public LQStaticCommand { // url
    void exec(const QVariantMap& param) override {
        // Only the inner URL travels on; the other parameters of the proxy command stay behind.
        if (const QString url = param.value(u"url"_s).toString(); !url.isEmpty())
            LQShell::sharedInstance().exec(url);
    }
};

class LQToastCommand : public LQStaticCommand { // message, duration in seconds
    void exec(const QVariantMap& param) override {
        const QString message = param.value(u"message"_s).toString();
        // A missing duration or one that is no number gives 0, and the toast is then shown without
        // a duration of ours.
        const double seconds = param.value(u"duration"_s).toDouble();
        if (seconds > 0)
            LQToast::show(message, seconds);
        else
            LQToast::show(message);
    }
};

class LQMacHttpURLCommandExecutor : public LQPluginCommandExecutor {
    QStringList conformsToScheme() const override { return {u"http"_s, u"https"_s}; }

    void exec(const QString& command, const QVariantMap& param) override {
        const QUrl url = LQURLUtils::URLWithUnicodeString(command);
        // "_outside" wins if both flags are set. The flag that decided is taken out of the
        // address, so the page opened does not get it. Without a flag the address goes to the goto
        // command, as a QUrl and not as text.
        if (LQFlag(param.value(u"_outside"_s)))
            QDesktopServices::openUrl(LQURLUtils::remakeURLByRemoveParameters(url, {u"_outside"_s}));
        else if (LQFlag(param.value(u"_alert"_s)))
            LQAlert::showWebContentWithURL(LQURLUtils::remakeURLByRemoveParameters(url, {u"_alert"_s}));
        else
            LQShell::sharedInstance().exec(u"lqcommand://goto"_s, {{u"url"_s, url}});
    }
};

} // namespace

// A second call adds no commands, since the first registration of an alias holds, but it puts a
// new executor in place for web pages.
void registerShellCommands() {
    LQCommandManager& manager = LQCommandManager::sharedInstance();
    manager.registerCommand<LQProxyCommand>(u"lqcommand://proxycommand"_s);
    manager.registerCommand<LQToastCommand>(u"lqcommand://system/toast"_s);
    manager.registerPluginCommandExecutor(std::make_shared<LQMacHttpURLCommandExecutor>());
}
