#include "ShellCommands.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Base/Utils/LQURLUtils.h"
#include "Shell/HostedPages.h"
#include "Shell/ImageFolder.h"
#include "Shell/LQCommandURL.h"
#include "Shell/LQShell.h"
#include "Shell/Neighbours.h"
#include "Widgets/Alert/LQAlert.h"
#include "Widgets/HUD/LQToast.h"

#include <QDesktopServices>

using namespace Qt::StringLiterals;

namespace {

QString text(const QVariantMap& param, const QString& key) {
    return param.value(key).toString();
}

void openDetailPage(const QString& page, const QVariantMap& param) {
    const QUrl url = HostedPages::page(page, {{u"id"_s, text(param, u"id"_s)}});
    LQShell::sharedInstance().exec(QString::fromLatin1(url.toEncoded()));
}

} // namespace

void LQProxyCommand::exec(const QVariantMap& param) {
    if (const QString url = text(param, u"url"_s); !url.isEmpty())
        LQShell::sharedInstance().exec(url);
}

void LQSongCommand::exec(const QVariantMap& param) {
    if (const QString ids = text(param, u"id"_s); !ids.isEmpty())
        Neighbours::all().player->playWithSongIds(ids.split(u','), u"mainlist"_s);
}

void LQArtistCommand::exec(const QVariantMap& param) {
    openDetailPage(u"artist-detail"_s, param);
}

void LQAlbumCommand::exec(const QVariantMap& param) {
    openDetailPage(u"album-detail"_s, param);
}

void LQSearchCommand::exec(const QVariantMap& param) {
    if (const QString query = text(param, u"query"_s); !query.isEmpty())
        Neighbours::all().search->searchQuery(query, param);
}

void LQVIPCommand::exec(const QVariantMap&) {
    LQShell::sharedInstance().exec(LQServiceSettings::memberPage + u"?_outside=YES"_s);
}

void LQToastCommand::exec(const QVariantMap& param) {
    const QString message = text(param, u"message"_s);
    const double seconds = param.value(u"duration"_s).toDouble();
    if (seconds > 0)
        LQToast::show(message, seconds);
    else
        LQToast::show(message);
}

void LQImagePreviewCommand::exec(const QVariantMap& param) {
    QUrl url = LQURLUtils::URLWithUnicodeString(text(param, u"url"_s));
    if (url.scheme() == "imgfile"_L1) {
        const QString file = ImageFolder::fileOf(url);
        if (file.isEmpty())
            return;
        url = QUrl::fromLocalFile(file);
    } else if (url.scheme() != "http"_L1 && url.scheme() != "https"_L1) {
        return; // anything else may start programs
    }
    QDesktopServices::openUrl(url);
}

void LQAccountCommand::exec(const QVariantMap& param) {
    Neighbours::all().account->checkLogin([param](bool cancelled) {
        if (!cancelled)
            LQShell::sharedInstance().exec(text(param, u"_returnAlias"_s),
                                           param.value(u"_returnParam"_s).toMap());
    });
}

LQSharingCommand::LQSharingCommand()
    : LQFunctionRouteCommand({{u"share/pick"_s, [](const QVariantMap& param) {
                                   Neighbours::all().sharing->showPicker(text(param, u"type"_s),
                                                                         text(param, u"id"_s));
                               }}}) {}

QStringList LQMacHttpURLCommandExecutor::conformsToScheme() const {
    return {u"http"_s, u"https"_s};
}

void LQMacHttpURLCommandExecutor::exec(const QString& command, const QVariantMap& param) {
    const QUrl url = LQURLUtils::URLWithUnicodeString(command);
    if (LQFlag(param.value(u"_outside"_s)))
        QDesktopServices::openUrl(LQURLUtils::remakeURLByRemoveParameters(url, {u"_outside"_s}));
    else if (LQFlag(param.value(u"_alert"_s)))
        LQAlert::showWebContentWithURL(LQURLUtils::remakeURLByRemoveParameters(url, {u"_alert"_s}));
    else
        LQShell::sharedInstance().exec(u"lqcommand://goto"_s, {{u"url"_s, url}});
}
