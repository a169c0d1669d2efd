#pragma once

#include "PlinthConfig.h"
#include "WebCache/PlinthSettings.h"

#include <QList>
#include <QNetworkReply>

#include <optional>

// The kinds of documents, by their number in addresses.
enum class ConfigKind { Entry = 0, Common = 1, Package = 5, Customs = 6, Prefixes = 7 };

// Asks for the newest document, whatever its version.
inline const QString PlinthConfigForceUpdateVersion = QStringLiteral("1712965854600");

struct ConfigVersions {
    QString from; // "0": a complete document
    QString next;
    bool operator==(const ConfigVersions&) const = default;
};

// What to ask for when a kind's next version is announced; nothing when it isn't
// newer. `recoveryInterval` (ms): age at which a complete document is due.
std::optional<ConfigVersions> configVersionsToAsk(const PlinthConfig& current, const QString& next,
                                                  const PlinthSettings& settings, qint64 recoveryInterval,
                                                  double now);

// `group`: see targetGroup().
QString configUrl(const PlinthSettings& settings, ConfigKind kind, const ConfigVersions& versions,
                  const QString& group);

// Which variant of the pages this user gets: a letter from a to c. The partner
// site's cookie "abt" says so; anything else there means a.
QString targetGroup();
void setTargetGroup(const QString& cookie);

// The local clock less the service's, in ms, by an answer's "Date" and "Age".
// Nothing when the answer took too long to tell. Times in seconds since 1970.
std::optional<qint64> serverTimeOffset(const QList<QNetworkReply::RawHeaderPair>& headers, double start,
                                       double end);
