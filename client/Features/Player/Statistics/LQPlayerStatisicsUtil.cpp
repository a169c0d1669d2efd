#include "LQPlayerStatisicsUtil.h"

#include "Account/LQUser.h"
#include "Base/Core/LQLogFactory.h"
#include "Base/Utils/LQURLUtils.h"
#include "Gateway/LQHTTPManager.h"
#include "Statistics/LQStatistics.h"
#include "Statistics/MonitorTable.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

namespace {

constexpr int atBegin = 1, afterTwoMinutes = 120; // start points of the play log

const QString playMode = u"normal"_s; // the only way in which this player plays

const MonitorTable::Measure blockTimes{u"blockTimes"_s, 0, 9999, 0};
const MonitorTable::Measure downloadSpeed{u"downloadSpeed"_s, 0, 99999, 0};

void log(const QString& message) {
    LQLog(u"LQPlayer"_s, message);
}

void sendPlaylog(qint64 songId, int startPoint) {
    if (songId <= 0)
        return;
    LQHTTPManager::manager().GET(
        u"wexo.nimbara.playlog.facade.playlogservice.addplaylog"_s,
        {{u"songId"_s, songId},
         {u"type"_s, 17},
         {u"startPoint"_s, startPoint},
         {u"time"_s, double(QDateTime::currentMSecsSinceEpoch())}},
        [=](const QVariant&) {
            LQLog(u"Default"_s,
                  u"播放日志上传成功. songId = %1 , startPoint = %2"_s.arg(songId).arg(startPoint));
        });
}

QString urlHost(const LQAudioPlayItem& item) {
    const QString& address = item.metric.playURL;
    if (!address.startsWith("http"_L1, Qt::CaseInsensitive))
        return u"File"_s;
    const QString host = QUrl(address).host();
    return host.isEmpty() ? u"Unknown"_s : host;
}

int offline(const LQAudioPlayItem& item) {
    return item.prepareType == LQAudioPlayItem::Local;
}

QVariantMap speed(const LQAudioPlayItem& item) {
    return {{blockTimes.name, item.metric.blockTimes}, {downloadSpeed.name, item.metric.downloadSpeed}};
}

QVariantMap outcomeOf(const LQAudioPlayItem& item, const QString& outcome) {
    return {{u"errorCode"_s, item.metric.error ? item.metric.error->code : 0},
            {u"fileSize"_s, qint32(item.metric.fileSize)},
            {u"isSuccess"_s, outcome},
            {u"songId"_s, item.songId()},
            {u"urlHost"_s, urlHost(item)}};
}

} // namespace

LQPlayerStatisicsUtil::LQPlayerStatisicsUtil(std::function<qint64()> playQuality,
                                             std::chrono::milliseconds untilSecondLog)
    : playQuality_(std::move(playQuality)) {
    playlogTimer_.setSingleShot(true);
    playlogTimer_.setInterval(untilSecondLog);
    playlogTimer_.callOnTimeout([this] { sendSecondPlaylog(songOfTimer_); });
}

void LQPlayerStatisicsUtil::startPlay(const PlayItemPtr& item) {
    playlogTimer_.stop();
    if (const PlayItemPtr last = lastItem_.lock(); last && hasOnePlayBegin_) {
        if (hasStartedPlaying_)
            addPlayingRow(*last, Success);
        else
            addBeforePlayRow(*last, Success);
        endOnePlay(*last);
    }
    hasStartedPlaying_ = hasSentCompleted_ = hasSentListeningEvent_ = hasLogPlaying_ = false;
    lastItem_ = item;
    hasOnePlayBegin_ = true;
    addOnePlayRow(*item, true);
}

void LQPlayerStatisicsUtil::playing(const PlayItemPtr& item) {
    if (!std::exchange(hasStartedPlaying_, true)) {
        sendPlaylog(item->songId(), atBegin);
        addBeforePlayRow(*item, Success);
        LQStatistics::commitEvent(u"playsonginfo"_s, LQURLUtils::parameters(QUrl(item->url)));
    }
    songOfTimer_ = item->songId();
    playlogTimer_.start();
}

void LQPlayerStatisicsUtil::completePlay(const PlayItemPtr& item) {
    sendSecondPlaylog(item->songId());
    sendListeningEvent(lastItem_.lock());
    addPlayingRow(*item, Success);
    endOnePlay(*item); // its record is a new one if it plays again
}

void LQPlayerStatisicsUtil::exception(const PlayItemPtr& item, const LQError& error) {
    QVariantMap info = error.details;
    if (info.isEmpty())
        info = {{u"playURL"_s, item->url}, {u"cachePath"_s, item->cachePath}};
    LQStatistics::commitEvent(u"playException"_s,
                              {{u"errorDomain"_s, error.domain.isEmpty() ? u"Default"_s : error.domain},
                               {u"errorCode"_s, error.code},
                               {u"errorInfo"_s, info}});
    sendListeningEvent(item);
    if (hasStartedPlaying_)
        addPlayingRow(*item, Failed);
    else
        addBeforePlayRow(*item, Failed);
    endOnePlay(*item);
}

