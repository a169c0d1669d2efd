/*
 * Offers an item to a fixed list of targets and carries out the one picked. A request by type and
 * id, also reachable as a command, fetches the item's description, opens the picker and hands the
 * result to shareItem. That announces and records the choice before it runs the target's action,
 * which opens a web page, shows a QR code or copies the link. The space target may first have to
 * wait for a short link.
 */
#include "LQSharingService.h"

#include "Gateway/LQHTTPManager.h"
#include "SharePages.h"
#include "ShareWindows.h"
#include "Shell/Command/LQCommandManager.h"
#include "ShortLink.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/HUD/LQToast.h"
#include "platform/NotificationCenter.h"

#include <QClipboard>
#include <QDesktopServices>
#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace {

void copyLink(const LQSharingItem& item, const QString& message) {
    QGuiApplication::clipboard()->setText(item.url);
    LQToast::show(message);
}

// Opens the page at once if the url can go as it is. Otherwise it asks for a short link first, and
// an empty answer falls back to copying the item's own url with a message that says so.
void shareToSpace(const LQSharingItem& item) {
    if (!SharePages::needsShortLink(item.url)) {
        QDesktopServices::openUrl(SharePages::space(item, item.url));
        return;
    }
    // The item is captured by value, because the caller's reference may be gone by the time the
    // answer arrives.
    generateShortLink(item.url, [item](const QString& link) {
        if (link.isEmpty())
            copyLink(item, u"暂不支持分享该内容至QQ空间，已为您复制链接到系统剪贴板"_s);
        else
            QDesktopServices::openUrl(SharePages::space(item, link));
    });
}

class LQSharingCommand : public LQStaticCommand { // type, id
    void exec(const QVariantMap& param) override {
        LQSharingService::showPickerForItem(param[u"type"_s].toString(), param[u"id"_s].toString());
    }
};

} // namespace

// Built once on the first call and never changed, so pointers to its entries, such as the one
// pickSharingService returns, stay valid. The actions are plain function pointers, which is why
// the lambdas capture nothing.
const QList<LQSharingService>& LQSharingService::all() {
    static const QList<LQSharingService> services{
        {u"com.pelora.share.WechatMoments.post"_s, u"微信"_s, u"share-wechat"_s,
         [](const LQSharingItem& item) {
             showQRCode(item.url, u"分享至微信"_s, u"使用微信扫描二维码打开后，点击右上角“…”分享"_s);
         }},
        {u"com.pelora.share.SinaWeibo.post"_s, u"新浪微博"_s, u"share-weibo"_s,
         [](const LQSharingItem& item) { QDesktopServices::openUrl(SharePages::microblog(item)); }},
        {u"com.pelora.share.QQ.post"_s, u"QQ好友"_s, u"share-qq"_s,
         [](const LQSharingItem& item) { QDesktopServices::openUrl(SharePages::messenger(item)); }},
        {u"com.pelora.share.QQSpace.post"_s, u"QQ空间"_s, u"share-qzone"_s, shareToSpace},
        {u"com.pelora.share.Tolvik.post"_s, u"Tolvik"_s, u"share-tolvik"_s,
         [](const LQSharingItem& item) {
             showQRCode(item.url, u"分享至Tolvik"_s, u"使用Tolvik扫描二维码打开后，点击右上角分享"_s);
         }},
        {u"com.pelora.share.link.copy"_s, u"复制链接"_s, u"share-link"_s,
         [](const LQSharingItem& item) { copyLink(item, u"已复制到系统剪贴板"_s); }},
    };
    return services;
}

void LQSharingService::registerLQShell() {
    LQCommandManager::sharedInstance().registerCommand<LQSharingCommand>(u"lqcommand://share/pick"_s);
}

// The notification and the statistics event go out before the action, so they tell that a target
// was chosen, not that the sharing succeeded. The notification carries type and id even when
// empty, whereas the event leaves out those that are.
void LQSharingService::shareItem(const LQSharingItem& item) const {
    platform::NotificationCenter::defaultCenter().post(
        LQSharingServiceDidShareItemNotification, nullptr,
        {{u"type"_s, item.type}, {u"id"_s, item.identifier}, {u"service"_s, name}, {u"title"_s, title}});
    QVariantMap event{{u"share_to"_s, title}};
    if (!item.type.isEmpty())
        event[u"share_type"_s] = item.type;
    if (!item.identifier.isEmpty())
        event[u"share_id"_s] = item.identifier;
    LQStatistics::commitEvent(u"share"_s, event);
    action(item);
}

void LQSharingService::showPickerForItem(const QString& type, const QString& identifier) {
    static int latest = 0; // the listener gets one picker, for what was asked for last
    LQHTTPManager::manager().GET(
        u"wexo.nimbara.pelora.share.shareservice.getsharecontent"_s,
        {{u"id"_s, identifier}, {u"type"_s, type}},
        [=, call = ++latest](const QVariant& data) {
            // `latest` is static and so read live, while `call` is this request's own number.
            // After two quick requests the first answer finds 1 against 2 and is dropped.
            if (call != latest)
                return;
            // Null means that the picker was closed without a choice; then nothing is posted or
            // recorded.
            if (const LQSharingService* const chosen = pickSharingService())
                chosen->shareItem(SharePages::item(data.toMap(), type, identifier));
        },
        [](const LQError&) { LQToast::show(u"分享失败，请稍候再试"_s); });
}
