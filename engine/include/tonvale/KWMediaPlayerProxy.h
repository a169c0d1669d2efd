#pragma once

#include "tonvale/Export.h"
#include "tonvale/KWMsgObject.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace tonvale {

class KWMediaPlayerEventChangedProtocol {
public:
    virtual ~KWMediaPlayerEventChangedProtocol() = default;
    virtual void mediaPlayerEventChanged(const KWMsgObject& event) = 0;
};

// A time as value ÷ timescale seconds.
struct MediaTime {
    int64_t value = 0;
    int32_t timescale = 1000;
};

// Installed once, before the first player: runs a task later on the client's
// main thread. Until then events are delivered on the engine's message thread.
TONVALE_EXPORT void setMainThreadRunner(std::function<void(std::function<void()>)> runner);

// As what the desktop's volume control lists the sound, with an icon of the desktop's theme.
// Once, before the first player.
TONVALE_EXPORT void setApplication(const std::string& name, const std::string& icon);

// Loads the readers and decoders of songs, 50 ms of work that the first song would wait
// for. Any thread.
TONVALE_EXPORT void loadDecoders();

// Whether the file has sound that players take, told by its beginning. Any thread.
[[nodiscard]] TONVALE_EXPORT bool hasSound(const std::string& path);

// 0 when nothing tells it. Where only the frames do, all of them are read, 10 ms for four
// minutes. Any thread.
[[nodiscard]] TONVALE_EXPORT MediaTime soundLength(const std::string& path);

// One player: one source at a time, all calls on the main thread.
// States: 1 opening, 2 playing, 3 paused, 4 stopped, 5 prepared.
class TONVALE_EXPORT KWMediaPlayerProxy {
public:
    KWMediaPlayerProxy();
    ~KWMediaPlayerProxy();
    KWMediaPlayerProxy(const KWMediaPlayerProxy&) = delete;
    KWMediaPlayerProxy& operator=(const KWMediaPlayerProxy&) = delete;

    static void setLogOpenSwitch(int on);
    void SetSpeedMonitortime(int seconds); // interval of the download-speed event
    void setPlayerDelegate(std::weak_ptr<KWMediaPlayerEventChangedProtocol> delegate);

    // Starts opening and returns 0; event 1 follows, or 6 and then 5.
    // Bit 0 of `flag`: play without the cache file.
    int32_t playWithUrl(const std::string& url, int flag);
    // Where the next http source is kept while it plays; under 1,024 bytes.
    int32_t SetCacheFilePath(const std::string& path);

    int32_t start();           // -18 while opening or stopped, -97 when already playing or paused
    int32_t pause(int unused); // event 4
    int32_t resume(int unused);
    int32_t stop();
    int32_t setPosition(MediaTime position); // event 11, and 2 again when it was playing

    MediaTime getPosition() const;
    MediaTime duration() const; // 0 while opening or stopped
    // Of a stream that tells no length: a better source, such as the service, should be believed.
    bool isDurationGuessed() const;
    int32_t getPlayStatus() const;
    int64_t fileSize() const;     // bytes; -18 without a source
    void setVolume(float volume); // 0 to 1
    // 0.5 to 2 times the song's own tempo, at the same pitch; position and
    // duration stay the song's. Also for the songs that follow. Else -6.
    int32_t setTempo(float tempo);

    // Scrambled song files: obfuscation against casual copying, not encryption.
    bool IsEnCrypted(const std::string& path) const;
    int32_t EnCryptoFile(const std::string& source, const std::string& target);

private:
    struct Private;
    std::unique_ptr<Private> d;
};

} // namespace tonvale
