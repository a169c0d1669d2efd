/*
 * Checks the sound effect service from both ends: what it keeps in its cache and what it tells the
 * engine. Each test builds a service on its own cache module and a recording manager, changes
 * settings, then compares the recorded calls. Since takeCalls() empties the record, each
 * expectation covers only what happened after the previous take.
 */
#include "RecordedEffects.h"

#include "Player/SoundEffect/LQPlayerSoundEffectService.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using Service = LQPlayerSoundEffectService;

// The module's values as they are on disk, without what an earlier run had in memory.
std::shared_ptr<UVFSCache> stored(const QString& module) {
    return std::make_shared<UVFSCache>(module);
}

} // namespace

TEST(SoundEffectTest, SettingsLastAndAreAppliedAtTheNextStart) {
    test::RecordedEffects effects;
    {
        Service first(stored("effects"), effects.manager);
        EXPECT_FALSE(first.isOpen());
        EXPECT_EQ(first.reverbType(), 0);
        EXPECT_EQ(first.equlizerName(), "无");
        // "able" matches both enable and disable but no hex line, so this also shows that reverb
        // and equalizer are not switched at a first start.
        EXPECT_EQ(effects.takeCalls().filter("able"),
                  QStringList({"bass disable", "treble disable", "virtualizer disable"}));
        // Read through a fresh cache: starting with defaults must not write them.
        EXPECT_FALSE(stored("effects")->sqliteCache().containsObjectForKey(QString("soundEffect.open")));

        first.setOpen(true);
        first.setReverbType(5);
        first.setEqulizerName("流行");
        first.setBassBoostValue(1000);
        first.setTrebleBoostValue(1);
        first.setVirtualizerBoostValue(300);
    }
    // Drops the calls made by the setters, so that what follows comes from the second service
    // alone.
    effects.takeCalls();
    Service next(stored("effects"), effects.manager);
    EXPECT_TRUE(next.isOpen());
    EXPECT_EQ(next.reverbType(), 5);
    EXPECT_EQ(next.equlizerName(), "流行");
    EXPECT_EQ(next.bassBoostValue(), 1000);
    EXPECT_EQ(next.trebleBoostValue(), 1);
    EXPECT_EQ(next.virtualizerBoostValue(), 300);

    const QStringList calls = effects.takeCalls();
    EXPECT_TRUE(calls.startsWith("reverb enable"));
    EXPECT_TRUE(calls.contains("reverb 00000000 = 0500"));
    // 650 is 0x028a, low byte first 8a02. The parameter holds 2, then the band index, here 0; the
    // next line is band 9 with 550 (0x0226).
    EXPECT_TRUE(calls.contains("equalizer 0200000000000000 = 8a02")); // 6.5 dB
    EXPECT_TRUE(calls.contains("equalizer 0200000009000000 = 2602"));
    EXPECT_TRUE(calls.contains("bass 01000000 = e803"));
    EXPECT_TRUE(calls.endsWith("virtualizer enable"));
    EXPECT_TRUE(calls.filter("refused").isEmpty());
    EXPECT_TRUE(calls.filter("disable").isEmpty());
}

TEST(SoundEffectTest, EachChangeTellsTheEngineWhatItNeeds) {
    test::RecordedEffects effects;
    Service service(stored("changes"), effects.manager);
    effects.takeCalls();
    service.setOpen(false);
    EXPECT_EQ(effects.takeCalls(), QStringList());

    // While closed, a new value still reaches the engine, but the effect is kept off.
    service.setBassBoostValue(1);
    EXPECT_EQ(effects.takeCalls(), QStringList({"bass 01000000 = 0100", "bass disable"}));
    service.setOpen(true);
    EXPECT_EQ(effects.takeCalls(), QStringList({"reverb enable", "equalizer enable", "bass enable",
                                                "treble enable", "virtualizer enable"}));
    // Zero turns the bass off even though the service is open, whereas reverb type 0 below leaves
    // the reverb enabled.
    service.setBassBoostValue(0);
    EXPECT_EQ(effects.takeCalls(), QStringList({"bass 01000000 = 0000", "bass disable"}));
    service.setReverbType(0);
    EXPECT_EQ(effects.takeCalls(), QStringList({"reverb 00000000 = 0000", "reverb enable"}));
    // An unknown name is kept as the setting, yet nothing is sent to the engine.
    service.setEqulizerName("no such preset");
    EXPECT_EQ(effects.takeCalls(), QStringList());
    EXPECT_EQ(service.equlizerName(), "no such preset");
    for (const QString& name : Service::avaliableEqualizerNames()) {
        service.setEqulizerName(name);
        EXPECT_EQ(effects.takeCalls().size(), 11) << name.toStdString(); // ten bands, then on
    }
}
