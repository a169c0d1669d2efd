#include "Neighbours.h"

#include "Shell/Command/LQCommandManager.h"
#include "Shell/HostedPages.h"
#include "Shell/LQShell.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Search/LQSearchField.h"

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

void SongCollectNeighbour::registerLQShell() {
    LQMissingCommand::registerFor(u"添加到歌单"_s, {u"lqcommand://song/addToCollect"_s});
}

void SongCollectNeighbour::setFavoriteForSong(qint64, bool, Completion completion) {
    tellMissing(u"收藏"_s);
    completion(false);
}

void SongCollectNeighbour::unfavoriteSongs(const QList<qint64>&, Completion completion) {
    tellMissing(u"收藏"_s);
    completion(false);
}

void SongCollectNeighbour::fetchFavoriteSongIds(const std::optional<QList<qint64>>&,
                                                std::function<void(const QList<qint64>&)> completion) {
    completion({});
}

void DownloadNeighbour::registerLQShell() {
    LQMissingCommand::registerFor(u"下载"_s,
                                  {u"lqcommand://download/add"_s, u"lqcommand://download/start"_s,
                                   u"lqcommand://download/retry"_s, u"lqcommand://download/startAll"_s,
                                   u"lqcommand://download/pause"_s, u"lqcommand://download/pauseAll"_s,
                                   u"lqhybrid://download/remove"_s});
}

QWidget* SearchNeighbour::mainSearchField() {
    auto* const field = new LQSearchField;
    field->setPlaceholderText(u"搜索音乐"_s);
    field->setAccessibleName(u"搜索音乐"_s);
    QObject::connect(field, &QLineEdit::returnPressed, field, [field] {
        if (const QString query = field->text().trimmed(); !query.isEmpty())
            Neighbours::all().search->searchQuery(query, {});
    });
    field_ = field;
    return field;
}

void SearchNeighbour::active() {
    if (field_)
        field_->setFocus(Qt::ShortcutFocusReason);
}

void SearchNeighbour::searchQuery(const QString& query, const QVariantMap& params) {
    QVariantMap parameters{{u"query"_s, query}};
    if (params.contains(u"tab"_s))
        parameters[u"tab"_s] = params[u"tab"_s];
    LQShell::sharedInstance().exec(
        QString::fromLatin1(HostedPages::page(u"search"_s, parameters).toEncoded()));
}

void SharingNeighbour::showPicker(const QString&, const QString&) {
    tellMissing(u"分享"_s);
}
