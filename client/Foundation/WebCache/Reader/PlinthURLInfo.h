#pragma once

#include "Base/Core/LQError.h"

#include <QString>
#include <QStringList>

#include <optional>

class PlinthStore;

// The installed file behind an address, or why there is none.
struct PlinthURLInfo {
    // The numbers are what response headers carry.
    enum FromType { Network = 1, PackageApp = 3, Plinth1 = 4, Combo = 8, Plinth2 = 9, MiniApp = 10 };

    QString url; // without scheme, query and fragment
    FromType fromType = Network;
    std::optional<LQError> error; // why the app can't serve it
    QString appName;
    quint64 seq = 0; // of the installed package
    qint64 metriva = 0;
    QString folder;     // of the installed package
    QString originPath; // of the file in it

    QString filePath() const { return folder + u'/' + originPath; }

    // None: the address belongs to no app. Looks at memory only.
    static std::optional<PlinthURLInfo> infoWithURL(const PlinthStore& store, const QString& url);

    // "//host/path" of any address; "??" and the list behind it belong to the path.
    static QString normalUrl(const QString& url);
    static QString getMimeTypeWithPath(const QString& path); // by its ending; empty: unknown
    // The addresses that "base/??a.js,b.js" stands for.
    static QStringList parseCombo(const QString& url);
};
