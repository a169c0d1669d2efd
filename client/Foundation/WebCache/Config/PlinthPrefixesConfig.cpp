/*
 * Decides which app an address belongs to, and lays the rules of a document over those in force.
 * Rules enter through setRules, which also rebuilds the sorted prefixes for findAppName and the
 * set of names for isValidAppName; assigning rules directly would leave both outdated.
 * mergeWithConfig works on a new record and returns it or an error, so the caller decides when to
 * replace the one in use.
 */
#include "PlinthPrefixesConfig.h"

#include "WebCache/PlinthError.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString removed = u"-1"_s;

LQError invalidRule(const QString& text) {
    return plinthError(PlinthInvalidRule, text);
}

// "host/a/" becomes "//host/a/". An empty prefix stays empty.
QString formatCommonPrefix(const QString& prefix) {
    return prefix.isEmpty() || prefix.startsWith("//"_L1) ? prefix : u"//"_s + prefix;
}

// What follows a prefix never begins with a slash.
QString formatSubPrefix(const QString& start) {
    // Drops one slash: "/shop/" becomes "shop/", and "/" becomes the empty start.
    return start.startsWith(u'/') ? start.mid(1) : start;
}

} // namespace

const std::vector<QZVProperty<PlinthPrefixesConfig>>& PlinthPrefixesConfig::properties() {
    // Reading goes through setRules to keep the derived members in step. A value that is no object
    // gives an empty table.
    constexpr auto setRulesOf = [](PlinthPrefixesConfig& record, const QJsonValue& value) {
        record.setRules(value.toObject());
    };
    static const auto list = with<PlinthPrefixesConfig>(
        {QZVSerializable::property<PlinthPrefixesConfig, &PlinthPrefixesConfig::rules, setRulesOf>("rules")});
    return list;
}

PlinthPrefixesConfig PlinthPrefixesConfig::fromDocument(const QJsonObject& document,
                                                        PlinthPrefixesConfig record) {
    QJsonObject saved = document;
    // If a document has both keys, "prefixes" wins.
    if (document.contains("prefixes"_L1)) // what the service calls them
        saved.insert("rules"_L1, document["prefixes"_L1]);
    return configFromDictionary(saved, std::move(record));
}

void PlinthPrefixesConfig::setRules(const QJsonObject& table) {
    rules = table;
    order_ = table.keys();
    std::ranges::stable_sort(order_, std::ranges::greater(), &QString::size);
    appNames_.clear();
    for (const QJsonValue rule : table) {
        for (const QJsonValue name : rule.toObject())
            appNames_.insert(name.toString());
    }
    // Values that aren't texts were added as an empty name, which must not pass as a valid app.
    appNames_.remove({});
}

QString PlinthPrefixesConfig::findAppName(const QString& address) const {
    for (const QString& prefix : order_) {
        if (!address.startsWith(prefix))
            continue;
        const QJsonObject rule = rules[prefix].toObject();
        const QString all = rule["*"_L1].toString();
        // A prefix without a final slash stands for exactly one address. For "//h/a" the address
        // "//h/ab" gets no app, and shorter prefixes such as "//h/" aren't tried.
        if (!prefix.endsWith(u'/'))
            return address == prefix ? all : QString();
        if (!all.isEmpty())
            return all;
        const QString rest = address.mid(prefix.size());
        QString longest;
        for (const QString& start : rule.keys()) {
            if (start.size() > longest.size() && rest.startsWith(start))
                longest = start;
        }
        // Under "//h/" with {"shop/": A, "": B}, "//h/shop/x" gives A and "//h/i.html" gives B
        // through the empty start. "//h/other/x" matches no start and has a further folder, so the
        // next shorter prefix is tried.
        if (!longest.isEmpty() || !rest.contains(u'/'))
            return rule[longest].toString();
    }
    return {};
}

std::variant<PlinthPrefixesConfig, LQError>
PlinthPrefixesConfig::mergeWithConfig(const PlinthPrefixesConfig& document) const {
    PlinthPrefixesConfig merged;
    merged.version = document.version;
    merged.env = document.env;
    merged.locale = document.locale;
    merged.setType(document.type == Full ? Full : type);
    // A full document starts from an empty table, any other from a copy of the rules in force.
    QJsonObject table = document.type == Full ? QJsonObject() : rules;
    for (auto entry = document.rules.begin(); entry != document.rules.end(); ++entry) {
        if (!entry.value().isObject())
            return invalidRule(u"Rule is not a dictionary"_s);
        const QString prefix = formatCommonPrefix(entry.key());
        const QJsonObject changes = entry.value().toObject();
        // A text under "*" settles the prefix: "-1" removes its rule, another name replaces the
        // rule with all its starts. Other entries beside it are ignored.
        if (const QJsonValue all = changes["*"_L1]; all.isString()) {
            if (all.toString() == removed)
                table.remove(prefix);
            else
                table.insert(prefix, QJsonObject{{"*"_L1, all}});
            continue;
        }
        if (!prefix.endsWith(u'/'))
            return invalidRule(u"Prefix without * rule not ends with /"_s);
        QJsonObject rule = table[prefix].toObject();
        // An old "*" has to go, because findAppName would return it before looking at the starts.
        // The remaining starts are kept: {"": A, "b/": B} changed by {"b/": "-1"} leaves {"": A}.
        rule.remove("*"_L1);
        for (auto change = changes.begin(); change != changes.end(); ++change) {
            if (!change.value().isString())
                return invalidRule(u"AppName is not a string"_s);
            const QString start = formatSubPrefix(change.key());
            if (change.value().toString() == removed)
                rule.remove(start);
            else
                rule.insert(start, change.value());
        }
        table.insert(prefix, rule);
    }
    merged.setRules(table);
    return merged;
}
