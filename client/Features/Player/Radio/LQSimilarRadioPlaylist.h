#pragma once

#include "LQRadioPlaylist.h"

// Songs like one song, which comes first.
class LQSimilarRadioPlaylist : public LQRadioPlaylist {
    Q_OBJECT
public:
    LQSimilarRadioPlaylist(const QString& identifier, const QVariantMap& params)
        : LQRadioPlaylist(identifier, params, WithoutFirstSongs()) {}
    LQSimilarRadioPlaylist(LQAudioPlaylist& stored, const QVariantMap& params)
        : LQRadioPlaylist(stored, params, WithoutFirstSongs()) {}

    // Failed: that song can't play, or nothing is known of others.
    void prepareSimilarSongsForSongWithId(qint64 songId, std::function<void(bool succeeded)> completion);
};
