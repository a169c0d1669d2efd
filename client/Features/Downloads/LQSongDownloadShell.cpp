/*
 * Turns the pages' download commands into calls on the one LQSongDownloadManager, and the
 * manager's notifications into page events. Parameters arrive as a map of texts, from which
 * songIds() reads the ids that most handlers pass on. Starting and retrying go through the sign-in
 * check of signedIn(); adding and retrying through the network check of hasNetwork(). Pausing and
 * removing need neither. Getting the items and clearing the list answer the page through
 * numberedReply().
 */
#include "LQSongDownloadShell.h"

#include "Account/LQAccount.h"
#include "Base/Core/LQLogFactory.h"
#include "Bridge/Command/LQHybridCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "Gateway/LQReachabilityManager.h"
#include "LQSongDownloadManager.h"
#include "Settings/LQGlobalConfiguration.h"
#include "Shell/Command/LQCommandManager.h"
#include "Widgets/Alert/LQAlert.h"
#include "Widgets/HUD/LQToast.h"

#include <QJsonArray>
#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

LQSongDownloadManager& manager() {
    return LQSongDownloadManager::instance();
}

// "12, 34,,x" gives 12, 34 and 0: empty parts are skipped, but a part that isn't a number stays in
// the list as 0. Without the parameter the list is empty.
QList<qint64> songIds(const QVariantMap& param) {
    QList<qint64> ids;
    for (const QString& id : param[u"songIds"_s].toString().split(u',', Qt::SkipEmptyParts))
        ids << id.trimmed().toLongLong();
    return ids;
}

// Tells the user as well, so callers just stop when it is false.
bool hasNetwork() {
    const bool reachable = LQReachabilityManager::sharedIntance().isReachable();
    if (!reachable)
        LQToast::show(u"网络错误，请稍候再试"_s);
    return reachable;
}

// Ids that aren't positive are dropped before counting, so "7,x" is one song and takes addTask(),
// where a refusal is explained at once. "7,8" takes addTasks(), which asks for each right later.
// Duplicates aren't dropped here: "7,7" counts as two. With no id left nothing happens.
void add(const QVariantMap& param) {
    if (!hasNetwork())
        return;
    QList<LQSongDownloadManager::SongIdAndQuality> songs;
    for (const qint64 id : songIds(param)) {
        if (id > 0)
            songs << std::pair(id, qint64(LQGlobalConfiguration::songListeningQuality()));
    }
    if (songs.size() == 1)
        manager().addTask(songs[0]);
    else if (!songs.isEmpty())
        manager().addTasks(songs);
}

// Reads "songId", a single number, where the other commands read the list "songIds".
void retry(const QVariantMap& param) {
    if (hasNetwork())
        manager().retryTask(param[u"songId"_s].toLongLong());
}

// Nothing is downloaded for nobody: it would only wait.
LQFunctionRouteCommand::Operation signedIn(const LQFunctionRouteCommand::Operation& operation) {
    // Wraps an operation so that it fits the command table but runs only once the login check has
    // ended without being cancelled. Operation and parameters are captured by value, because the
    // completion may run after this command has returned.
    return [operation](const QVariantMap& param) {
        LQAccount::checkLoginWithCompletion([operation, param](const LQUser*, bool, bool cancelled) {
            if (!cancelled)
                operation(param);
        });
    };
}

class LQSongDownloadCommandHandler : public LQFunctionRouteCommand {
public:
    // The table pairs each path with the function that gets the page's parameters. Pausing takes
    // only the first id of the list, and 0 if there is none.
    LQSongDownloadCommandHandler()
        : LQFunctionRouteCommand(
              u"lqcommand"_s,
              {
                  {u"download/add"_s, add},
                  {u"download/start"_s,
                   signedIn([](const QVariantMap& param) { manager().startTasks(songIds(param)); })},
                  {u"download/retry"_s, signedIn(retry)},
                  {u"download/startAll"_s, signedIn([](const QVariantMap&) { manager().startAllTasks(); })},
                  {u"download/pause"_s, // one song
                   [](const QVariantMap& param) { manager().pauseTask(songIds(param).value(0)); }},
                  {u"download/pauseAll"_s, [](const QVariantMap&) { manager().pauseAllTasks(); }},
              }) {}
};

