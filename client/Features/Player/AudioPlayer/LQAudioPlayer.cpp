#include "LQAudioPlayer.h"

#include "TrustedDuration.h"

#include <chrono>

using namespace Qt::StringLiterals;
namespace message = tonvale::player_message;

namespace {

LQError playerError(qint64 code, const QString& message = {}) {
    return {u"LQPlayerSDKError"_s, code, message, {}};
}

void setOnce(double& time, double now) {
    if (time == 0)
        time = now;
}

} // namespace

struct LQAudioPlayer::Events : tonvale::KWMediaPlayerEventChangedProtocol {
    explicit Events(LQAudioPlayer& player) : player(player) {}
    void mediaPlayerEventChanged(const tonvale::KWMsgObject& event) override { player.handle(event); }
    LQAudioPlayer& player;
};

double LQAudioPlayer::steadySeconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

LQAudioPlayer::LQAudioPlayer(std::unique_ptr<PlayerEngine> engine, LQPlayerSoundEffectManager& effects,
                             Clock clock, std::chrono::milliseconds patience)
    : engine_(std::move(engine)), effects_(effects), clock_(std::move(clock)),
      events_(std::make_shared<Events>(*this)) {
    engine_->setPlayerDelegate(events_);
    engine_->setVolume(volume_);
    prepareTimeout_.setSingleShot(true);
    prepareTimeout_.setInterval(patience);
    connect(&prepareTimeout_, &QTimer::timeout, this, [this] { report(playerError(notPreparedInTime)); });
}

LQAudioPlayer::~LQAudioPlayer() = default;

void LQAudioPlayer::setPlayItem(const PlayItemPtr& item) {
    if (item == playItem_ || (item && playItem_ && item->isEqual(*playItem_)))
        return;
    if (playItem_)
        playItem_->disconnect(this);
    notePosition();
    emit itemWillChange(playItem_, item);
    close(); // who hears of the new item must not find the old one's place and length

    playItem_ = item;
    if (item) {
        connect(item.get(), &LQAudioPlayItem::prepareStateChanged, this, &LQAudioPlayer::itemPrepared);
        const auto provider = provider_.lock();
        if (provider && provider->canPreparePlayItem(*item))
            provider->preparePlayItemIfNeeded(item);
    }
    emit playItemChanged(item);
}

void LQAudioPlayer::itemPrepared(LQAudioPlayItem::PrepareState state) {
    if (state != LQAudioPlayItem::PrepareFailed && state != LQAudioPlayItem::Prepared)
        return;
    const PlayItemPtr item = playItem_;
    emit playItemChanged(item);
    if (isWanted_)
        play();
}

bool LQAudioPlayer::isOpen() const {
    return engine_->getPlayStatus() != PlayerEngine::Stopped;
}

void LQAudioPlayer::play() {
    const bool wasWanted = std::exchange(isWanted_, true);
    const PlayerEngine::Status engine = engine_->getPlayStatus();
    if (engine == PlayerEngine::Paused)
        return engine_->resume();
    if (engine == PlayerEngine::Prepared && playItem_->metric.preparedTime > 0)
        return start();
    if (isOpen()) { // and starts by itself
        if (!wasWanted)
            prepareTimeout_.start();
        return;
    }
    if (playItem_ && playItem_->prepareState() == LQAudioPlayItem::Preparing)
        return; // itemPrepared() goes on
    if (playItem_ && playItem_->prepareState() == LQAudioPlayItem::PrepareFailed)
        return report(playerError(0, u"Prepare Failed"_s));
    if (!playItem_ || !playItem_->isValid())
        return report(playerError(0, u"Item Invalid"_s));
    open();
}

void LQAudioPlayer::open() {
    const PlayItemPtr item = playItem_;
    item->metric = {};
    item->metric.startToPlayTime = clock_();
    item->metric.playURL = item->url;
    emit willBeginPlayItem(item);
    if (playItem_ != item)
        return;
    const bool keepsStream = !item->cachePath.isEmpty() && engine_->SetCacheFilePath(item->cachePath);
    prepareTimeout_.start();
    effects_.resetBeforePlay();
    engine_->playWithUrl(item->url, keepsStream ? 0 : 1);
}

void LQAudioPlayer::start() {
    applySeek(); // first, or the song's beginning may be heard for a moment
    engine_->start();
}

void LQAudioPlayer::pause() {
    isWanted_ = false;
    prepareTimeout_.stop();
    if (engine_->getPlayStatus() == PlayerEngine::Playing)
        engine_->pause();
}

void LQAudioPlayer::stop() {
    notePosition();
    close();
}

void LQAudioPlayer::close() {
    isWanted_ = false;
    seekTarget_.reset();
    prepareTimeout_.stop();
    if (isOpen())
        engine_->stop();
}

