#pragma once

#include "Player/Playlist/LQSongPlaylist.h"

// What kind of radio a list is; stored with the play queue. Keys of its params.
inline const QString LQRadioTypeKey = QStringLiteral("LQRadioTypeKey");       // 1 unless given
inline const QString LQRadioExtraIdKey = QStringLiteral("LQRadioExtraIdKey"); // an artist, say
inline const QString LQRadioNameKey = QStringLiteral("LQRadioNameKey");
// Another API to get songs from, with all its parameters.
inline const QString LQRadioCustomApiKey = QStringLiteral("LQRadioCustomApiKey");
inline const QString LQRadioCustomRequestParamsKey = QStringLiteral("LQRadioCustomRequestParamsKey");

// An endless list: the service chooses the songs, and is asked for more near
// the end. Nobody else can edit it; who tries is told so, and never called back.
class LQRadioPlaylist : public LQSongPlaylist {
    Q_OBJECT
public:
    // The first songs are fetched at once.
    LQRadioPlaylist(const QString& identifier, const QVariantMap& params);
    // A stored one has its songs already, if it had any.
    LQRadioPlaylist(LQAudioPlaylist& stored, const QVariantMap& params);

    Type type() const override { return Radio; }
    QString name() const override;
    QStringList supportedPlayModes() const override {
        return {QStringLiteral("RepeatAll"), QStringLiteral("RepeatOne")};
    }

    void prepare() override;
    // Takes the song out, and tells the service not to choose it again.
    void dislikeCurrent();

    void addSongIdArray(const QList<qint64>& songIds, InsertOption option, Added callback = {}) override;
    void addAudioIdArray(const QList<qint64>& audioIds, InsertOption option, Added callback = {}) override;
    void addSongs(const LQSongs& songs, InsertOption option, Added callback = {}) override;
    void movePlayItemFromIndex(qint64 from, qint64 to) override;
    void removePlayItemWithIndex(qint64 index) override;
    void removePlayItemsWithIndexes(const QList<qint64>& indexes) override;
    void removeAllPlayItems() override;

signals:
    void songsFetched(bool succeeded); // and have been added

protected:
    // For radios that don't begin with the service's songs.
    struct WithoutFirstSongs {};
    LQRadioPlaylist(const QString& identifier, const QVariantMap& params, WithoutFirstSongs);
    LQRadioPlaylist(LQAudioPlaylist& stored, const QVariantMap& params, WithoutFirstSongs);

    // Does nothing, and calls nobody, while songs are under way.
    void appendSongsWithCompletion(std::function<void(bool succeeded)> completion = {});

private:
    void followIndex();
    bool isStillToCome(qint64 songId); // it plays, or will before the list's end

    bool isFetchingNewSongs_ = false;
    int clears_ = 0; // songs that were asked for before the last one aren't wanted any more
};