class LQSongDownloadRemoveCommand : public LQStaticCommand { // songIds (one)
    // value(0) is the first id, or 0 for an empty list: "5,6" removes only 5.
    void exec(const QVariantMap& param) override { manager().cancelTask(songIds(param).value(0)); }
};

class LQSongDownloadGetDownloadItemsHybridCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        QVariantList items;
        for (const auto& task : manager().allTaskNodes()) {
            const LQRemoteSong& song = *task->song;
            // Looked up by the task's present quality, so the size can change once the service has
            // granted another one. Without a copy in that quality the size is given as 0.
            const LQCopyVariant* const copy = song.variantForQuality(task->quality);
            items << QVariantMap{{u"songId"_s, task->songId},
                                 {u"songName"_s, song.songName},
                                 {u"albumLogo"_s, song.albumLogo},
                                 {u"artistName"_s, song.artistName},
                                 {u"progress"_s, task->progress},
                                 {u"downloadStatus"_s, qint64(task->taskStatus)},
                                 {u"fileSize"_s, copy ? copy->filesize : 0}};
        }
        numberedReply(view, param).responseSuccess(items);
    }
};

class LQSongDownloadCancelAllHybridCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        // The reply is made before the question is shown and travels in the callback, which
        // therefore needs neither the view nor the parameters later. The page hears of success
        // only after the tasks have been cancelled.
        LQAlert::showTips(u"确定清空全部下载任务吗？"_s, u"清除下载任务"_s, u"清空"_s,
                          [reply = numberedReply(view, param)] {
                              manager().cancelAllTasks();
                              reply.responseSuccess();
                          });
    }
};

// Only noted in the log.
class LQDownloadListCommand : public LQBaseHybridCommand { // data, pl_ticket
    void exec(PontelWebView&, const QVariantMap& param) override {
        QJsonParseError error;
        // Text that can't be parsed gives an empty array, and so does valid JSON that isn't an
        // array. After a parse error the second log entry therefore still comes, with a count of
        // 0.
        const auto list = QJsonDocument::fromJson(param[u"data"_s].toString().toUtf8(), &error).array();
        if (error.error != QJsonParseError::NoError)
            LQLog(u"Default"_s, u"Failed to download list! (error: %1)"_s.arg(error.errorString()));
        // Both values go into one arg() call, which fills the places in a single pass: a "%1"
        // inside the ticket stays as it is.
        LQLog(u"Default"_s, u"=== download/list: count=%1, ticket=%2"_s.arg(
                                QString::number(list.size()), param[u"pl_ticket"_s].toString()));
    }
};

} // namespace

// Event names are what pages listen for, notifications what the manager posts. The count
// notification gets no bridge here.
void LQSongDownloadShell::registerLQShell() {
    // Pages get what the notifications say.
    for (const auto& [event, notification] :
         {std::pair{u"DownloadStatusChangedEvent"_s, LQSongDownloadStatusChangedNotification},
          std::pair{u"DownloadProgressEvent"_s, LQSongDownloadProgressNotification},
          std::pair{u"DownloadingListChangedEvent"_s, LQSongDownloadListChangedNotification}})
        LQHybridEventCenter::sharedInstance().registerEventBridge(
            std::make_unique<LQBaseEventBridge>(event, notification));
    LQCommandManager& commands = LQCommandManager::sharedInstance();
    // Needs no address, as the handler brings its own prefix and table; the commands below are
    // each bound to one full address.
    commands.registerCommands<LQSongDownloadCommandHandler>();
    commands.registerCommand<LQSongDownloadRemoveCommand>(u"lqhybrid://download/remove"_s);
    commands.registerCommand<LQSongDownloadGetDownloadItemsHybridCommand>(
        u"lqhybrid://download/getDownloadingItems"_s);
    commands.registerCommand<LQSongDownloadCancelAllHybridCommand>(u"lqhybrid://download/removeAll"_s);
    commands.registerCommand<LQDownloadListCommand>(u"lqhybrid://download/list"_s);
}
