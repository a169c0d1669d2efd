#include "LQPlayerSoundEffectService.h"

using namespace Qt::StringLiterals;

LQPlayerSoundEffectService& LQPlayerSoundEffectService::sharedInstance() {
    static LQPlayerSoundEffectService service;
    return service;
}

void LQPlayerSoundEffectService::setOpen(bool open) {
    open_ = open;
    emit openChanged(open);
}

void LQPlayerSoundEffectService::setReverbType(qint64 type) {
    reverbType_ = type;
}

void LQPlayerSoundEffectService::setEqulizerName(const QString& name) {
    equlizerName_ = name;
}

void LQPlayerSoundEffectService::setBassBoostValue(qint32 value) {
    bassBoostValue_ = value;
}

void LQPlayerSoundEffectService::setTrebleBoostValue(qint32 value) {
    trebleBoostValue_ = value;
}

void LQPlayerSoundEffectService::setVirtualizerBoostValue(qint32 value) {
    virtualizerBoostValue_ = value;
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
