#pragma once

#include <QVariantMap>

class LQRemoteSong;

// What happened to one download, for those who look after the service.
class LQSongDownloadStatisticTechNode {
public:
    LQSongDownloadStatisticTechNode() = default;
    explicit LQSongDownloadStatisticTechNode(const LQRemoteSong& song) { describe(song); }

    void describe(const LQRemoteSong& song); // anew; what happened stays

    void addEventTrackStage(const QString& stage, const QString& arg = {});
    // `fileSize` in bytes, 0 when unknown.
    void setEnd(bool isFetchedFile, qint64 fileSize);
    // Any number of times, each with all that has happened so far.
    void commit() const;

    const QString& eventStages() const { return eventStages_; }

private:
    QVariantMap args_{{QStringLiteral("isFetchedFile"), QStringLiteral("false")},
                      {QStringLiteral("fileSize"), 0}};
    QString eventStages_;
};
