/*
 * Each executor pairs a type test with a call: conformsToCommand() tells by dynamic_cast whether a
 * provider is of its kind, and exec() then casts without checking, so the test has to come first.
 * A route provider makes its aliases from scheme and suffix, but finds the operation again by the
 * suffix alone.
 */
#include "LQCommandExecutor.h"

#include <algorithm>

using namespace Qt::StringLiterals;

QStringList LQFunctionRouteCommand::aliases() const {
    QStringList aliases;
    for (const Route& route : routes_)
        aliases << scheme_ + "://"_L1 + route.suffix;
    return aliases;
}

LQFunctionRouteCommand::Operation LQFunctionRouteCommand::mapAliasToSelector(const QString& alias) const {
    const auto route = std::ranges::find_if(
        routes_, [&](const Route& candidate) { return alias.endsWith(candidate.suffix); });
    return route == routes_.end() ? Operation() : route->operation;
}

bool LQStaticCommandExecutor::conformsToCommand(const LQCommand& provider) const {
    return dynamic_cast<const LQStaticCommand*>(&provider);
}

void LQStaticCommandExecutor::exec(LQCommand& provider, const QVariantMap& param) {
    static_cast<LQStaticCommand&>(provider).exec(param);
}

bool LQFunctionRouteCommandExecutor::conformsToCommand(const LQCommand& provider) const {
    return dynamic_cast<const LQFunctionRouteCommand*>(&provider);
}

void LQFunctionRouteCommandExecutor::exec(LQCommand& provider, const QVariantMap& param) {
    const QString alias = param.value(u"_alias"_s).toString();
    if (const auto operation = static_cast<LQFunctionRouteCommand&>(provider).mapAliasToSelector(alias))
        operation(param);
}
