#pragma once

#include <QHash>
#include <QRegularExpression>
#include <QVariantMap>

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>

struct LQCommandURL;

struct LQRewriteResult {
    QString input;     // the rewritten URL
    QString output;    // the new alias
    QVariantMap param; // of both URLs, the new one's first
};

// Makes one URL of another.
//
// In the template "$0", "$1", ... stand for what the expression and its groups
// found; "$Query.key" for a parameter that the URL must have, "$!Query.key" for
// one that it may have.
class LQRewriteRule {
public:
    LQRewriteRule(const QString& regexp, const QString& outputTemplate, const QString& scheme,
                  quint64 weight = 0);

    std::optional<LQRewriteResult> rewrite(const LQCommandURL& url) const;

    bool enable = true;

private:
    friend class LQRewriteChain;
    QRegularExpression regexp_;
    QString template_;
    QString scheme_;
    // Rules with less of it go first. Grows with each use, also for copies of the rule.
    std::shared_ptr<std::atomic<quint64>> weight_;
};

class LQRewriteChain {
public:
    static LQRewriteChain& sharedInstance();

    // In place of all earlier ones, in the order of their weight now; no rules change
    // nothing. Of two with the same expression and scheme the first holds.
    void addRules(const QList<LQRewriteRule>& rules);
    // By the first rule of the URL's scheme that fits.
    std::optional<LQRewriteResult> rewrite(const QString& url) const;

private:
    LQRewriteChain() = default;

    mutable std::mutex mutex_;
    QHash<QString, QList<LQRewriteRule>> rules_;
};
