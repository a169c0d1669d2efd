#pragma once

#include "LQAudioPlaylist.h"

#include <deque>

class LQPlayerItemPreparingValve;
class LQSongToPlayItemFactory;

// Posted after every change of a list: "playlist", its identifier, and "new", whether it was replaced.
inline const QString LQPlaylistModifiedNotification = QStringLiteral("LQPlaylistModifiedNotificaition");
// A list's songs are ready to play: "playlist".
inline const QString LQPlaylistPreparedNotification = QStringLiteral("LQPlaylistPreparedNotification");
// "playlist" and "mode", one of the texts of supportedPlayModes().
inline const QString LQPlayModeChangedEventNotification =
    QStringLiteral("LQPlayModeChangedEventNotification");

// A play queue as the client sees it: songs in, songs out. Main thread only.
//
// What is added appears when its details have come, in the order of the calls; what
// is still awaited when other songs replace all never does.
class LQSongPlaylist : public QObject {
    Q_OBJECT

public:
    enum Type { SongList, Radio };
    enum InsertOption { Replace, Next, Tail }; // an empty list is always replaced
    using Added = std::function<void(qint64 count)>;
    static constexpr qint64 notFound = LQAudioPlaylist::notFound;

    explicit LQSongPlaylist(const QString& identifier = QStringLiteral("NULL"),
                            const QVariantMap& params = {});
    // With another way to prepare items than the default pipeline.
    LQSongPlaylist(const QString& identifier, const QVariantMap& params,
                   std::shared_ptr<LQPlayerItemPreparingValve> pipeline);
    // A stored list: all its items, playable or not, its mode and its current item.
    LQSongPlaylist(LQAudioPlaylist& stored, const QVariantMap& params);
    ~LQSongPlaylist() override;

    QString identifier() const { return audioPlaylist_->identifier; }
    const QVariantMap& params() const { return params_; }
    const std::shared_ptr<LQAudioPlaylist>& audioPlaylist() const { return audioPlaylist_; }
    virtual Type type() const { return SongList; }
    virtual QString name() const { return QStringLiteral("播放列表"); }

    // `callback` gets the number of songs that can play and were added; it isn't called
    // when others have replaced all meanwhile.
    virtual void addSongIdArray(const QList<qint64>& songIds, InsertOption option, Added callback = {});
    virtual void addAudioIdArray(const QList<qint64>& audioIds, InsertOption option, Added callback = {});
    virtual void addSongs(const LQSongs& songs, InsertOption option, Added callback = {});

    qint64 numberOfItems() const { return audioPlaylist_->numberOfPlayItems(); }
    qint64 currentIndex() const { return audioPlaylist_->currentPosition(); }
    // Local songs that have been removed since are marked so.
    LQSongs songs() const;
    std::shared_ptr<LQSong> currentSong() const; // null: there is none, likewise below
    std::shared_ptr<LQSong> songWithIndex(qint64 index) const;
    std::shared_ptr<LQSong> songWithSongId(qint64 songId) const;
    std::shared_ptr<LQSong> songWithAudioId(qint64 audioId) const;
    qint64 indexOfItemWithSongId(qint64 songId) const; // local copies count; notFound: there is none
    qint64 indexOfItemWithAudioId(qint64 audioId) const;
    qint64 indexOfItemWithSong(const std::shared_ptr<LQSong>& song) const;
    bool isItemValidAtIndex(qint64 index) const; // it has an address

    void moveToIndex(qint64 index) { audioPlaylist_->moveToPosition(index); }
    // Of the songs that were added last, when they are there.
    void beginWithSongId(qint64 songId);
    // `to` counts gaps, see LQAudioPlaylist.
    virtual void movePlayItemFromIndex(qint64 from, qint64 to);
    virtual void removePlayItemWithIndex(qint64 index);
    virtual void removePlayItemsWithIndexes(const QList<qint64>& indexes);
    void removePlayItemWithSongId(qint64 songId);
    void removePlayItemWithAudioId(qint64 audioId);
    void removePlayItemWithSong(const std::shared_ptr<LQSong>& song) { removePlayItemsWithSongs({song}); }
    void removePlayItemsWithSongs(const LQSongs& songs);
    virtual void removeAllPlayItems(); // also those that are still on their way

    // "RepeatAll", "RepeatOne", "Random"; any other text is the first.
    QString playModeString() const;
    void setPlayMode(const QString& mode);
    virtual QStringList supportedPlayModes() const;

    // Gets items their details that have none or whose last try failed.
    virtual void prepare();
    // Gets all items their details anew, in the background; nothing while the list isn't prepared.
    void rePrepare(bool keepCurrent);
    // It has been filled or prepared, and what is there can play. More may be on its way.
    bool isPrepared() const { return isPrepared_; }
    void whenPrepared(std::function<void()> block); // at once, or as soon as it is

    void setOfflineMode(bool offline) { offlineMode_ = offline; } // pass over what needs the network

private:
    // Items on their way through the pipeline.
    struct Job {
        std::function<void(const PlayItems& playable)> change;
        Added callback = {};
        bool replaces = false;                  // all that was there before
        std::optional<qint64> beginsWith = {};  // a song's identifier
        std::optional<PlayItems> playable = {}; // once they are through
    };
    void process(const PlayItems& items, Job job, bool canPlayMeanwhile = false);
    void applyFinishedJobs();
    void prepareInBackground();
    void becomePrepared();
    void addItems(const PlayItems& items, InsertOption option, Added callback);
    void removeItemsAt(const QList<qint64>& indexes);
    bool shouldSkipItem(const LQAudioPlayItem& item) const;
    PlayItemPtr itemAt(qint64 index) const { return audioPlaylist_->items().value(index); }

    const QVariantMap params_;
    const std::shared_ptr<LQPlayerItemPreparingValve> pipeline_;
    const std::shared_ptr<LQSongToPlayItemFactory> provider_;
    const std::shared_ptr<LQAudioPlaylist> audioPlaylist_;
    std::deque<std::shared_ptr<Job>> jobs_; // in the order of the calls
    std::vector<std::function<void()>> waitingPrepareBlocks_;
    bool isPrepared_ = false;
    bool isNew_ = false; // the next change puts other songs in place of all
    bool offlineMode_ = false;
};
