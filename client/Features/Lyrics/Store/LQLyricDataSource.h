#pragma once

#include "Document/FormattedLyric.h"
#include "Document/LQLyricDataHandler.h"

#include <QTimer>

// What a lyric view reads: the playing song's lyric, and where in it the song is.
// Each view has its own. Main thread only.
class LQLyricDataSource : public QObject {
    Q_OBJECT
public:
    enum LoadStatus { Loading, Loaded, None };
    using Answer = std::function<void(const LyricPtr& lyric)>; // null: there is none
    using Loader = std::function<void(qint64 songId, const Answer& answer)>;

    explicit LQLyricDataSource(QObject* parent = nullptr); // with the service's lyrics
    LQLyricDataSource(Loader loader, QObject* parent);

    // Follows the player from now on, its song and its time.
    void bindMainPlayer();
    void fetchAndUpdateLyricForSongId(qint64 songId);

    // Ticks are only sent while somebody looks. The first comes at once.
    void setWatched(bool watched);

    LoadStatus loadStatus() const { return loadStatus_; }
    const LyricPtr& lyricData() const { return lyricData_; } // null unless loaded
    bool isTimed() const { return lyricData_ && lyricData_->lrcType != LyricTypeTxt; }

    double elapsedPlaybackTime() const; // ms
    // The row whose turn it is, null for none; valid until the next song.
    const Sentence* sentenceForCurrTimestamp() const;

signals:
    void loadStatusChanged(LQLyricDataSource::LoadStatus status); // also when it stays the same
    void tick(double elapsed); // ms; while a timed lyric plays, twenty times a second

private:
    void publish(const LyricPtr& lyric);
    void setLoadStatus(LoadStatus status);
    void updateTimer();
    void tickOnce();

    const Loader loader_;
    LoadStatus loadStatus_ = Loading;
    LyricPtr lyricData_;
    FormattedLyric formattedLyric_;
    std::optional<qint64> songId_;
    int request_ = 0; // the latest one's number; answers to earlier ones come too late
    bool isWatched_ = false;
    QTimer timer_;
};
