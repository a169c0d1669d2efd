/*
 * addRules() sorts the rules into one list a scheme, and rewrite() tries the list of the URL's
 * scheme until a rule gives a result. A rule matches the URL's text, fills its template and parses
 * the outcome into a new alias with parameters. The chain only answers; running the new command is
 * up to the caller.
 */
#include "LQRewriteChain.h"

#include "Shell/LQCommandURL.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// http and https share their rules.
QString schemeKey(const QString& scheme) {
    const QString key = scheme.toLower();
    return key == "https"_L1 ? u"http"_s : key;
}

} // namespace

LQRewriteRule::LQRewriteRule(const QString& regexp, const QString& outputTemplate, const QString& scheme,
                             quint64 weight)
    : regexp_(regexp), template_(outputTemplate), scheme_(schemeKey(scheme)),
      weight_(std::make_shared<std::atomic<quint64>>(weight)) {}

std::optional<LQRewriteResult> LQRewriteRule::rewrite(const LQCommandURL& url) const {
    // The expression may fit anywhere in the text; one that has to fit all of it needs its own
    // anchors.
    const auto found = regexp_.match(url.text);
    if (!found.hasMatch())
        return {};
    QString text = template_;
    for (int group = 0; group <= found.lastCapturedIndex(); ++group) {
        if (found.hasCaptured(group))
            text.replace(u'$' + QString::number(group), found.captured(group));
    }
    for (const auto& [key, value] : url.parameters.asKeyValueRange()) {
        text.replace("$Query."_L1 + key, value.toString());
        text.replace("$!Query."_L1 + key, value.toString());
    }
    // A placeholder still here names a parameter the URL lacks, so the rule does not fit and the
    // chain tries the next one.
    if (text.contains("$Query."_L1))
        return {};
    const auto output = LQCommandURL::parse(text);
    if (!output)
        return {};
    LQRewriteResult result{url.text, output->alias, url.parameters};
    for (const auto& [key, value] : output->parameters.asKeyValueRange()) {
        // An optional placeholder that was not filled drops its parameter; otherwise the provider
        // would get the text "$!Query.key" as a value.
        if (!value.toString().startsWith("$!Query."_L1))
            result.param[key] = value;
    }
    return result;
}

LQRewriteChain& LQRewriteChain::sharedInstance() {
    static LQRewriteChain chain;
    return chain;
}

void LQRewriteChain::addRules(const QList<LQRewriteRule>& rules) {
    if (rules.isEmpty())
        return;
    QHash<QString, QList<LQRewriteRule>> groups;
    for (const LQRewriteRule& rule : rules) {
        auto& group = groups[rule.scheme_];
        if (std::ranges::none_of(group, [&](const auto& other) { return other.regexp_ == rule.regexp_; }))
            group << rule;
    }
    // Stable, so equal weights keep the given order: 0, 5, 0 become first, third, second.
    for (auto& group : groups)
        std::ranges::stable_sort(group, {}, [](const auto& rule) { return rule.weight_->load(); });
    const std::lock_guard lock(mutex_);
    rules_ = std::move(groups);
}

std::optional<LQRewriteResult> LQRewriteChain::rewrite(const QString& text) const {
    const auto url = LQCommandURL::parse(text);
    if (!url || url->scheme().isEmpty())
        return {};
    QList<LQRewriteRule> rules;
    {
        // The lock covers only taking the list, so matching holds up nobody and goes on
        // undisturbed if addRules() replaces the table.
        const std::lock_guard lock(mutex_);
        rules = rules_.value(schemeKey(url->scheme()));
    }
    for (const LQRewriteRule& rule : rules) {
        // The chain holds copies, so changing this on the caller's rule after addRules() has no
        // effect.
        if (!rule.enable)
            continue;
        if (auto result = rule.rewrite(*url)) {
            // The copy shares its counter with the stored rule. The order in the table stays as it
            // is until the next addRules().
            ++*rule.weight_;
            return result;
        }
    }
    return {};
}
