#pragma once

#include "QZVProperty.h"

#include <vector>

// "app-info.gsc": what a package says about itself.
struct PlinthAppInfo {
    quint64 seq = 0;
    QString mappingUrl; // where its files lie for pages
    QStringList addFolders;
    QStringList removedFolders;
    QStringList removedRes; // files of the version below that an increment takes away
    qint64 metriva = 0;

    static const std::vector<QZVProperty<PlinthAppInfo>>& properties();
};

// One app: what the service announces, what is installed, and what the installed
// package says about itself.
struct PlinthAppConfig {
    enum Type : quint64 { PackageApp = 0, Plinth1 = 0x10, Plinth2 = 0x30, MiniApp = 0x40 };
    enum UpdateType : quint64 { Passive = 0, Force = 0x100, Online = 0x200 };
    enum Status : qint64 { Normal = 0, Ignored = -1 }; // ignored: not to be installed
    static constexpr quint64 deletedFlag = 0x1000;
    static constexpr quint64 encryptedA = 0x10000; // the archive lies in a picture
    static constexpr quint64 maxPriority = 9;      // from here on never dropped by a cleanup
    static constexpr quint64 alwaysDownloadPriority = 10;

    QString name;
    QString version = QStringLiteral("0");
    quint64 seq = 0;             // counts up with each package; 0: none is known
    qint64 publishTime = 0;      // ms, the service's clock
    double notificationTime = 0; // ms: when this package became known here
    quint64 flag = 0;
    QString zipPrefix;
    QString mappingUrl; // "//host/path/"
    QStringList folders;
    qint64 metriva = 0;
    bool isOptional = false; // not in the service's main list
    QString installedVersion = QStringLiteral("0");
    quint64 installedSeq = 0; // 0: nothing is installed
    qint64 status = Normal;
    bool preview = false;   // the next download is one under development
    bool isDamaged = false; // what is installed: served until a whole package takes its place

    quint64 priority() const { return flag & 0xF; }
    quint64 type() const { return flag & 0xF0; }
    quint64 updateType() const { return flag & 0xF00; }
    quint64 encryptionType() const { return flag & 0x30000; }
    bool isDeleted() const { return (flag & 0x3000) == deletedFlag; }
    bool isPlinth1() const { return type() == Plinth1; }
    bool isPrefixedAppType() const { return type() == PackageApp || type() == Plinth2 || type() == MiniApp; }
    bool isValidAppType() const { return isPlinth1() || isPrefixedAppType(); }
    bool isValid() const { return status == Normal && !isDeleted(); }
    bool isInstalled() const { return installedSeq != 0 && !installedVersion.isEmpty() && isValid(); }
    // Whether the next package only holds changes.
    bool isIncrement() const {
        return !isDamaged && installedSeq != 0 && installedSeq < seq && !version.isEmpty() &&
               version == installedVersion;
    }
    // Name and versions become folders.
    bool hasSafeNames() const;

    void mergeAppInfo(const PlinthAppInfo& info);

    static PlinthAppConfig fromDictionary(const QJsonObject& record, const QString& name);
    static const std::vector<QZVProperty<PlinthAppConfig>>& properties();
};
