#pragma once

#include "Player/AudioPlayer/LQAudioPlayer.h"

#include <QStringList>

namespace test {

// An engine that writes down what it is told and says what the test wants, in any order.
class ScriptedEngine : public PlayerEngine {
public:
    // What the test sees of the engine, also after the player has taken it.
    struct Script {
        QStringList calls;
        Status status = Stopped;
        qint64 position = 0; // milliseconds, as the next one
        qint64 duration = 0;
        double volume = -1;
        double now = 1000; // seconds
        std::weak_ptr<tonvale::KWMediaPlayerEventChangedProtocol> delegate;

        QStringList takeCalls() { return std::exchange(calls, {}); }
        // The engine's state goes ahead of the message, as in the real one.
        void say(int32_t message, int32_t first = 0, int32_t second = 0) {
            using namespace tonvale::player_message;
            if (message == prepared)
                status = Prepared;
            if (message == paused)
                status = Paused;
            if (message == error)
                status = Stopped;
            if (const auto receiver = delegate.lock())
                receiver->mediaPlayerEventChanged({message, first, second});
        }
        // From the address to the sound.
        void beginPlaying(qint64 lengthMs = 200'000) {
            duration = lengthMs;
            say(tonvale::player_message::prepared);
            say(tonvale::player_message::playing);
        }
    };

    explicit ScriptedEngine(std::shared_ptr<Script> script) : script_(std::move(script)) {}

    void setPlayerDelegate(std::weak_ptr<tonvale::KWMediaPlayerEventChangedProtocol> delegate) override {
        script_->delegate = std::move(delegate);
    }
    bool SetCacheFilePath(const QString& path) override {
        script_->calls << "cache " + path;
        return true;
    }
    void playWithUrl(const QString& url, int flag) override {
        script_->calls << QString("play %1 %2").arg(url).arg(flag);
        script_->position = script_->duration = 0;
        script_->status = Opening;
    }
    void start() override { become("start", Playing); }
    void pause() override { become("pause", Paused); }
    void resume() override { become("resume", Playing); }
    void stop() override {
        become("stop", Stopped);
        script_->position = script_->duration = 0;
    }
    void setPosition(qint64 milliseconds) override {
        script_->calls << QString("seek %1").arg(milliseconds);
        script_->position = milliseconds;
    }
    qint64 getPosition() const override { return script_->position; }
    qint64 duration() const override { return script_->duration; }
    Status getPlayStatus() const override { return script_->status; }
    qint64 fileSize() const override { return 3'000'000'000; }
    void setVolume(double volume) override { script_->volume = volume; }

private:
    void become(const QString& call, Status status) {
        script_->calls << call;
        script_->status = status;
    }

    const std::shared_ptr<Script> script_;
};

} // namespace test
