#pragma once

#include "LQSharingItem.h"

#include <QByteArray>
#include <QUrl>
#include <QVariantMap>

// The addresses that take an item to another service.
namespace SharePages {

// From the service's answer to a request for this type and identifier.
LQSharingItem item(const QVariantMap& content, const QString& type, const QString& identifier);

QUrl microblog(const LQSharingItem& item);
QUrl messenger(const LQSharingItem& item);
QUrl space(const LQSharingItem& item, const QString& link);

// The message with its first link replaced, or without it.
QString withLink(const QString& message, const QString& link);

// Links to the service's own site are too long for some.
bool needsShortLink(const QString& url);
QUrl shortLinkRequest(const QString& key, const QString& url);
QString shortLinkFrom(const QByteArray& answer); // null: there is none in it
QString microblogKeyA();
QString microblogKeyB();

} // namespace SharePages
