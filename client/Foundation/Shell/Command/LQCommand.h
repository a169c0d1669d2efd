#pragma once

#include <QVariantMap>

#include <functional>
#include <vector>

// Something that performs commands. One object a type serves all its aliases.
class LQCommand {
public:
    virtual ~LQCommand() = default;
    // Whether someone has to be signed in first.
    virtual bool accessNeedAuthority() const { return false; }
};

class LQStaticCommand : public LQCommand {
public:
    virtual void exec(const QVariantMap& param) = 0;
};

// Several commands, told apart by how their alias ends; the first that fits is
// run. Unlike the registry this looks at the letters' case.
class LQFunctionRouteCommand : public LQCommand {
public:
    using Operation = std::function<void(const QVariantMap& param)>;
    struct Route {
        QString suffix;
        Operation operation;
    };

    explicit LQFunctionRouteCommand(std::vector<Route> routes) : m_routes(std::move(routes)) {}
    Operation mapAliasToSelector(const QString& alias) const; // empty: none of them

private:
    std::vector<Route> m_routes;
};
