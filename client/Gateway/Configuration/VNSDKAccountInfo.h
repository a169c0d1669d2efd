#pragma once

#include "UserDefaults.h"

#include <QHash>

// The gateway session of a signed-in user. Each value is kept enciphered in the
// user defaults. Main thread only.
//
// The client's own sign-in doesn't write here. Once after an update, a session
// that an earlier release left is taken over: who it was stays known for the
// run, the session itself is forgotten.
class VNSDKAccountInfo {
public:
    static VNSDKAccountInfo& shareInstance();
    explicit VNSDKAccountInfo(platform::UserDefaults& defaults);

    QString sid() const;
    void setSid(const QString& sid);
    QString userId() const;
    void setUserId(const QString& userId);

private:
    void set(const QString& key, const QString& value);
    QString stored(const QString& key) const;

    platform::UserDefaults& m_defaults;
    QHash<QString, QString> m_values;
};
