#pragma once

#include "LQPlayerSoundEffectManager.h"

#include "Storage/Module/UVFSCache.h"

#include <QObject>
#include <QStringList>

// The listener's sound effects: kept across runs, heard at once. Main thread only.
class LQPlayerSoundEffectService : public QObject {
    Q_OBJECT

public:
    static LQPlayerSoundEffectService& sharedInstance();
    // Restores the settings and applies them. `effects` has to outlive the service.
    LQPlayerSoundEffectService(std::shared_ptr<UVFSCache> playerCache, LQPlayerSoundEffectManager& effects);

    bool isOpen() const { return open_; }
    void setOpen(bool open);
    qint64 reverbType() const { return reverbType_; } // the place among reverbNames()
    void setReverbType(qint64 type);
    QString equlizerName() const { return equlizerName_; }
    void setEqulizerName(const QString& name); // one without a preset leaves the sound as it is
    // Strengths, 0 to 1000.
    qint32 bassBoostValue() const { return bassBoostValue_; }
    void setBassBoostValue(qint32 value);
    qint32 trebleBoostValue() const { return trebleBoostValue_; }
    void setTrebleBoostValue(qint32 value);
    qint32 virtualizerBoostValue() const { return virtualizerBoostValue_; }
    void setVirtualizerBoostValue(qint32 value);

    static const QStringList& reverbNames();
    static const QStringList& avaliableEqualizerNames(); // in the order to offer them

signals:
    void openChanged(bool open); // on every set

private:
    void getUserSetting();
    void store(const QString& setting, const QVariant& value);

    const std::shared_ptr<UVFSCache> playerCache_;
    LQPlayerSoundEffectManager& effects_;
    bool open_ = false;
    qint64 reverbType_ = 0;
    QString equlizerName_;
    qint32 bassBoostValue_ = 0;
    qint32 trebleBoostValue_ = 0;
    qint32 virtualizerBoostValue_ = 0;
};
