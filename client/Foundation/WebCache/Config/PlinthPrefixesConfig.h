#pragma once

#include "Base/Core/LQError.h"
#include "PlinthConfig.h"

#include <QSet>

#include <variant>

// Which app an address belongs to. Addresses and prefixes are without scheme: "//host/path".
struct PlinthPrefixesConfig : PlinthConfig {
    // Prefix → rule. A rule is {"*": app} for all below the prefix, or names an app
    // for each start of the rest; the empty one stands for files right below.
    QJsonObject rules;

    void setRules(const QJsonObject& table);
    bool isValidAppName(const QString& name) const { return appNames_.contains(name); }
    // The longest prefix decides, then the longest start. Null: none.
    QString findAppName(const QString& address) const;

    // The rules in force with those of a document laid over them, in which the
    // name "-1" removes. A document with one bad rule changes nothing.
    std::variant<PlinthPrefixesConfig, LQError> mergeWithConfig(const PlinthPrefixesConfig& document) const;

    static PlinthPrefixesConfig fromDocument(const QJsonObject& document, PlinthPrefixesConfig record = {});
    static const std::vector<QZVProperty<PlinthPrefixesConfig>>& properties();

private:
    QSet<QString> appNames_;
    QStringList order_; // prefixes, the longest first
};
