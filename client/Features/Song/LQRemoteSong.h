#pragma once

#include "LQCopyVariant.h"
#include "LQSong.h"

#include <QDateTime>

// An address that one quality of the song is heard from.
struct LQSongListenFile {
    LQSongListenFile() = default;
    explicit LQSongListenFile(const QVariantMap& record);

    QString listenFile;
    qint64 quality = LQQualityStandard;
    QDateTime expire; // the address is valid until then
    double playVolume = 0;
    QString format;
};

struct LQSongSinger {
    LQSongSinger() = default;
    explicit LQSongSinger(const QVariantMap& record);

    quint64 artistId = 0;
    QString artistName;
    QString alias;
};

// Where the song's lyrics are.
struct LQLyricInfo {
    LQLyricInfo() = default;
    explicit LQLyricInfo(const QVariantMap& record);

    quint64 lyricId = 0;
    qint64 lyricType = 0;
    QString lyricFile; // an address
};

// A song of the service's catalogue, as its records describe it.
class LQRemoteSong : public LQSong, public LQCopyRighting {
public:
    static constexpr qint64 instrumental = 1; // a musicType

    LQRemoteSong() = default;
    explicit LQRemoteSong(const QVariantMap& record) : LQSong(record) { readRemoteSong(record); }

    // A record without lyrics or without a backup song leaves the earlier ones.
    void updateWithDictionary(const QVariantMap& record) override;
    // Of the fields below, the copy has what the record says.
    std::shared_ptr<LQSong> copy() const override;

    qint64 copyId() const override { return songId; }
    quint64 copyState() const override { return copyState_; }
    const QList<LQCopyVariant>& variants() const override { return variants_; }

    // The first one of that quality that exists; null: there is none. Valid until the variants change.
    const LQCopyVariant* variantForQuality(qint64 quality) const;
    QList<qint64> availableQualities() const override;
    QString listenUrlForQuality(qint64 quality) const override;
    // The service has to be asked for the song again before it can be heard.
    bool playURLHasExpired() const;

    quint64 flag = 0;
    quint64 cdSerial = 0;
    quint64 track = 0;
    QString pinyin;
    QString thirdpartyUrl;
    qint32 needPayFlag = 0;
    qint32 panFlag = 0;
    qint64 musicType = 0;
    QList<LQSongListenFile> listenFiles;
    QString composer;
    QString songwriters;
    QString arrangement;
    qint64 pace = 0;
    qint64 gmtCreate = 0; // seconds since 1970
    bool offline = false;
    bool downloadCount = false;
    QString downloadPath; // an address; only in the answer to a request for a copy
    bool originOffline = false;
    bool exclusive = false;
    qint64 id = 0; // of the record, not of the song
    quint64 favFlag = 0;
    QString fileFormat;
    QString mvId;
    QString subName;
    QString albumSubName;
    quint64 albumSongCount = 0;
    QString albumLanguage;
    QList<LQSongSinger> singerVOs;
    std::shared_ptr<LQLyricInfo> lyricInfo; // null: none
    quint64 artistAlbumCount = 0;
    QString artistAlias;
    quint64 bakSongId = 0;
    std::shared_ptr<LQSong> bakSong;

private:
    void readRemoteSong(const QVariantMap& record);

    quint64 copyState_ = 0;
    QList<LQCopyVariant> variants_;
};
