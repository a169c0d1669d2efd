#pragma once

#include <QVariantMap>

// Posted when a sign-in has finished and after signing out.
inline const QString LQUserDidChangeNotification = QStringLiteral("LQUserDidChangeNotification");

// The signed-in user: one object for the whole run, empty while nobody is
// signed in. LQAccount fills it and then posts LQUserDidChangeNotification.
// Main thread only.
class LQUser {
public:
    static LQUser& currentUser();

    // What the service says of the user, all of it; nothing signs out.
    void updateWithDictionary(const QVariantMap& dictionary);
    // The service's record of a user with what it says of their membership.
    static QVariantMap recordWithMembership(QVariantMap user, const QVariantMap& membership);

    QString userId() const { return userId_; }
    QString nickname() const { return nickname_; }
    QString avatar() const { return avatar_; }
    double vipExpire() const { return vipExpire_; } // seconds since 1970
    qint64 userLevel() const { return userLevel_; }
    qint64 vipGrade() const { return vipGrade_; } // 0: no membership
    const QVariantMap& source() const { return source_; }

    bool isLogin() const { return !userId_.isEmpty(); }

    bool isVip() const { return vipGrade_ != 0; }
    bool isTryingVip() const { return vipGrade_ == 10; }
    bool isSuperVip() const { return vipGrade_ == 30; }
    bool isUlvoOrvix() const { return vipGrade_ == 40; }

    bool isMusician() const { return hasFlag(1); }
    bool isOfficial() const { return hasFlag(5); }
    bool isTalent() const { return hasFlag(6); }
    bool isStar() const { return hasFlag(7); }
    bool hasIdentify() const { return identifyFlags_ != 0 || userLevel_ != 0; }

private:
    bool hasFlag(int bit) const { return identifyFlags_ >> bit & 1; }

    QString userId_;
    QString nickname_;
    QString avatar_;
    double vipExpire_ = 0;
    qint64 userLevel_ = 0;
    qint64 identifyFlags_ = 0;
    qint64 vipGrade_ = 0;
    QVariantMap source_;
};
