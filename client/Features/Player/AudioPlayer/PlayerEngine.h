#pragma once

#include "tonvale/KWMediaPlayerProxy.h"

#include <QString>

#include <memory>

// KWMediaPlayerProxy as far as the audio player uses it, so that tests can put
// an engine of their own in its place. See there for what follows on what.
class PlayerEngine {
public:
    enum Status { Opening = 1, Playing, Paused, Stopped, Prepared };

    virtual ~PlayerEngine() = default;
    virtual void setPlayerDelegate(std::weak_ptr<tonvale::KWMediaPlayerEventChangedProtocol> delegate) = 0;
    virtual bool SetCacheFilePath(const QString& path) = 0; // false: refused
    virtual void playWithUrl(const QString& url, int flag) = 0;
    virtual void start() = 0;
    virtual void pause() = 0;
    virtual void resume() = 0;
    virtual void stop() = 0;
    virtual void setPosition(qint64 milliseconds) = 0;
    virtual qint64 getPosition() const = 0; // milliseconds
    virtual qint64 duration() const = 0;    // milliseconds; 0: not known
    virtual Status getPlayStatus() const = 0;
    virtual qint64 fileSize() const = 0; // bytes
    virtual void setVolume(double volume) = 0;
};

std::unique_ptr<PlayerEngine> makePlayerEngine();
