/*
 * Gets a lyric from the store, or downloads, checks and records it. Stored ones are tried from the
 * best type down until a file can be parsed; a record whose file is gone is passed over. A
 * download is first parsed as a check and entered in the database, then parsed again for the
 * caller with the type that was asked for. Where the lyric can't be had, the callback gets an
 * empty optional.
 */
#include "LQLyricManager.h"

#include "Base/Core/LQLogFactory.h"
#include "Document/LyricParser.h"
#include "platform/Paths.h"

#include <QCryptographicHash>
#include <QDir>

using namespace Qt::StringLiterals;

namespace {

// Read whole, later. Real ones have some kilobytes.
constexpr qint64 largestFile = 32 << 20;

// Fills in the model as well as telling whether it worked, so a model that passes can be handed
// out as it is.
bool parse(LQLyricInfoModel& model) {
    model.parsedLyricData = LyricParser::parse(model.diskFilePath, model.lyricType);
    return model.parsedLyricData != nullptr;
}

std::optional<LQLyricInfoModel> storedLyric(const LQLyricInfoModel& request, LQLyricFetcherOptions options) {
    // An identifier counts when its option is set. With neither option the lookup finds nothing,
    // and a download is all that remains.
    const auto wanted = [options](LQLyricFetcherOption option, qint64 id) {
        return options & option ? std::optional(id) : std::nullopt;
    };
    QList<LQLyricInfoModel> models =
        LQLyricDBInterface::lookupLyrics(wanted(LQLyricFetcherOptionSongId, request.songId),
                                         wanted(LQLyricFetcherOptionLyricId, request.lyricId));
    LQLyricDBInterface::sortByLyricTypeWeight(models);
    const bool preferUsing = options & LQLyricFetcherOptionPreferUsing;
    for (LQLyricInfoModel& model : models)
        if ((!preferUsing || model.usingStatus == 1) && parse(model))
            return model;
    // No lyric in use could be read. Of the others just the best one is tried, whatever its
    // usingStatus.
    if (preferUsing && !models.isEmpty() && parse(models.first()))
        return models.first();
    return {};
}

// What arrives under a lyric's address may be an error page.
bool keep(const LQLyricInfoModel& model) {
    // Takes the file away too, so that no file stays behind that failed the check or has no
    // record.
    const auto fail = [&model](const QString& message) {
        LQLog(u"Lyric"_s, message, LQLogWarn);
        QFile::remove(model.diskFilePath);
        return false;
    };
    // Asks for no particular type, since this is to tell a lyric from something else; the result
    // is thrown away.
    if (!LyricParser::parse(model.diskFilePath, LyricTypeNone))
        return fail(u"[Lyric] Parse lyric file failed. After downloading "_s);
    if (!LQLyricDBInterface::saveLyric(model))
        return fail(u"[Lyric] Downloded lyric can not be stored in lyric DB. [songId:%1, lyricId:%2]."_s
                        .arg(model.songId)
                        .arg(model.lyricId));
    return true;
}

} // namespace

LQLyricManager::LQLyricManager() {
    downloader_.setInFIFO(false); // who skips songs waits for the last one's
}

LQLyricManager& LQLyricManager::instance() {
    static LQLyricManager manager;
    return manager;
}

void LQLyricManager::fetchLyric(const LQLyricInfoModel& request, LQLyricFetcherOptions options,
                                const Callback& callback) {
    const auto stored = storedLyric(request, options);
    if (stored || !(options & LQLyricFetcherOptionDownload))
        callback(stored);
    else
        downloadAndSaveLyric(request, callback);
}

void LQLyricManager::downloadAndSaveLyric(const LQLyricInfoModel& request, const Callback& callback) {
    const QUrl url(request.lyricUrl);
    // The callback is owed an answer here too, or the caller would go on waiting.
    if (url.isEmpty() || !url.isValid()) {
        LQLog(u"Lyric"_s, u"[Lyric] download bad url"_s);
        callback({});
        return;
    }
    const LQDownloadConfig config{
        .srcUrl = url, .diskFilePath = diskPath(request.lyricId, request.songId), .largestSize = largestFile};
    // The callback needs the token that download() has yet to return, so both share this place for
    // it. It is still empty if the answer comes within the call.
    const auto token = std::make_shared<std::optional<LQDownloadToken>>(); // known before the answer comes
    *token = downloader_.download(config, {}, [=, this](const auto& file, const auto& error) {
        if (!file || error) {
            // Left alone, it would answer again after the next try.
            if (*token)
                downloader_.cancelTask(**token);
            callback({});
            return;
        }
        // Identifiers, type and address are taken over from the request; the file itself doesn't
        // tell them.
        LQLyricInfoModel lyric = request;
        lyric.usingStatus = 1;
        lyric.diskFilePath = file->diskFilePath;
        // keep() goes first: it removes a file that fails, and then there is nothing left to
        // parse.
        callback(keep(lyric) && parse(lyric) ? std::optional(lyric) : std::nullopt);
    });
}

QString LQLyricManager::diskPath(qint64 lyricId, qint64 songId) {
    const QDir folder(platform::paths::clientApplicationSupport() + u"/Caches/lyrics"_s);
    folder.mkpath(u"."_s);
    // The prefix keeps the two kinds of number apart: lyric 77 is named "77", a lyric of song 77
    // without an identifier "0-77". The digest makes 32 hex digits of either.
    const QString name = lyricId > 0 ? QString::number(lyricId) : u"0-%1"_s.arg(songId);
    const QByteArray digest = QCryptographicHash::hash(name.toLatin1(), QCryptographicHash::Md5);
    return folder.filePath(QString::fromLatin1(digest.toHex()));
}
