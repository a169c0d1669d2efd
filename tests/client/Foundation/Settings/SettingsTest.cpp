/*
 * Checks settings against the shared "config" cache: what a first reading returns, what a write
 * stores and announces, and what is still there once the memory layer is dropped. The fixture
 * empties the cache before each test, so a reading starts from nothing. The helper check() takes
 * one setting through the whole sequence, counting both the typed observer and the notification
 * named after the key. The other tests cover values that return to the default and the frame,
 * which is stored as text.
 */
#include "Settings/LQGlobalConfiguration.h"

#include "Storage/Module/UVFSCacheManager.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using Configuration = LQGlobalConfiguration;

namespace {

// As after a restart: what is read next comes from the disk.
void forgetMemory() {
    UVFSCacheManager::sharedManager().cacheForModule(u"config"_s)->sqliteCache().forgetMemory();
}

class SettingsTest : public testing::Test {
protected:
    void SetUp() override {
        // The cache belongs to the process, so a value written by an earlier test would otherwise
        // be read in place of a default.
        UVFSCacheManager::sharedManager().cacheForModule(u"config"_s)->sqliteCache().removeAllObjects();
    }
};

// The first reading stores and announces the default; every write announces itself.
template <class T>
void check(const LQSetting<T>& setting, const char* key, const T& byDefault, auto setter, const T& other) {
    // The same lines below run for many settings; the trace tells which key a failure belongs to.
    SCOPED_TRACE(key);
    QObject observer;
    QList<T> told;
    int announced = 0;
    setting.observe(&observer, [&](const T& value) { told << value; });
    platform::NotificationCenter::defaultCenter().addObserver(
        &observer, "LQConfigService."_L1 + QLatin1StringView(key), [&](const auto&) { ++announced; });

    // The order matters: this reading puts the default into the cache, which makes the next line
    // valid. After the memory is dropped the value is found on disk, so the second reading
    // announces nothing and the count stays at 1.
    EXPECT_EQ(setting(), byDefault);
    EXPECT_TRUE(LQConfigService::configForKey(key).isValid());
    forgetMemory();
    EXPECT_EQ(setting(), byDefault);
    EXPECT_EQ(announced, 1);

    // The second write carries an equal value and is still announced: 1 from the first reading
    // plus 2 writes gives 3.
    setter(other);
    setter(other);
    EXPECT_EQ(announced, 3);
    forgetMemory();
    EXPECT_EQ(setting(), other);
    EXPECT_EQ(told, QList<T>({byDefault, other, other}));
}

TEST_F(SettingsTest, EachHasItsDefaultAndLasts) {
    // T is deduced from the setting and from both values, so the literals must have the exact
    // type: 1 in place of 1u would not compile. The last value always differs from the default, or
    // a lost write would go unnoticed.
    check(Configuration::songListeningQuality, "songListeningQuality", 3,
          Configuration::setSongListeningQuality, 5);
    check(Configuration::noticeOnPlay, "noticeOnPlay", true, Configuration::setNoticeOnPlay, false);
    check(Configuration::closeFeature, "closeFeature", 1u, Configuration::setCloseFeature, 0u);
    check(Configuration::enableGlobalHotKey, "enableGlobalHotKey", false,
          Configuration::setEnableGlobalHotKey, true);
    check(Configuration::enableSystemMediaKey, "enableSystemMediaKey", true,
          Configuration::setEnableSystemMediaKey, false);
    check(Configuration::enableTrayLyric, "enableTrayLyric", true, Configuration::setEnableTrayLyric, false);
    check(Configuration::enableTrayPlayback, "enableTrayPlayback", true, Configuration::setEnableTrayPlayback,
          false);
    check(Configuration::enablePauseWhenHeadphoneOut, "enablePauseWhenHeadphoneOut", true,
          Configuration::setEnablePauseWhenHeadphoneOut, false);
    check(Configuration::preventSleepWhenPlaying, "preventSleepWhenPlaying", true,
          Configuration::setPreventSleepWhenPlaying, false);
    check(Configuration::desktopLyricAlignment, "desktopLyricAlignment", 2u,
          Configuration::setDesktopLyricAlignment, 0u);
    check(Configuration::desktopLyricFontSize, "desktopLyricFontSize", 30u,
          Configuration::setDesktopLyricFontSize, 48u);
    // The alpha of 4 makes sure that transparency survives the disk too.
    check(Configuration::desktopLyricFontColor, "desktopLyricFontColor", QColor(255, 128, 0),
          Configuration::setDesktopLyricFontColor, QColor(1, 2, 3, 4));
    check(Configuration::desktopLyricFontName, "desktopLyricFontName", u"PingVaroSC-Regular"_s,
          Configuration::setDesktopLyricFontName, u"Monaco"_s);
}

TEST_F(SettingsTest, NoneBringsTheDefaultBack) {
    Configuration::setDesktopLyricFontName(u"Monaco"_s);
    // An empty value removes the entry. Look at the stored value before reading the setting,
    // because a reading may store the default again.
    Configuration::setDesktopLyricFontName({});
    EXPECT_FALSE(LQConfigService::configForKey("desktopLyricFontName").isValid());
    EXPECT_EQ(Configuration::desktopLyricFontName(), u"PingVaroSC-Regular"_s);
    Configuration::setDesktopLyricFontColor(Qt::red);
    Configuration::setDesktopLyricFontColor({});
    EXPECT_EQ(Configuration::desktopLyricFontColor(), QColor(255, 128, 0));
}

TEST_F(SettingsTest, TheLyricsFrameIsKeptAsText) {
    EXPECT_EQ(Configuration::desktopLyricFrame(), QRectF());
    EXPECT_FALSE(LQConfigService::configForKey("desktopLyricFrame").isValid());
    // These numbers are exact in binary, so the frame can be compared after its way through text.
    // 1234567.5 needs eight digits; a conversion with six would lose the end.
    const QRectF frame(-10.25, 20, 1234567.5, 72);
    Configuration::setDesktopLyricFrame(frame);
    EXPECT_EQ(LQConfigService::configForKey("desktopLyricFrame"), u"{{-10.25, 20}, {1234567.5, 72}}"_s);
    forgetMemory();
    EXPECT_EQ(Configuration::desktopLyricFrame(), frame);
}

} // namespace
