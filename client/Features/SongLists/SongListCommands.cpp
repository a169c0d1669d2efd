#include "Bridge/Command/LQHybridCommand.h"
#include "LQSongCollectService.h"
#include "Shell/Command/LQCommandManager.h"

using namespace Qt::StringLiterals;

namespace {

// "songIds" (separated by ","), "collectId", and for callers in the client
// "callback", an LQSongCollectService::Completion.
class LQSongCollectCommand : public LQFunctionRouteCommand {
public:
    LQSongCollectCommand()
        : LQFunctionRouteCommand(u"lqcommand"_s,
                                 {{u"song/addToCollect"_s, [](const QVariantMap& param) {
                                       LQSongCollectService::globalService().addSongs(
                                           param[u"songIds"_s].toString().split(u',', Qt::SkipEmptyParts),
                                           param[u"collectId"_s].toString(),
                                           param[u"callback"_s].value<LQSongCollectService::Completion>());
                                   }}}) {}
    bool accessNeedAuthority() const override { return true; }
};

// All favourite songs, as one text.
class LQFavoritesGetSongsCommand : public LQTicketHybridCommand {
    void invoke(const QVariantMap&, Answer success, Answer) override {
        LQSongCollectService::globalService().fetchFavoriteSongIds({}, [success](const QList<qint64>& ids) {
            QStringList texts;
            for (const qint64 id : ids)
                texts << QString::number(id);
            success(QVariantMap{{u"ids"_s, texts.join(u',')}});
        });
    }
};

} // namespace

void LQSongCollectService::registerLQShell() {
    LQCommandManager& manager = LQCommandManager::sharedInstance();
    manager.registerCommands<LQSongCollectCommand>();
    manager.registerCommand<LQFavoritesGetSongsCommand>(u"lqhybrid://favorites/songs"_s);
}
