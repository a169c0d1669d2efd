#pragma once

#include "LQCommandExecutor.h"

#include <QHash>

#include <map>
#include <memory>
#include <typeindex>

// A provider with all its names.
struct LQCommandEntity {
    QStringList aliases; // as registered, the first first
    std::unique_ptr<LQCommand> provider;
    bool accessNeedAuthority = false;
};

// Who performs which command. Filled at start-up, on the main thread; nothing
// is ever taken out. Aliases and schemes are the same in either case.
class LQCommandManager {
public:
    static LQCommandManager& sharedInstance();

    // The first registration of an alias wins.
    template <class Provider>
    void registerCommand(const QString& alias) {
        registerCommand(
            typeid(Provider), [] { return std::make_unique<Provider>(); }, alias);
    }
    // All commands of a provider that lists them itself.
    template <std::derived_from<LQFunctionRouteCommand> Provider>
    void registerCommands() {
        for (const QString& alias : Provider().aliases())
            registerCommand<Provider>(alias);
    }
    const LQCommandEntity* lookup(const QString& alias) const; // null: unknown

    QStringList exportRegisteredCommand() const; // "alias,provider", in no order

    // Later executors go before earlier ones.
    void registerCommandExecutor(std::unique_ptr<LQTypicalCommandExecutor> executor);
    LQTypicalCommandExecutor* lookupExecutorForCommand(const LQCommandEntity& command) const;
    void registerPluginCommandExecutor(std::shared_ptr<LQPluginCommandExecutor> executor);
    LQPluginCommandExecutor* lookupPluginCommandExecutorForScheme(const QString& scheme) const;

private:
    LQCommandManager();
    void registerCommand(std::type_index type, const std::function<std::unique_ptr<LQCommand>()>& make,
                         const QString& alias);

    std::map<std::type_index, LQCommandEntity> commands_;
    QHash<QString, const LQCommandEntity*> aliases_;
    std::vector<std::unique_ptr<LQTypicalCommandExecutor>> executors_;
    QHash<QString, std::shared_ptr<LQPluginCommandExecutor>> pluginExecutors_;
};
