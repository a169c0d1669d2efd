#include "AudioEffect.h"
#include "DelayLine.h"

#include <cmath>

namespace tonvale {
namespace {

struct Room {
    float size;    // scales the delays; 1 is a hall of some 10 m
    float decay;   // seconds until the echo is 60 dB down
    float damping; // 0 hard walls, towards 1 soft ones
    float wet;
};

constexpr Room rooms[] = {
    {0, 0, 0, 0},               // none
    {1.3F, 2.2F, 0.3F, 0.28F},  // concert
    {0.4F, 0.4F, 0.6F, 0.18F},  // bedroom
    {0.7F, 1.5F, 0.05F, 0.28F}, // stone room
    {1.1F, 1.4F, 0.4F, 0.24F},  // theatre
    {1.6F, 4.0F, 0.2F, 0.36F},  // cave
    {0.9F, 1.1F, 0.15F, 0.24F}, // empty alley
    {1.8F, 1.6F, 0.5F, 0.16F},  // city
    {1.5F, 2.8F, 0.15F, 0.3F},  // car park
    {0.5F, 0.6F, 0.5F, 0.18F},  // living room
    {1.4F, 2.6F, 0.35F, 0.28F}, // auditorium
    {1.9F, 3.6F, 0.25F, 0.34F}, // great hall
};
constexpr int16_t roomCount = std::size(rooms);

// Seconds. No two have a common beat, or the echo would ring at it.
constexpr float combDelays[] = {0.0253F, 0.0271F, 0.0293F, 0.0311F, 0.0337F, 0.0359F};
constexpr float allPassDelays[] = {0.0127F, 0.0101F, 0.0077F, 0.0051F};
constexpr float rightLater = 0.0005F; // makes the echo wide

// Parallel combs with soft walls, then all-passes that thicken the echo.
class Channel {
public:
    void prepare(const Room& room, float sampleRate, float later) {
        damping_ = room.damping;
        for (size_t i = 0; i < std::size(combDelays); ++i) {
            const float delay = combDelays[i] * room.size + later;
            combs_[i].line.resize(size_t(delay * sampleRate));
            combs_[i].feedback = std::pow(10.0F, -3 * delay / room.decay);
            combs_[i].soft = 0;
        }
        for (size_t i = 0; i < std::size(allPassDelays); ++i)
            allPasses_[i].resize(size_t((allPassDelays[i] + later) * sampleRate));
    }

    void clear() {
        for (Comb& comb : combs_) {
            comb.line.clear();
            comb.soft = 0;
        }
        for (DelayLine& line : allPasses_)
            line.clear();
    }

    float next(float in) {
        float out = 0;
        for (Comb& comb : combs_) {
            const float echo = comb.line.oldest();
            comb.soft = echo + (comb.soft - echo) * damping_;
            comb.line.push(in + comb.soft * comb.feedback);
            out += echo;
        }
        out /= std::size(combDelays);
        for (DelayLine& line : allPasses_) {
            const float late = line.oldest();
            const float early = out + late * 0.5F;
            line.push(early);
            out = late - early * 0.5F;
        }
        return out;
    }

private:
    struct Comb {
        DelayLine line;
        float feedback = 0;
        float soft = 0;
    };
    float damping_ = 0;
    std::array<Comb, std::size(combDelays)> combs_;
    std::array<DelayLine, std::size(allPassDelays)> allPasses_;
};

class Reverb final : public AudioEffect {
    int32_t setParameter(const std::vector<int32_t>& parameter, int16_t value) override {
        if (parameter.size() != 1 || parameter[0] != 0 || value < 0 || value >= roomCount)
            return badArgument;
        room_ = value;
        return 0;
    }

    bool isNeutral() const override { return room_ == 0; }

    void prepare(float sampleRate) override {
        left_.prepare(rooms[room_], sampleRate, 0);
        right_.prepare(rooms[room_], sampleRate, rightLater);
        wet_ = rooms[room_].wet;
    }

    void apply(float* samples, size_t frames) override {
        // Echoes that die away below what a float holds well would cost a hundred times the time.
        constexpr float floor = 1e-6F;
        for (size_t i = 0; i < frames; ++i) {
            float& left = samples[2 * i];
            float& right = samples[2 * i + 1];
            const float in = (left + right) / 2 + floor;
            left += (left_.next(in) * 3 - left) * wet_;
            right += (right_.next(in) * 3 - right) * wet_;
        }
    }

    void clear() override {
        left_.clear();
        right_.clear();
    }

    int16_t room_ = 0;
    float wet_ = 0;
    Channel left_, right_;
};

} // namespace

std::unique_ptr<AudioEffect> makeReverb() {
    return std::make_unique<Reverb>();
}

} // namespace tonvale
