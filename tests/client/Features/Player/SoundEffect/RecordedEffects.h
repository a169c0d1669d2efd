/*
 * Puts a recording layer between the sound effect manager and the real engine effects. The manager
 * finds its effects through a lambda that wraps each one; the wrapper forwards a call, then adds a
 * line with its outcome to a list that all wrappers share. takeCalls() hands that list over and
 * leaves it empty.
 */
#pragma once

#include "Player/SoundEffect/LQPlayerSoundEffectManager.h"

#include <QStringList>

namespace test {

// The engine's effects, with what they are told: "reverb enable", "equalizer <parameter> = <value>" in hex.
class RecordedEffects {
    static constexpr std::array names{"reverb", "equalizer", "bass", "treble", "virtualizer"};

    struct Effect final : tonvale::IKWAudioEffect {
        Effect(QStringList& calls, const QString& name, IKWAudioEffect& real)
            : calls(calls), name(name), real(real) {}
        int32_t record(const QString& call, int32_t result) const {
            calls << name + " " + call + (result == 0 ? "" : " refused");
            return result;
        }
        int32_t Enable() override { return record("enable", real.Enable()); }
        int32_t Disable() override { return record("disable", real.Disable()); }
        int32_t Reset() override { return record("reset", real.Reset()); }
        int32_t SetParameters(const void* parameter, uint32_t size, const void* value,
                              uint32_t valueSize) override {
            // Bytes appear in memory order, so a 16-bit 1000 (0x03e8) becomes e803 on a
            // little-endian machine.
            const auto hex = [](const void* bytes, uint32_t count) {
                return QString(QByteArray(static_cast<const char*>(bytes), count).toHex());
            };
            return record(hex(parameter, size) + " = " + hex(value, valueSize),
                          real.SetParameters(parameter, size, value, valueSize));
        }
        QStringList& calls;
        const QString name;
        IKWAudioEffect& real;
    };
    // Held by pointer so that the references given out stay valid while the vector grows.
    std::vector<std::unique_ptr<Effect>> effects_;

public:
    QStringList takeCalls() { return std::exchange(calls, {}); }

    QStringList calls;
    LQPlayerSoundEffectManager manager{[this](const tonvale::EffectUuid& id) -> tonvale::IKWAudioEffect& {
        tonvale::IKWAudioEffect& real = *tonvale::CKWAudioEffectManager::Instance().QueryAudioEffect(id);
        // The number of wrappers made so far picks the name, so lookups must follow the order of
        // names and number at most five.
        return *effects_.emplace_back(std::make_unique<Effect>(calls, names[effects_.size()], real));
    }};
};

} // namespace test
