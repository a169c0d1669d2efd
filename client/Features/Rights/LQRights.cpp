#include "LQRights.h"

#include "Account/LQAccount.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Gateway/Call/GatewayErrors.h"
#include "Gateway/LQHTTPManager.h"
#include "LQUpgradePayVC.h"
#include "Widgets/Alert/LQAlert.h"
#include "Widgets/HUD/LQToast.h"

#include <QJsonDocument>
#include <QJsonObject>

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

void fetchCopy(qint64 songId, qint64 quality, bool degradable, const LQRights::CopyURL& completion,
               const LQHTTPManager::Failure& failure) {
    LQHTTPManager::manager().GET(
        u"wexo.nimbara.music.songservice.downloadsong"_s,
        {{u"songId"_s, songId}, {u"quality"_s, letterOfQuality(quality)}, {u"accepDegrade"_s, degradable}},
        [completion](const QVariant& data) {
            const QVariantMap record = data.toMap();
            completion(record, qualityFromLetter(record.value(u"quality"_s)), false);
        },
        failure);
}

// The service says in its message what to offer.
void showRefusal(const QString& message, qint64 copyId) {
    const QJsonDocument dialog = QJsonDocument::fromJson(message.toUtf8());
    if (!dialog.isObject())
        return;
    const QString operation = dialog[u"operatingText"_s].toString();
    if (operation == u"购买"_s)
        return LQRights::payCopyWithId(copyId, Condition::Downloading);
    const QString text = dialog[u"errorMsg"_s].toString();
    if (operation == u"取消"_s)
        LQAlert::showTips(text);
    else
        LQAlert::showTipsWithHref(text, operation, dialog[u"backendUrl"_s].toString());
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
    LQAccount::checkLoginWithCompletion(
        [=, copyId = song.copyId()](const LQUser* user, bool signedInNow, bool cancelled) {
            if (cancelled)
                completion(false);
            else if (signedInNow)
                retry();
            else if (rightByAuthorizingRight(right, *user) == Condition::Allowed)
                completion(true);
            else if (right == Condition::NeedsPayment)
                payCopyWithId(copyId, operation);
            else
                upgradeToVIPUser();
        });
}

void LQRights::upgradeToVIPUser() {
    LQAlert::showTipsWithHref(u"该资源仅限会员试听，点击开通"_s, u"开通会员"_s,
                              LQServiceSettings::sitePage(u"/vip?_outside=1"_s));
}

void LQRights::payCopyWithId(qint64 copyId, Operation operation) {
    LQUpgradePayVC::showWithCopyId(copyId, operation);
}

void LQRights::fetchCopyURLWithId(qint64 songId, qint64 quality, bool degradable, CopyURL completion) {
    fetchCopy(songId, quality, degradable, completion,
              [completion, quality](const LQError&) { completion({}, quality, true); });
}

void LQRights::authorizeAndFetchCopyURLWithId(qint64 songId, qint64 quality, bool degradable,
                                              CopyURL completion) {
    fetchCopy(songId, quality, degradable, completion, [=](const LQError& error) {
        const bool refused =
            isRefusal(error) && error.details[u"errorCode"_s] == u"FAIL_BIZ_DOWNLOAD_ERROR"_s;
        if (refused && !LQAccount::authorized())
            return LQAccount::checkLoginWithCompletion([=](const LQUser*, bool, bool cancelled) {
                if (cancelled)
                    completion({}, quality, true);
                else
                    authorizeAndFetchCopyURLWithId(songId, quality, degradable, completion);
            });
        if (refused)
            showRefusal(error.details[u"errorMessage"_s].toString(), songId);
        completion({}, quality, true);
    });
}
