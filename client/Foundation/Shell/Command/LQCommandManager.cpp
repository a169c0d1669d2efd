/*
 * Registration makes one provider a type and ties its aliases to it. A command is then resolved in
 * two steps: lookup() leads from the alias to the entity, lookupExecutorForCommand() from the
 * entity to the executor that can call its provider. Schemes served without a provider have a
 * table of their own.
 */
#include "LQCommandManager.h"

#include <cxxabi.h>
#include <ranges>

LQCommandManager& LQCommandManager::sharedInstance() {
    static LQCommandManager manager;
    return manager;
}

LQCommandManager::LQCommandManager() {
    registerCommandExecutor(std::make_unique<LQStaticCommandExecutor>());
    registerCommandExecutor(std::make_unique<LQFunctionRouteCommandExecutor>());
}

void LQCommandManager::registerCommand(std::type_index type,
                                       const std::function<std::unique_ptr<LQCommand>()>& make,
                                       const QString& alias) {
    // Leaves before commands_ is touched, so a type that loses its only alias gets neither an
    // entry nor a provider.
    if (lookup(alias))
        return;
    LQCommandEntity& command = commands_[type];
    // Later aliases of the type share this provider. Its need for a sign-in is asked once, here,
    // so a later change of the answer has no effect.
    if (!command.provider) {
        command.provider = make();
        command.accessNeedAuthority = command.provider->accessNeedAuthority();
    }
    command.aliases << alias;
    // The pointer stays valid because std::map never moves its nodes when others are added; a
    // container that moves its elements would break every alias.
    aliases_.insert(alias.toLower(), &command);
}

const LQCommandEntity* LQCommandManager::lookup(const QString& alias) const {
    return aliases_.value(alias.toLower());
}

QStringList LQCommandManager::exportRegisteredCommand() const {
    QStringList commands;
    for (const auto& [type, command] : commands_) {
        // The demangled name comes from malloc, hence std::free. It is null on failure, and then
        // the raw type name is written.
        const std::unique_ptr<char, decltype(&std::free)> name(
            abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), std::free);
        for (const QString& alias : command.aliases)
            commands << alias.toLower() + u',' + QString::fromLatin1(name ? name.get() : type.name());
    }
    return commands;
}

void LQCommandManager::registerCommandExecutor(std::unique_ptr<LQTypicalCommandExecutor> executor) {
    executors_.push_back(std::move(executor));
}

LQTypicalCommandExecutor* LQCommandManager::lookupExecutorForCommand(const LQCommandEntity& command) const {
    for (const auto& executor : executors_ | std::views::reverse) {
        if (executor->conformsToCommand(*command.provider))
            return executor.get();
    }
    return nullptr;
}

void LQCommandManager::registerPluginCommandExecutor(std::shared_ptr<LQPluginCommandExecutor> executor) {
    for (const QString& scheme : executor->conformsToScheme())
        pluginExecutors_.insert(scheme.toLower(), executor);
}

LQPluginCommandExecutor* LQCommandManager::lookupPluginCommandExecutorForScheme(const QString& scheme) const {
    return pluginExecutors_.value(scheme.toLower()).get();
}
