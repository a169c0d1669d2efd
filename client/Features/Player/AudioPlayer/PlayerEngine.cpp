/*
 * Puts a KWMediaPlayerProxy behind the PlayerEngine interface: each call goes straight on to the
 * one proxy that the object holds, with strings, numbers and results turned from Qt's types into
 * the proxy's and back. Users get it from makePlayerEngine() as a bare PlayerEngine.
 */
#include "PlayerEngine.h"

namespace {

class Tonvale final : public PlayerEngine {
public:
    Tonvale() {
        tonvale::KWMediaPlayerProxy::setLogOpenSwitch(0);
        player_.SetSpeedMonitortime(1);
    }

    void setPlayerDelegate(std::weak_ptr<tonvale::KWMediaPlayerEventChangedProtocol> delegate) override {
        player_.setPlayerDelegate(std::move(delegate));
    }
    bool SetCacheFilePath(const QString& path) override {
        return player_.SetCacheFilePath(path.toStdString()) == 0;
    }
    void playWithUrl(const QString& url, int flag) override { player_.playWithUrl(url.toStdString(), flag); }
    void start() override { player_.start(); }
    void pause() override { player_.pause(0); }
    void resume() override { player_.resume(0); }
    void stop() override { player_.stop(); }
    // Value and scale: with 1000 units to the second, 1500 means 1.5 seconds.
    void setPosition(qint64 milliseconds) override { player_.setPosition({milliseconds, 1000}); }
    qint64 getPosition() const override { return player_.getPosition().value; }
    qint64 duration() const override { return player_.duration().value; }
    // A plain cast, so the numbers of Status, from Opening = 1 on, must stay the proxy's own.
    Status getPlayStatus() const override { return Status(player_.getPlayStatus()); }
    qint64 fileSize() const override { return player_.fileSize(); }
    void setVolume(double volume) override { player_.setVolume(float(volume)); }

private:
    tonvale::KWMediaPlayerProxy player_;
};

} // namespace

std::unique_ptr<PlayerEngine> makePlayerEngine() {
    return std::make_unique<Tonvale>();
}