void LQPlayerStatisicsUtil::leave(const PlayItemPtr& item) {
    playlogTimer_.stop();
    sendListeningEvent(item);
    addPlayingRow(*item, Success);
    endOnePlay(*item);
}

void LQPlayerStatisicsUtil::sendSecondPlaylog(qint64 songId) {
    if (!std::exchange(hasSentCompleted_, true))
        sendPlaylog(songId, afterTwoMinutes);
}

void LQPlayerStatisicsUtil::sendListeningEvent(const PlayItemPtr& item) {
    const auto song = item ? item->song() : nullptr;
    if (!song || std::exchange(hasSentListeningEvent_, true))
        return;
    const QString played = QString::number(qint64(item->metric.playedDuration));
    const QString whole = QString::number(qint64(item->metric.duration));
    log(u"ZKPlaySong : prev_playtime :%1 ,  prev_fulltime :%2"_s.arg(played, whole));
    LQStatistics::commitEvent(u"playsong"_s, {{u"prev_songid"_s, QString::number(song->songId)},
                                              {u"prev_songname"_s, song->songName},
                                              {u"prev_playtime"_s, played},
                                              {u"prev_fulltime"_s, whole},
                                              {u"user_id"_s, LQUser::currentUser().userId()},
                                              {u"quality"_s, qualityName()},
                                              {u"file"_s, u"mp3"_s},
                                              {u"is_online"_s, offline(*item) ? u"0"_s : u"1"_s}});
}

void LQPlayerStatisicsUtil::addOnePlayRow(const LQAudioPlayItem& item, bool isBegin) {
    static const MonitorTable table(u"player"_s, u"onePlay"_s, {blockTimes, downloadSpeed});
    const LQAudioPlayerTransactionMetric& metric = item.metric;
    log((isBegin ? u"onePlayBegin : blk %1 , dspeed %2"_s : u"onePlayEnd : blk %1 , dspeed %2"_s)
            .arg(metric.blockTimes)
            .arg(metric.downloadSpeed));
    table.update({{u"playTime"_s, qint64(metric.playedDuration)},
                  {u"fileSize"_s, qint32(metric.fileSize)},
                  {u"duration"_s, qint64(metric.duration)},
                  {u"urlHost"_s, urlHost(item)},
                  {u"playType"_s, isBegin ? u"begin"_s : u"end"_s},
                  {u"playMode"_s, playMode},
                  {u"offline"_s, offline(item)},
                  {u"songId"_s, item.songId()},
                  {u"quality"_s, qualityName()}},
                 speed(item));
}

void LQPlayerStatisicsUtil::endOnePlay(const LQAudioPlayItem& item) {
    if (std::exchange(hasOnePlayBegin_, false))
        addOnePlayRow(item, false);
}

void LQPlayerStatisicsUtil::addBeforePlayRow(const LQAudioPlayItem& item, Outcome outcome) {
    static const MonitorTable table(
        u"player"_s, u"beforePlay"_s,
        {{u"httpHeadCost"_s, 0, 99, 0}, {u"prepareCost"_s, 0, 99, 0}, {u"startPlayCost"_s, 0, 99, 0}});
    const LQAudioPlayerTransactionMetric& metric = item.metric;
    const auto cost = [&](double moment) { return std::max(moment - metric.startToPlayTime, 0.0); };
    const double head = cost(metric.httpHeaderReceivedTime), prepared = cost(metric.preparedTime),
                 playing = cost(metric.playingTime);
    log(u"BeforePlay%1 : httphead %2 , prepareCost %3 , startPlayCost : %4"_s
            .arg(outcome == Success ? u"Success"_s : u"Failed"_s)
            .arg(head)
            .arg(prepared)
            .arg(playing));
    QVariantMap dimensions = outcomeOf(item, outcome == Success ? u"success"_s : u"failed"_s);
    dimensions.insert(
        {{u"offline"_s, offline(item)}, {u"playMode"_s, playMode}, {u"quality"_s, qualityName()}});
    table.update(dimensions,
                 {{u"httpHeadCost"_s, head}, {u"prepareCost"_s, prepared}, {u"startPlayCost"_s, playing}});
}

void LQPlayerStatisicsUtil::addPlayingRow(const LQAudioPlayItem& item, Outcome outcome) {
    static const MonitorTable table(u"player"_s, u"playing"_s, {blockTimes, downloadSpeed});
    if (std::exchange(hasLogPlaying_, true))
        return;
    log(u"Playing%1 : blk %2 , dspeed %3"_s.arg(outcome == Success ? u"Success"_s : u"Failed"_s)
            .arg(item.metric.blockTimes)
            .arg(item.metric.downloadSpeed));
    table.update(outcomeOf(item, outcome == Success ? u"success"_s : u"failed"_s), speed(item));
}

QString LQPlayerStatisicsUtil::qualityName() const {
    const qint64 quality = playQuality_();
    return quality == LQQualityStandard   ? u"low_quality"_s
           : quality == LQQualityLossless ? u"super_quality"_s
                                          : u"high_quality"_s;
}
