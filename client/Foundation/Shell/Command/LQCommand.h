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

// Several commands of one scheme, told apart by how their alias ends; the first
// that fits is run. Unlike the registry this looks at the letters' case.
class LQFunctionRouteCommand : public LQCommand {
public:
    using Operation = std::function<void(const QVariantMap& param)>;
    struct Route {
        QString suffix; // all after "scheme://"
        Operation operation;
    };

    LQFunctionRouteCommand(const QString& scheme, std::vector<Route> routes)
        : scheme_(scheme), routes_(std::move(routes)) {}
    QStringList aliases() const;                              // of all its commands
    Operation mapAliasToSelector(const QString& alias) const; // empty: none of them

private:
    QString scheme_;
    std::vector<Route> routes_;
};
