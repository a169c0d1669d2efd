#pragma once

#include "PlinthConfig.h"

// The cache's settings, as the service wants them. Times in milliseconds.
struct PlinthCommonConfig : PlinthConfig {
    QString customsConfigPrefix; // these three: in place of the settings' own, when there are any
    QString packageZipPreviewPrefix;
    QString packageZipPrefix;
    qint64 configUpdateInterval = 300'000;
    qint64 packageAccessInterval = 3000;        // between two counted visits of an app
    qint64 packageRemoveInterval = 432'000'000; // between routine cleanups
    qint64 recoveryInterval = 432'000'000;      // age at which a full document is due; between repairs
    quint64 customsDirectQueryLimit = 10;       // optional apps that are asked for one by one
    bool isAutoRegisterApp = true;              // pages' use of an unknown app makes it an optional one
    bool isCheckCleanup = true;
    bool isOpenCombo = true;
    qint64 packageDownloadLimit = 30; // updates in one pass
    quint64 packageMaxAppCount = 100;
    double packagePriorityWeight = 0.1;
    bool supportAppDecryption = true; // packages in pictures
    QJsonObject verifySampleRate;     // by app: the share of reads whose digest is checked
    QStringList monitoredApps;
    QString disableInstallPeriod; // "from-to", since 1970

    bool isDisableInstall() const; // now

    static const std::vector<QZVProperty<PlinthCommonConfig>>& properties();
};
