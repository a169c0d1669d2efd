#pragma once

#include "LQSetting.h"

#include <QColor>
#include <QRectF>

// Every setting of the user. Read one like a function, write it with its setter,
// follow it with its observe():
//
//     if (LQGlobalConfiguration::noticeOnPlay()) ...
//     LQGlobalConfiguration::setNoticeOnPlay(false);
//     LQGlobalConfiguration::noticeOnPlay.observe(this, [this](bool notices) { ... });
struct LQGlobalConfiguration {
    LQGlobalConfiguration() = delete;

    // 2 standard, 3 high (HQ), 4 lossless (SQ): for listening and for downloads.
    static inline const LQSetting<int> songListeningQuality{"songListeningQuality", 3};
    static void setSongListeningQuality(int quality) { songListeningQuality.set(quality); }

    // A notification when the next song starts.
    static inline const LQSetting<bool> noticeOnPlay{"noticeOnPlay", true};
    static void setNoticeOnPlay(bool on) { noticeOnPlay.set(on); }

    // What the windows' close buttons do: 1 closes the window, all else ends the application.
    static inline const LQSetting<uint> closeFeature{"closeFeature", 1};
    static void setCloseFeature(uint feature) { closeFeature.set(feature); }

    static inline const LQSetting<bool> enableGlobalHotKey{"enableGlobalHotKey", false};
    static void setEnableGlobalHotKey(bool on) { enableGlobalHotKey.set(on); }

    // Kept for stored settings; nothing acts on it.
    static inline const LQSetting<bool> enableSystemMediaKey{"enableSystemMediaKey", true};
    static void setEnableSystemMediaKey(bool on) { enableSystemMediaKey.set(on); }

    // What the menu-bar item shows.
    static inline const LQSetting<bool> enableTrayLyric{"enableTrayLyric", true};
    static void setEnableTrayLyric(bool on) { enableTrayLyric.set(on); }
    static inline const LQSetting<bool> enableTrayPlayback{"enableTrayPlayback", true};
    static void setEnableTrayPlayback(bool on) { enableTrayPlayback.set(on); }

    // Pause when the sound moves from headphones to the built-in speaker.
    static inline const LQSetting<bool> enablePauseWhenHeadphoneOut{"enablePauseWhenHeadphoneOut", true};
    static void setEnablePauseWhenHeadphoneOut(bool on) { enablePauseWhenHeadphoneOut.set(on); }

    static inline const LQSetting<bool> preventSleepWhenPlaying{"preventSleepWhenPlaying", true};
    static void setPreventSleepWhenPlaying(bool on) { preventSleepWhenPlaying.set(on); }

    // 0 left, 1 right, 2 centre.
    static inline const LQSetting<uint> desktopLyricAlignment{"desktopLyricAlignment", 2};
    static void setDesktopLyricAlignment(uint alignment) { desktopLyricAlignment.set(alignment); }

    // In points.
    static inline const LQSetting<uint> desktopLyricFontSize{"desktopLyricFontSize", 30};
    static void setDesktopLyricFontSize(uint size) { desktopLyricFontSize.set(size); }

    // Colour and font are the menu-bar lyric's too.
    static inline const LQSetting<QColor> desktopLyricFontColor{"desktopLyricFontColor", {255, 128, 0}};
    static void setDesktopLyricFontColor(const QColor& color) { desktopLyricFontColor.set(color); }
    static inline const LQSetting<QString> desktopLyricFontName{"desktopLyricFontName", "PingVaroSC-Regular"};
    static void setDesktopLyricFontName(const QString& name) { desktopLyricFontName.set(name); }

    // The lyric window's last place on the screen, kept as the text {{x, y}, {width, height}}.
    // Without a default: a null rectangle until the first one is stored.
    static QRectF desktopLyricFrame();
    static void setDesktopLyricFrame(const QRectF& frame);
};
