/*
 * The stations between the router and a command's provider. A valve passes the command on, ends
 * it, or ends it and starts another through LQShell::exec(). The sign-in and rewrite valves do the
 * last, so the new command runs through all valves again with parameters written for it. The
 * executor valve closes the chain and calls the provider or, for want of one, the plugin for the
 * scheme.
 */
#include "LQValves.h"

#include "Base/Core/LQLogFactory.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/LQCommandURL.h"
#include "Shell/LQShell.h"
#include "Shell/Rewrite/LQRewriteChain.h"

using namespace Qt::StringLiterals;

namespace {

const QString flag = u"LQShell"_s;

} // namespace

void LQParameterFilterValve::invoke(const QString& alias, QVariantMap& param) {
    LQLog(flag, u"LQParameterFilterValve invoke: "_s + alias);
    pass(alias, param);
}

void LQAuthorityValve::invoke(const QString& alias, QVariantMap& param) {
    const LQCommandEntity* const command = LQCommandManager::sharedInstance().lookup(alias);
    // An alias nobody registered needs a sign-in only by "_login". If it is rewritten later, the
    // new alias comes through here and is checked by its own entry.
    const bool needed = LQFlag(param.value(u"_login"_s)) || (command && command->accessNeedAuthority);
    const auto service =
        needed ? LQPipelineValve::sharedInstance().configuration().authorityService() : nullptr;
    if (!service || service->isLogin())
        return pass(alias, param);
    LQLog(flag, u"LQAuthorityValve need login first, goto login [%1] and then return to [%2]"_s.arg(
                    service->loginCommand(), alias));
    // The command ends here; its URL and all its parameters travel with the login command, so that
    // it can be run afterwards. The login command must not need a sign-in itself, or it would
    // start itself over and over.
    LQShell::sharedInstance().exec(
        service->loginCommand(),
        {{u"_returnAlias"_s, param.value(u"_originalAlias"_s)}, {u"_returnParam"_s, param}});
}

void LQRewriteValve::invoke(const QString& alias, QVariantMap& param) {
    const bool isWebPage = alias.startsWith("http://"_L1, Qt::CaseInsensitive) ||
                           alias.startsWith("https://"_L1, Qt::CaseInsensitive);
    // Registered commands skip the rules. Web pages are tried even so, since a rule may turn a
    // page into a command.
    if (!isWebPage && LQCommandManager::sharedInstance().lookup(alias))
        return pass(alias, param);
    const QString input = isWebPage ? alias : param.value(u"_originalAlias"_s).toString();
    if (const auto result = LQRewriteChain::sharedInstance().rewrite(input)) {
        LQLog(flag, u"LQRewriteValve rewrite [%1] to [%2]"_s.arg(input, result->output));
        // The rule's parameters replace those of the same name. The router then writes its own
        // three anew, so "_alias" names the new command. Rules must not lead back to one another,
        // as nothing here ends such a circle.
        QVariantMap rewritten = param;
        rewritten.insert(result->param);
        LQShell::sharedInstance().exec(result->output, rewritten);
    } else if (isWebPage) {
        pass(alias, param);
    } else {
        LQLog(flag, u"alias %1 can not find command, and also can not rewrite."_s.arg(input));
    }
}

void LQExecutorValve::invoke(const QString& alias, QVariantMap& param) {
    const LQCommandManager& manager = LQCommandManager::sharedInstance();
    // A registered command ends here even if no executor fits it; the plugins are not asked.
    if (const LQCommandEntity* const command = manager.lookup(alias)) {
        if (LQTypicalCommandExecutor* const executor = manager.lookupExecutorForCommand(*command))
            executor->exec(*command->provider, param);
        return;
    }
    const auto url = LQCommandURL::parse(alias);
    if (!url)
        return;
    // The alias has lost its query, so the plugin gets the URL as it was given to the router. An
    // alias without a scheme finds no plugin and is dropped.
    if (LQPluginCommandExecutor* const executor = manager.lookupPluginCommandExecutorForScheme(url->scheme()))
        executor->exec(param.value(u"_originalAlias"_s).toString(), param);
}

// The order matters: the sign-in check has to come before anything runs, and the executor valve
// must be last because it never passes a command on. Each call makes new valves, since setup()
// takes them over.
std::vector<std::unique_ptr<LQAbstractValve>> LQMacPipelineConfiguration::valveChain() const {
    std::vector<std::unique_ptr<LQAbstractValve>> chain;
    chain.push_back(std::make_unique<LQParameterFilterValve>());
    chain.push_back(std::make_unique<LQAuthorityValve>());
    chain.push_back(std::make_unique<LQRewriteValve>());
    chain.push_back(std::make_unique<LQExecutorValve>());
    return chain;
}
