#pragma once

#include "LQAudioPlaylist.h"

// Posted after every change of a list: "playlist", its identifier, and "new", whether it was replaced.
inline const QString LQPlaylistModifiedNotification = QStringLiteral("LQPlaylistModifiedNotificaition");
// A list's songs are ready to play: "playlist".
inline const QString LQPlaylistPreparedNotification = QStringLiteral("LQPlaylistPreparedNotification");
// "playlist" and "mode", one of the texts of supportedPlayModes().
inline const QString LQPlayModeChangedEventNotification =
    QStringLiteral("LQPlayModeChangedEventNotification");

// A play queue as the client sees it: songs in, songs out. Main thread only.
//
// Songs are added when their details have come, in the order of the calls.
class LQSongPlaylist : public QObject {
    Q_OBJECT

public:
    enum Type { SongList, Radio };
    enum InsertOption { Replace, Next, Tail }; // an empty list is always replaced
    using Added = std::function<void(qint64 count)>;
    static constexpr qint64 notFound = LQAudioPlaylist::notFound;

    explicit LQSongPlaylist(const QString& identifier = QStringLiteral("NULL"),
                            const QVariantMap& params = {});
    // A stored list: all its items, playable or not, its mode and its current item.
    LQSongPlaylist(LQAudioPlaylist& stored, const QVariantMap& params);
    ~LQSongPlaylist() override;

    QString identifier() const { return audioPlaylist_->identifier; }
    const QVariantMap& params() const { return params_; }
    const std::shared_ptr<LQAudioPlaylist>& audioPlaylist() const { return audioPlaylist_; }
    virtual Type type() const { return SongList; }
    virtual QString name() const { return QStringLiteral("播放列表"); }

    // `callback` gets the number of songs that can play and were added.
    virtual void addSongIdArray(const QList<qint64>& songIds, InsertOption option, Added callback = {});
    virtual void addAudioIdArray(const QList<qint64>& audioIds, InsertOption option, Added callback = {});
    virtual void addSongs(const LQSongs& songs, InsertOption option, Added callback = {});

    qint64 numberOfItems() const { return audioPlaylist_->numberOfPlayItems(); }
    qint64 currentIndex() const { return audioPlaylist_->currentPosition(); }
    LQSongs songs() const;
    // Null: there is none.
    std::shared_ptr<LQSong> currentSong() const;
    std::shared_ptr<LQSong> songWithIndex(qint64 index) const;
    std::shared_ptr<LQSong> songWithSongId(qint64 songId) const;
    std::shared_ptr<LQSong> songWithAudioId(qint64 audioId) const;
    // notFound: there is none.
    qint64 indexOfItemWithSongId(qint64 songId) const; // local copies included
    qint64 indexOfItemWithAudioId(qint64 audioId) const;
    qint64 indexOfItemWithSong(const std::shared_ptr<LQSong>& song) const;
    bool isItemValidAtIndex(qint64 index) const; // it has an address

    void moveToIndex(qint64 index) { audioPlaylist_->moveToPosition(index); }
    // `to` counts gaps, see LQAudioPlaylist.
    virtual void movePlayItemFromIndex(qint64 from, qint64 to);
    virtual void removePlayItemWithIndex(qint64 index);
    virtual void removePlayItemsWithIndexes(const QList<qint64>& indexes);
    void removePlayItemWithSongId(qint64 songId);
    void removePlayItemWithAudioId(qint64 audioId);
    void removePlayItemWithSong(const std::shared_ptr<LQSong>& song);
    void removePlayItemsWithSongs(const LQSongs& songs);
    void removeAllPlayItems() { audioPlaylist_->resetPlaylist(); }

    // "RepeatAll", "RepeatOne", "Random"; any other text is the first.
    QString playModeString() const;
    void setPlayMode(const QString& mode);
    virtual QStringList supportedPlayModes() const;

    // Gets all items their details again.
    virtual void prepare();
    void rePrepare(bool keepCurrent); // also those that have them; nothing while the list isn't prepared
    bool isPrepared() const { return false; }       // nothing is being added or prepared
    void whenPrepared(std::function<void()> block); // at once, or when the last addition is through

    void setOfflineMode(bool offline) { offlineMode_ = offline; } // pass over what needs the network

private:
    std::shared_ptr<LQAudioPlaylist> audioPlaylist_;
    QVariantMap params_;
    bool offlineMode_ = false;
};
