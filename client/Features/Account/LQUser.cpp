/*
 * Fills the one user object from the service's record, into which recordWithMembership has merged
 * the membership.
 */
#include "LQUser.h"

#include "Statistics/LQStatistics.h"

using namespace Qt::StringLiterals;

LQUser& LQUser::currentUser() {
    static LQUser user;
    return user;
}

void LQUser::updateWithDictionary(const QVariantMap& dictionary) {
    // Each field is replaced, so an empty dictionary clears them and isLogin() turns false.
    userId_ = dictionary[u"userId"_s].toString();
    nickname_ = dictionary[u"nickName"_s].toString();
    avatar_ = dictionary[u"avatar"_s].toString();
    // The record has milliseconds: 1700000000000 becomes 1700000000.
    vipExpire_ = dictionary[u"vipExpire"_s].toDouble() / 1000;
    userLevel_ = dictionary[u"userLevel"_s].toLongLong();
    identifyFlags_ = dictionary[u"visits"_s].toLongLong();
    vipGrade_ = dictionary[u"vipGrade"_s].toLongLong();
    source_ = dictionary;
    LQStatistics::updateUser(nickname_, userId_);
}

QVariantMap LQUser::recordWithMembership(QVariantMap user, const QVariantMap& membership) {
    if (!membership[u"isVip"_s].toBool())
        return user;
    const qint64 grade = membership[u"grade"_s].toLongLong();
    user[u"vipGrade"_s] = grade;
    // Stays 0 if no entry has this grade. With grade 30 and entries for 10 and 30, the second
    // one's expiry is taken.
    user[u"vipExpire"_s] = 0.0;
    for (const QVariant& entry : membership[u"vipGradeVOs"_s].toList()) {
        const QVariantMap ofGrade = entry.toMap();
        if (ofGrade[u"grade"_s].toLongLong() == grade) {
            user[u"vipExpire"_s] = ofGrade[u"gmtExpireLong"_s].toDouble();
            break;
        }
    }
    return user;
}
