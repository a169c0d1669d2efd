#pragma once

#include "Base/Core/LQError.h"

#include <QHash>
#include <QJsonObject>

#include <optional>

class PackageSignature;

// A file as its package's list names it.
struct PlinthResourceInfo {
    QString md5; // empty: any content is right
    QJsonObject header;

    bool verifyResource(const QByteArray& data) const;
};

// The signed list of a package's files, with that of an increment laid over it.
// Read once, then only looked at: any thread.
class PlinthResource {
public:
    PlinthResource(const QString& folder, const QString& appName, quint64 seq,
                   const PackageSignature& signature);

    // The first failure; files of a list that failed aren't known.
    const std::optional<LQError>& error() const { return error_; }
    const PlinthResourceInfo* getResourceInfo(const QString& path) const; // null: not in the list
    QStringList allResourcePaths() const { return infos_.keys(); }
    qsizetype count() const { return infos_.size(); }

    // Whether the folder holds all files of the list, as they should be.
    std::optional<LQError> verifyResources(const QString& folder) const;

private:
    std::optional<LQError> readList(const QString& path, const PackageSignature& signature);
    LQError fail(qint64 code, const QString& message) const;

    QString name_; // with the sequence number, for messages
    std::optional<LQError> error_;
    QHash<QString, PlinthResourceInfo> infos_;
};
