/*
 * Both exec() meet in run(), which parses the URL, merges the parameters and sends the alias into
 * the valves. A valve or provider may call exec() again while its own command is still running;
 * the new command then takes the whole way from the start. The rest are questions to the command
 * and rewrite tables, and switches for the logs.
 */
#include "LQShell.h"

#include "Base/Core/LQLogFactory.h"
#include "LQCommandURL.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/Rewrite/LQRewriteChain.h"

using namespace Qt::StringLiterals;

namespace {

const QString flag = u"LQShell"_s;

QString dump(const QVariantMap& param) {
    QStringList entries;
    // Values that have no text form appear by their type name.
    for (const auto& [key, value] : param.asKeyValueRange())
        entries << u" %1=%2"_s.arg(key, value.canConvert<QString>() ? value.toString()
                                                                    : QString::fromLatin1(value.typeName()));
    return u"{%1 }"_s.arg(entries.join(u','));
}

} // namespace

LQShell& LQShell::sharedInstance() {
    static LQShell shell;
    return shell;
}

LQShell::LQShell() {
    // LQValves.cpp logs under the same flag, so this silences the valves too.
    LQLogFactory::sharedInstance().setLogLevel(LQLogNothing, flag);
}

void LQShell::exec(const QString& url) {
    LQLog(flag, u"Preprocessing alias：%1"_s.arg(url));
    run(url, {}, u"exec:"_s);
}

void LQShell::exec(const QString& url, const QVariantMap& param) {
    LQLog(flag, u"Execute Command alias：%1 , param：%2"_s.arg(url, dump(param)));
    run(url, param, u"exec:param:"_s);
}

void LQShell::run(const QString& url, QVariantMap param, const QString& accessPoint) {
    const auto command = LQCommandURL::parse(url);
    if (!command)
        return;
    // Here insert() overwrites: with {a: 1} from the caller and "?a=2" in the URL, the provider
    // gets "2". The router's three keys follow after it, so neither the URL nor the caller can set
    // them.
    param.insert(command->parameters);
    param[u"_accessPoint"_s] = accessPoint;
    param[u"_originalAlias"_s] = url;
    param[u"_alias"_s] = command->alias;
    // Recorded ahead of the valves, so commands that are later dropped or rewritten are in the
    // list as well.
    if (recordsExecLog_)
        execLog_ << command->alias;
    LQPipelineValve::sharedInstance().invoke(command->alias, param);
}

bool LQShell::canExec(const QString& alias) const {
    return alias.startsWith("http"_L1, Qt::CaseInsensitive) ||
           LQCommandManager::sharedInstance().lookup(alias);
}

bool LQShell::canRewrite(const QString& url) const {
    // This does the rewriting and throws the result away; a hit still adds to the rule's weight.
    return url.startsWith("http"_L1, Qt::CaseInsensitive) && LQRewriteChain::sharedInstance().rewrite(url);
}

void LQShell::configPipeline(std::unique_ptr<LQPipelineConfiguration> configuration) {
    LQPipelineValve::sharedInstance().setup(std::move(configuration));
}

void LQShell::turnOnDebugLog() {
    LQLogFactory::sharedInstance().setLogLevel(LQLogDebug, flag);
}

// The default argument is evaluated where the call stands, so it names the calling function.
void LQShell::printInvokeEntryPoint(std::source_location caller) {
    LQLog(flag, u"Invoke LQShell Entry Point: %1"_s.arg(QString::fromUtf8(caller.function_name())),
          LQLogDebug, caller);
}
