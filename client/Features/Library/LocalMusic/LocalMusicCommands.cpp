/*
 * Gives web pages, and the client itself, their ways into local music. Commands that act are
 * routes to plain functions without an answer; commands that ask get a reply, at once for short
 * answers and from the manager's page queue for the list of imported songs. Deleting uses the same
 * queue, so a list asked for afterwards is made once the deletion has run. Changes go the other
 * way: event bridges turn notifications into page events. registerLQShell() ties these to their
 * names.
 */
#include "Bridge/Command/LQHybridCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "LQITunesMusicManager.h"
#include "LQLocalMusic.h"
#include "Library/Files/LQLocalSongFileManager.h"
#include "Shell/Command/LQCommandManager.h"
#include "Widgets/FilePanel/LQFilePanel.h"
#include "platform/FileManager.h"
#include "platform/Paths.h"
#include "platform/ThreadMemory.h"

using namespace Qt::StringLiterals;

namespace {

// Empty until setDownloadingCount() has been called; counts() answers 0 till then.
std::function<qsizetype()>& downloadingCount() {
    static std::function<qsizetype()> count;
    return count;
}

LQLocalSongManager& manager() {
    return LQLocalSongManager::sharedInstance();
}

void importFile(const QVariantMap&) {
    const LQFilePanel panel{u"导入"_s, platform::paths::music(), LQLocalSongFileManager::allowedFileTypes(),
                            true};
    // With nothing chosen no import starts, and so no progress window appears.
    if (const QStringList files = panel.choose(); !files.isEmpty())
        manager().importAudioFiles(files);
}

void importFolder(const QVariantMap&) {
    const LQFilePanel panel{u"导入"_s, platform::paths::music()};
    // The manager takes one folder, so only the first of the list counts.
    if (const QStringList folders = panel.choose(); !folders.isEmpty())
        manager().importAudioWithDirectory(folders[0]);
}

void remove(const QVariantMap& param) {
    // The ids are copied into the task, since `param` is a reference that may be gone when it
    // runs. "12,15" makes two look-ups; an id without a song is left out, and with no songs found
    // nothing is deleted.
    manager().pageQueue().async([&manager = manager(), ids = param.value(u"ids"_s).toString().split(u',')] {
        LQLocalSongManager::Songs songs;
        for (const QString& id : ids)
            if (const auto song = manager.localSongByAudioId(id.toLongLong()))
                songs << song;
        if (!songs.isEmpty())
            manager.deleteAudioWithSongs(songs);
    });
}

void reveal(const QVariantMap& param) {
    // Takes one `id`, not a list as remove() does. For an unknown id, or a song without a path,
    // nothing happens.
    if (const auto song = LQLocalMusic::localSongByAudioId(param.value(u"id"_s).toLongLong());
        song && !song->path.isEmpty())
        platform::revealFile(song->path);
}

void scan(const QVariantMap&) {
    manager().importFromMusicDirectory();
}

// For pages.
class LocalMusicCommands : public LQFunctionRouteCommand {
public:
    LocalMusicCommands()
        : LQFunctionRouteCommand(u"lqhybrid"_s, {{u"localMusic/open"_s, reveal},
                                                 {u"importAudio/file"_s, importFile},
                                                 {u"importAudio/folder"_s, importFolder},
                                                 {u"importAudio/scan"_s, scan},
                                                 {u"localMusic/delete"_s, remove}}) {}
};

// For the client itself.
class ScanCommand : public LQFunctionRouteCommand {
public:
    ScanCommand() : LQFunctionRouteCommand(u"lqcommand"_s, {{u"importAudio/scan"_s, scan}}) {}
};

// Answers at once with what the function says.
template <QVariant (*body)(const QVariantMap& param)>
class AnsweringCommand : public LQBaseHybridCommand {
    // As `body` is a template argument, each function makes a type of its own, which
    // registerCommand() can be given without an object. It runs on the calling thread, so it
    // should be short.
    void exec(PontelWebView& view, const QVariantMap& param) override {
        numberedReply(view, param).responseSuccess(body(param));
    }
};

// Downloaded songs are among the imported ones.
QVariant downloaded(const QVariantMap&) {
    return QVariantList();
}

// Of thousands of songs the answer takes long to write and much memory.
class ImportedCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        // The reply and the key go into the task, because `view` and `param` may not outlast this
        // call.
        manager().pageQueue().async([reply = numberedReply(view, param),
                                     key = param.value(u"groupKey"_s).toString()] {
            reply.responseSuccess(LQLocalMusic::localSongsGroupBy(key));
            constexpr qsizetype many = 2000; // an answer of about a megabyte, and ten times that to write it
            // 2001 songs free the memory, 2000 don't. This follows the reply, as the list made for
            // it is a temporary of that statement.
            if (manager().localSongs().size() > many)
                platform::releaseFreeMemory();
        });
    }
};

QVariant systemLibrary(const QVariantMap&) {
    QVariantList songs;
    for (const auto& song : LQITunesMusicManager::sharedInstance().itunesSongs()) {
        QVariantMap entry = song->toH5Dictionary();
        // Taken out of this copy only; the song keeps both.
        entry.remove(u"songId"_s);
        entry.remove(u"singerVOs"_s);
        songs << entry;
    }
    return songs;
}

QVariant counts(const QVariantMap&) {
    const auto& downloading = downloadingCount();
    return QVariantMap{{u"localSong"_s, manager().localSongs().size()},
                       {u"itunes"_s, LQITunesMusicManager::sharedInstance().itunesSongs().size()},
                       {u"downloading"_s, downloading ? downloading() : 0}};
}

class ImportedAudioChanged : public LQBaseEventBridge {
public:
    ImportedAudioChanged()
        : LQBaseEventBridge(u"importedAudioChanged"_s, LQLocalMusicAudioCountChangedNotification) {}
    QVariantMap payload(const QVariantMap& userInfo) const override {
        QVariantMap values = LQBaseEventBridge::payload(userInfo);
        // The total when the event is made, not how many came or went: with 10 songs after 3 were
        // added, it is 10.
        values[u"count"_s] = manager().localSongs().size();
        return values;
    }
};

} // namespace

void LQLocalMusic::setDownloadingCount(std::function<qsizetype()> count) {
    // Replaces the function set before; an empty one makes the count 0 again.
    downloadingCount() = std::move(count);
}

void LQLocalMusic::registerLQShell() {
    LQCommandManager& commands = LQCommandManager::sharedInstance();
    commands.registerCommand<AnsweringCommand<downloaded>>(u"lqhybrid://nativeData/downloaded"_s);
    commands.registerCommand<ImportedCommand>(u"lqhybrid://nativeData/imported"_s);
    commands.registerCommand<AnsweringCommand<counts>>(u"lqhybrid://localMusic/getCount"_s);
    commands.registerCommand<AnsweringCommand<systemLibrary>>(u"lqhybrid://nativeData/itunes"_s);
    commands.registerCommands<LocalMusicCommands>();
    commands.registerCommands<ScanCommand>();

    auto& events = LQHybridEventCenter::sharedInstance();
    events.registerEventBridge(std::make_unique<ImportedAudioChanged>());
    events.registerEventBridge(
        std::make_unique<LQBaseEventBridge>(u"iTunesAudioChangedEvent"_s, LQItunesAudioChangedNotification));
}
