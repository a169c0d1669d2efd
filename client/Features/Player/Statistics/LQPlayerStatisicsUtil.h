#pragma once

#include "LQPlayerStatistics.h"

#include <QTimer>

#include <chrono>

// Reports what is heard in one play list: to the service, once when a song
// begins and once after two minutes or at its end; as usage events; and as rows
// on how well it played.
class LQPlayerStatisicsUtil : public LQPlayerStatistics {
public:
    // `playQuality` is asked for what plays now.
    explicit LQPlayerStatisicsUtil(std::function<qint64()> playQuality,
                                   std::chrono::milliseconds untilSecondLog = std::chrono::seconds(120));

    void startPlay(const PlayItemPtr& item) override;
    void playing(const PlayItemPtr& item) override;
    void completePlay(const PlayItemPtr& item) override;
    void exception(const PlayItemPtr& item, const LQError& error) override;
    void leave(const PlayItemPtr& item) override;

private:
    enum Outcome { Success, Failed };

    void sendSecondPlaylog(qint64 songId);
    void sendListeningEvent(const PlayItemPtr& item);
    void addOnePlayRow(const LQAudioPlayItem& item, bool isBegin);
    void endOnePlay(const LQAudioPlayItem& item);
    void addBeforePlayRow(const LQAudioPlayItem& item, Outcome outcome);
    void addPlayingRow(const LQAudioPlayItem& item, Outcome outcome);
    QString qualityName() const;

    const std::function<qint64()> playQuality_;
    QTimer playlogTimer_;
    qint64 songOfTimer_ = 0;
    std::weak_ptr<LQAudioPlayItem> lastItem_; // of the record that began last
    // Of the current item:
    bool hasStartedPlaying_ = false;
    bool hasSentCompleted_ = false;
    bool hasSentListeningEvent_ = false;
    bool hasOnePlayBegin_ = false; // a row that has no end yet
    bool hasLogPlaying_ = false;
};
