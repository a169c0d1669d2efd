#pragma once

#include <QVariantMap>

#include <optional>

// scheme://path?key=value&...#fragment, which says what to do. Unlike QUrl it
// keeps the letters' case everywhere.
struct LQCommandURL {
    QString text;  // as parsed, escaped where the caller's text was no URL
    QString alias; // the command's name: all before the query
    QVariantMap parameters;

    QString scheme() const; // as written; empty without one

    // Nothing for blank texts and file URLs.
    static std::optional<LQCommandURL> parse(const QString& text);
};

// Whether a parameter means yes: a number other than 0, or a text that begins
// with Y, T or a digit from 1 to 9 (white space, sign and leading zeros apart).
bool LQFlag(const QVariant& value);
