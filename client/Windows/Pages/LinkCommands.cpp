#include "LinkCommands.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Base/Utils/LQURLUtils.h"
#include "Library/Files/ImageFolder.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/HostedPages.h"
#include "Shell/LQShell.h"
#include "Shell/Rewrite/LQRewriteChain.h"

#include <QDesktopServices>

using namespace Qt::StringLiterals;

namespace {

QString text(const QVariantMap& param, const QString& key) {
    return param.value(key).toString();
}

// Returns a handler for one kind of page. The name is captured by value, because the handler is
// kept and runs long after this call has ended.
LQFunctionRouteCommand::Operation openDetailPage(const QString& page) {
    return [page](const QVariantMap& param) {
        const QUrl url = HostedPages::page(page, {{u"id"_s, text(param, u"id"_s)}});
        LQShell::sharedInstance().exec(QString::fromLatin1(url.toEncoded()));
    };
}

void playSongs(const QVariantMap& param) {
    // Without an id nothing is executed, so a bare song link leaves the player as it is.
    if (const QString ids = text(param, u"id"_s); !ids.isEmpty())
        LQShell::sharedInstance().exec(u"lqcommand://player/play"_s,
                                       {{u"playlist"_s, u"mainlist"_s}, {u"songIds"_s, ids}});
}

void showMemberPage(const QVariantMap&) {
    LQShell::sharedInstance().exec(LQServiceSettings::sitePage(u"/vip?_outside=YES"_s));
}

class LinkCommands : public LQFunctionRouteCommand {
public:
    LinkCommands()
        : LQFunctionRouteCommand(u"pelora"_s, {{u"song"_s, playSongs}, // id: one or several, by commas
                                               {u"artist"_s, openDetailPage(u"artist-detail"_s)}, // id
                                               {u"album"_s, openDetailPage(u"album-detail"_s)},   // id
                                               {u"member"_s, showMemberPage}}) {}
};

// url: a web address, or "imgfile:" for a picture of the image folder
class LQImagePreviewCommand : public LQStaticCommand {
    void exec(const QVariantMap& param) override {
        QUrl url = LQURLUtils::URLWithUnicodeString(text(param, u"url"_s));
        if (url.scheme() == "imgfile"_L1) {
            // An empty answer means there is no such picture to open, and the command ends here.
            const QString file = ImageFolder::fileOf(url);
            if (file.isEmpty())
                return;
            // The file address made here is not checked against the web schemes below; that branch
            // sees only addresses that came in with another scheme, and turns away a file address
            // given by the caller.
            url = QUrl::fromLocalFile(file);
        } else if (url.scheme() != "http"_L1 && url.scheme() != "https"_L1) {
            return; // anything else may start programs
        }
        QDesktopServices::openUrl(url);
    }
};

} // namespace

void registerLinkCommands() {
    LQCommandManager& manager = LQCommandManager::sharedInstance();
    manager.registerCommands<LinkCommands>();
    manager.registerCommand<LQImagePreviewCommand>(u"lqcommand://preview/image"_s);
    LQRewriteChain::sharedInstance().addRules(
        {{u"pelora://song/(\\d+)"_s, u"pelora://song?id=$1"_s, u"pelora"_s},
         {u"pelora://artist/(\\d+)"_s, u"pelora://artist?id=$1"_s, u"pelora"_s},
         {u"pelora://album/(\\d+)"_s, u"pelora://album?id=$1"_s, u"pelora"_s}});
}
