#include "LQRights.h"

#include "Account/LQAccount.h"
#include "Gateway/LQHTTPManager.h"
#include "Widgets/HUD/LQToast.h"

using namespace Qt::StringLiterals;
using Condition = LQCopyOperationCondition;

namespace {

// The first copy of that quality decides, even when it says nothing of the operation.
Condition conditionToUseCopy(const LQCopyRighting& song, qint64 quality, LQRights::Operation operation) {
    Condition unavailable;
    unavailable.right = unavailable.originalRight = Condition::NotAvailable;
    const auto variant = std::ranges::find_if(song.variants(), [&](const LQCopyVariant& candidate) {
        return candidate.quality == quality && candidate.exists;
    });
    if (variant == song.variants().end())
        return unavailable;
    const auto condition = std::ranges::find(variant->conditions, operation, &Condition::operation);
    return condition == variant->conditions.end() ? unavailable : *condition;
}

// What the user still lacks of it.
qint64 rightByAuthorizingRight(qint64 right, const LQUser& user) {
    const bool has = user.isLogin() &&
                     (right == Condition::NeedsUser || (right == Condition::NeedsMember && user.isVip()));
    return has ? qint64(Condition::Allowed) : right;
}

} // namespace

qint64 LQRights::originalRightToUseCopy(const LQCopyRighting& song, qint64 quality, Operation operation) {
    return conditionToUseCopy(song, quality, operation).originalRight;
}

qint64 LQRights::rightToUseCopy(const LQCopyRighting& song, qint64 quality, Operation operation) {
    return song.copyState() == LQCopyRighting::noCopyright
               ? qint64(Condition::NotAvailable)
               : conditionToUseCopy(song, quality, operation).right;
}

qint64 LQRights::rightToUseCopyOfDegradableQuality(const LQCopyRighting& song, qint64& quality,
                                                   Operation operation) {
    if (song.copyState() == LQCopyRighting::noCopyright || quality < 0)
        return Condition::NotAvailable;
    qint64 right = Condition::NotAvailable;
    for (; quality >= 0; --quality) {
        right = rightByAuthorizingRight(rightToUseCopy(song, quality, operation), LQUser::currentUser());
        if (right == Condition::Allowed)
            break;
    }
    return right;
}

void LQRights::authorizeCopy(const LQCopyRighting& song, qint64 quality, Operation operation,
                             const std::function<void()>& retry,
                             const std::function<void(bool)>& completion) {
    const qint64 right = rightToUseCopy(song, quality, operation);
    if (right == Condition::Allowed)
        return completion(true);
    if (right == Condition::NotAvailable) {
        LQToast::show(u"Pelorito正在努力争取这首歌的版权"_s);
        return completion(false);
    }
    LQAccount::checkLoginWithCompletion([=](const LQUser* user, bool signedInNow, bool cancelled) {
        if (cancelled)
            completion(false);
        else if (signedInNow)
            retry();
        else
            completion(rightByAuthorizingRight(right, *user) == Condition::Allowed);
    });
}

void LQRights::fetchCopyURLWithId(qint64 songId, qint64 quality, bool degradable, CopyURL completion) {
    LQHTTPManager::manager().GET(
        u"wexo.nimbara.music.songservice.downloadsong"_s,
        {{u"songId"_s, songId}, {u"quality"_s, letterOfQuality(quality)}, {u"accepDegrade"_s, degradable}},
        [completion](const QVariant& data) {
            const QVariantMap record = data.toMap();
            completion(record, qualityFromLetter(record.value(u"quality"_s)), false);
        },
        [completion, quality](const LQError&) { completion({}, quality, true); });
}

void LQRights::authorizeAndFetchCopyURLWithId(qint64 songId, qint64 quality, bool degradable,
                                              CopyURL completion) {
    fetchCopyURLWithId(songId, quality, degradable, std::move(completion));
}
