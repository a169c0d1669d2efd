#include "LQPlayerSoundEffectService.h"

#include "EqualizerPresets.h"
#include "Storage/Module/UVFSCacheManager.h"

using namespace Qt::StringLiterals;

namespace {

// Misspelt as stored.
const QString open = u"soundEffect.open"_s;
const QString reverb = u"soundEffect.reverbType"_s;
const QString equalizer = u"soundEffect.equlizerName"_s;
const QString bassBoost = u"soundEffect.bassBoostValue"_s;
const QString trebleBoost = u"soundEffect.trebleBoostValue"_s;
const QString virtualizerBoost = u"soundEffect.virtualizerBoostValue"_s;

} // namespace

LQPlayerSoundEffectService& LQPlayerSoundEffectService::sharedInstance() {
    static LQPlayerSoundEffectService service(UVFSCacheManager::sharedManager().cacheForModule(u"player"_s),
                                              LQPlayerSoundEffectManager::sharedInstance());
    return service;
}

LQPlayerSoundEffectService::LQPlayerSoundEffectService(std::shared_ptr<UVFSCache> playerCache,
                                                       LQPlayerSoundEffectManager& effects)
    : playerCache_(std::move(playerCache)), effects_(effects) {
    getUserSetting();
}

void LQPlayerSoundEffectService::getUserSetting() {
    const auto stored = [&](const QString& setting) {
        return playerCache_->sqliteCache().objectForKey(setting);
    };
    setOpen(stored(open).toBool());
    setReverbType(stored(reverb).toLongLong());
    const QVariant name = stored(equalizer);
    setEqulizerName(name.isValid() ? name.toString() : avaliableEqualizerNames().front());
    setBassBoostValue(stored(bassBoost).toInt());
    setTrebleBoostValue(stored(trebleBoost).toInt());
    setVirtualizerBoostValue(stored(virtualizerBoost).toInt());
}

void LQPlayerSoundEffectService::store(const QString& setting, const QVariant& value) {
    // Restoring comes through here too, and each write waits for the disk.
    auto& settings = playerCache_->sqliteCache();
    if (const QVariant stored = settings.objectForKey(setting); !stored.isValid() || stored != value)
        settings.setObject(value, setting, UVFSNeverCleaned);
}

void LQPlayerSoundEffectService::setOpen(bool value) {
    if (value != open_) {
        open_ = value;
        store(open, value);
        effects_.setOpen(value);
    }
    emit openChanged(value);
}

void LQPlayerSoundEffectService::setReverbType(qint64 type) {
    reverbType_ = type;
    store(reverb, type);
    effects_.setReverbEffect(type);
}

void LQPlayerSoundEffectService::setEqulizerName(const QString& name) {
    equlizerName_ = name;
    store(equalizer, name);
    effects_.setEqualizerEffectWithBands(equalizerPreset(name));
}

void LQPlayerSoundEffectService::setBassBoostValue(qint32 value) {
    bassBoostValue_ = value;
    store(bassBoost, value);
    effects_.setBassBoostValue(value);
}

void LQPlayerSoundEffectService::setTrebleBoostValue(qint32 value) {
    trebleBoostValue_ = value;
    store(trebleBoost, value);
    effects_.setTrebleBoostValue(value);
}

void LQPlayerSoundEffectService::setVirtualizerBoostValue(qint32 value) {
    virtualizerBoostValue_ = value;
    store(virtualizerBoost, value);
    effects_.setVirtualizerBoostValue(value);
}

const QStringList& LQPlayerSoundEffectService::reverbNames() {
    static const QStringList names{u"无"_s,   u"演唱会"_s, u"卧室"_s,   u"石屋"_s, u"剧院"_s, u"洞穴"_s,
                                   u"空巷"_s, u"城市"_s,   u"停车场"_s, u"客厅"_s, u"礼堂"_s, u"大殿"_s};
    return names;
}

const QStringList& LQPlayerSoundEffectService::avaliableEqualizerNames() {
    static const QStringList names{u"无"_s,     u"流行"_s, u"摇滚"_s, u"民谣"_s, u"电子"_s,
                                   u"布鲁斯"_s, u"爵士"_s, u"嘻哈"_s, u"金属"_s, u"朋克"_s,
                                   u"乡村"_s,   u"雷鬼"_s, u"古典"_s};
    return names;
}
