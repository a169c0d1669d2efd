#pragma once

#include "LQCommand.h"

#include <QStringList>

// Knows how to call one kind of provider.
class LQTypicalCommandExecutor {
public:
    virtual ~LQTypicalCommandExecutor() = default;
    virtual bool conformsToCommand(const LQCommand& provider) const = 0;
    virtual void exec(LQCommand& provider, const QVariantMap& param) = 0;
};

// Runs what no provider is registered for, by the URL's scheme.
class LQPluginCommandExecutor {
public:
    virtual ~LQPluginCommandExecutor() = default;
    virtual QStringList conformsToScheme() const = 0;
    virtual void exec(const QString& url, const QVariantMap& param) = 0;
};

class LQStaticCommandExecutor : public LQTypicalCommandExecutor {
public:
    bool conformsToCommand(const LQCommand& provider) const override;
    void exec(LQCommand& provider, const QVariantMap& param) override;
};

class LQFunctionRouteCommandExecutor : public LQTypicalCommandExecutor {
public:
    bool conformsToCommand(const LQCommand& provider) const override;
    void exec(LQCommand& provider, const QVariantMap& param) override;
};