// The engine forgets its place when it fails, and who goes on afterwards needs it.
void LQAudioPlayer::notePosition() {
    const PlayerEngine::Status status = engine_->getPlayStatus();
    if (playItem_ && (status == PlayerEngine::Playing || status == PlayerEngine::Paused))
        playItem_->metric.playedDuration = currentTime();
}

void LQAudioPlayer::seek(double ratio) {
    const bool canPlay =
        isOpen() ||
        (playItem_ && (playItem_->isValid() || playItem_->prepareState() == LQAudioPlayItem::Preparing));
    if (!canPlay || !(ratio >= 0 && ratio <= 1))
        return;
    seekTarget_ = ratio;
    const PlayerEngine::Status status = engine_->getPlayStatus();
    if (status == PlayerEngine::Playing || status == PlayerEngine::Paused)
        applySeek();
}

// Also into what a stream hasn't brought yet: the engine then reads from there on a
// second connection, while the first one completes the cache file. Opening the
// stream anew takes longer, and its song isn't kept.
void LQAudioPlayer::applySeek() {
    if (seekTarget_)
        engine_->setPosition(qRound64(duration() * *seekTarget_ * 1000));
}

double LQAudioPlayer::duration() const {
    if (!playItem_)
        return 0;
    const double engine = double(engine_->duration()) / 1000;
    if (engine == 0 && seekTarget_)
        return playItem_->duration; // it opens, and the target is shown already
    if (playItem_->metric.preparedTime == 0)
        return engine;
    return trustedDuration(engine, playItem_->duration, playItem_->isStream());
}

double LQAudioPlayer::currentTime() const {
    return seekTarget_ ? duration() * *seekTarget_ : double(engine_->getPosition()) / 1000;
}

void LQAudioPlayer::setVolume(double volume) {
    volume_ = volume > 0 ? std::min(volume, 1.0) : 0;
    engine_->setVolume(volume_);
    emit volumeChanged(volume_);
}

void LQAudioPlayer::handle(const tonvale::KWMsgObject& event) {
    if (event.iMsg == message::stopped || event.iMsg == message::stoppedByError)
        return setState(Stopped);
    if (!playItem_)
        return;
    LQAudioPlayerTransactionMetric& metric = playItem_->metric;
    switch (event.iMsg) {
    case message::prepared:
        handlePrepared();
        break;
    case message::playing:
        if (!isWanted_)
            break; // it was, when the pause came
        setOnce(metric.playingTime, clock_());
        engine_->setVolume(volume_);
        setState(Playing);
        break;
    case message::completed: {
        const PlayItemPtr item = playItem_;
        const bool wasWanted = isWanted_; // else a pause came in the last moment
        setState(Stopped);
        stop();
        emit playCompleteWithPlayItem(item);
        itemEnded(wasWanted);
        break;
    }
    case message::paused:
        setState(Paused);
        break;
    case message::error:
        // The next play() goes on there.
        if (!seekTarget_ && metric.playedDuration > 0)
            seek(metric.playedDuration / playItem_->duration);
        if (!isWanted_) // nobody waits for the sound
            return setState(Stopped);
        report({u"LQPlayerEngineError"_s, event.iError0, {}, {{u"iError"_s, event.iError}}});
        break;
    case message::seekDone:
        notePosition();
        seekTarget_.reset();
        if (state_ == Paused)
            setState(Paused); // at another place; while playing, the engine tells so itself
        break;
    case message::bufferingStarted:
        notePosition();
        metric.addBlock(clock_());
        break;
    case message::httpHeader:
        setOnce(metric.httpHeaderReceivedTime, clock_());
        break;
    case message::streamCached:
        setOnce(metric.cacheCompleteTime, clock_());
        emit cacheComplete(playItem_);
        break;
    case message::downloadSpeed:
        notePosition();
        metric.addSpeed(event.iError0);
        break;
    default:
        break;
    }
}

void LQAudioPlayer::handlePrepared() {
    const PlayItemPtr item = playItem_;
    prepareTimeout_.stop();
    LQAudioPlayerTransactionMetric& metric = item->metric;
    metric.preparedTime = clock_();
    metric.duration = item->duration = duration();
    metric.fileSize = engine_->fileSize();
    emit enginePrepared(item, metric.preparedTime - metric.startToPlayTime);
    if (playItem_ != item || !isOpen())
        return;
    if (isWanted_)
        start();
    else
        setState(Paused);
}

void LQAudioPlayer::setState(State state) {
    state_ = state;
    if (state == Paused)
        notePosition();
    emit stateChanged(state);
}

void LQAudioPlayer::report(const LQError& error) {
    prepareTimeout_.stop();
    isWanted_ = isOpen(); // what is only slow still comes
    const PlayItemPtr item = playItem_;
    setState(Stopped);
    if (item)
        item->metric.error = error;
    emit playException(item, error);
}
