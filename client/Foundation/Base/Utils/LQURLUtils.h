#pragma once

#include <QSizeF>
#include <QStringList>
#include <QUrl>
#include <QVariantMap>

namespace LQURLUtils {

// Escapes the characters that mean something in a URL, and the space; letters
// of every script stay as they are.
QString URLEncodedString(const QString& text);
// Null for a broken escape. "+" stays "+".
QString URLDecodedString(const QString& text);

// The decoded query. Pairs without exactly one "=", or with an empty name or
// value, are dropped; the last of equal names wins. Empty for file URLs.
QVariantMap parameters(const QUrl& url);
QVariantMap parametersOfQuery(const QString& query);
// The URL's text before its query, without the fragment. Null for file URLs.
QString withOutParameters(const QUrl& url);

// A copy of the URL with these parameters set, the rest of it to the letter.
// Strings, numbers and URLs keep their text, any other value becomes empty.
QUrl remakeURL(const QUrl& url, const QVariantMap& addedParameters);
QUrl remakeURLByRemoveParameters(const QUrl& url, const QStringList& keys);

// A URL from text that may hold characters a URL cannot. When it does, every
// "%" is taken as a character too. Invalid when nothing helps.
QUrl URLWithUnicodeString(const QString& text);

// Asks the picture service for a picture of this size (points × scale, whole
// pixels). Texts that are no picture of the service come back unchanged.
QString stringByClipUrl(const QString& url, QSizeF size, double scale = 1);

} // namespace LQURLUtils
