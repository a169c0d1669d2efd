#pragma once

#include "LQSong.h"

#include <atomic>

// A song whose file is in local music. One that came from the service keeps its songId.
class LQLocalSong : public LQSong {
public:
    LQLocalSong() = default;
    explicit LQLocalSong(const QVariantMap& record) : LQSong(record) { readLocalSong(record); }

    void updateWithDictionary(const QVariantMap& record) override;
    std::shared_ptr<LQSong> copy() const override; // not removed, whatever this one is

    bool canChangeQuality() const override { return false; }
    QString listenUrlForQuality(qint64) const override { return path; }

    // The song as hosted pages read it.
    QVariantMap toH5Dictionary() const;

    qint64 audioId = 0;                  // names the song in local music, the play queue and the pages
    QString path;                        // absolute
    double gmtCreate = 0;                // seconds since 1970; when it came into local music
    std::atomic<bool> isRemoved = false; // its file was found missing; from any thread

private:
    void readLocalSong(const QVariantMap& record);
};
