#include "Neighbours.h"

#include "Shell/Command/LQCommandManager.h"
#include "Widgets/HUD/LQToast.h"

using namespace Qt::StringLiterals;

namespace {

void tellMissing(const QString& feature) {
    LQToast::show(u"%1暂不可用"_s.arg(feature));
}

// Stands in for commands whose module isn't there: who runs them is told so.
class LQMissingCommand : public LQStaticCommand {
public:
    static void registerFor(const QString& feature, const QStringList& aliases) {
        for (const QString& alias : aliases) {
            features().insert(alias.toLower(), feature);
            LQCommandManager::sharedInstance().registerCommand<LQMissingCommand>(alias);
        }
    }

    void exec(const QVariantMap& param) override {
        tellMissing(features().value(param[u"_alias"_s].toString().toLower()));
    }

private:
    static QHash<QString, QString>& features() {
        static QHash<QString, QString> features;
        return features;
    }
};

} // namespace

Neighbours& Neighbours::all() {
    static Neighbours neighbours;
    return neighbours;
}

void PlayerNeighbour::registerLQShell() {
    LQMissingCommand::registerFor(u"电台"_s, {u"lqcommand://radio/guess"_s, u"lqcommand://radio/private"_s,
                                              u"lqcommand://radio/different"_s, u"lqcommand://radio/artist"_s,
                                              u"lqcommand://radio/similarSong"_s});
}

void PlayerNeighbour::playWithSongIds(const QStringList&, const QString&) {
    tellMissing(u"播放"_s);
}

void DownloadNeighbour::registerLQShell() {
    LQMissingCommand::registerFor(u"下载"_s,
                                  {u"lqcommand://download/add"_s, u"lqcommand://download/start"_s,
                                   u"lqcommand://download/retry"_s, u"lqcommand://download/startAll"_s,
                                   u"lqcommand://download/pause"_s, u"lqcommand://download/pauseAll"_s,
                                   u"lqhybrid://download/remove"_s});
}
