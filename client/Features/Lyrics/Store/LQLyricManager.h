#pragma once

#include "LQLyricDBInterface.h"
#include "Transfer/LQDownloader.h"

enum LQLyricFetcherOption {
    // Which stored lyrics will do: the song's, those with the identifier, or with
    // both options the one that has both.
    LQLyricFetcherOptionSongId = 1,
    LQLyricFetcherOptionLyricId = 2,
    // Of these only the ones in use, and else the best one.
    LQLyricFetcherOptionPreferUsing = 8,
    // Download when nothing that is stored can be read.
    LQLyricFetcherOptionDownload = 16,
};
Q_DECLARE_FLAGS(LQLyricFetcherOptions, LQLyricFetcherOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(LQLyricFetcherOptions)

// Finds a song's lyric: in the files of this run, or at its address. The files
// are in a folder that is emptied at every start, their records stay. Main
// thread only.
class LQLyricManager {
public:
    // With its parsedLyricData; nothing when there is no lyric to be had.
    using Callback = std::function<void(const std::optional<LQLyricInfoModel>& lyric)>;

    static LQLyricManager& instance();

    // Answers once: within the call unless something has to be downloaded.
    void fetchLyric(const LQLyricInfoModel& request, LQLyricFetcherOptions options, const Callback& callback);

    // By the lyric's identifier, or by the song's for a lyric without one.
    static QString diskPath(qint64 lyricId, qint64 songId);

private:
    LQLyricManager();
    void downloadAndSaveLyric(const LQLyricInfoModel& request, const Callback& callback);

    LQDownloader downloader_{QStringLiteral("lyric")};
};
