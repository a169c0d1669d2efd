/*
 * Filters a spectrum along frequency with linear prediction: shapeNoise runs the recursive filter
 * on the decoded values, unshapeNoise the matching forward one. Both let forEachFilter turn the
 * transmitted lengths, orders and codes into coefficients and a range of values, so they cover the
 * same places in the same direction. Both work in place, which decides the order of their loops.
 */
#include "TemporalNoiseShaping.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace tonvale::aac {
namespace {

constexpr int maxOrder = 20;
using Coefficients = std::array<float, maxOrder + 1>; // from [1] on

// A code is a signed angle; its sine is a reflection coefficient.
float reflection(int code, int resolution, bool compressed) {
    // The code is two's complement, one bit shorter when compressed, while the step size keeps the
    // full resolution. With resolution 4, code 15 is -1 and gives sin(-pi / 17), about -0.18. The
    // half step keeps the angle short of a right angle.
    const int bits = resolution - compressed;
    const int value = code < 1 << (bits - 1) ? code : code - (1 << bits);
    const float steps = static_cast<float>(1 << (resolution - 1)) + (value < 0 ? 0.5f : -0.5f);
    return std::sin(static_cast<float>(value) * std::numbers::pi_v<float> / 2 / steps);
}

Coefficients linearPrediction(const TnsFilter& filter, int order, int resolution) {
    Coefficients a{};
    for (int i = 1; i <= order; ++i) {
        const float c = reflection(filter.codes[i - 1], resolution, filter.compressed);
        // The copy is needed because a[k] and a[i - k] feed each other: 0.5 then 0.25 give a[1] =
        // 0.5 + 0.25 * 0.5 = 0.625 and a[2] = 0.25.
        const Coefficients before = a;
        for (int k = 1; k < i; ++k)
            a[k] += c * before[i - k];
        a[i] = c;
    }
    return a;
}

// Calls run(coefficients, order, first value, step, count) for each filter.
template <class Run>
void forEachFilter(const BandTable& table, int objectType, const ChannelStream& channel, Run run) {
    const IcsInfo& ics = channel.ics;
    const bool isShort = ics.isShort();
    const auto edges = isShort ? table.shortEdges : table.longEdges;
    const int highest = std::min(isShort ? table.tnsShortBands : table.tnsLongBands, ics.bands);
    const int longOrder = objectType == object_type::main ? maxOrder : 12;
    for (int w = 0; w < (isShort ? 8 : 1); ++w) {
        int top = static_cast<int>(edges.size()) - 1;
        for (int f = 0; f < channel.tns[w].filters; ++f) {
            const TnsFilter& filter = channel.tns[w].filter[f];
            const int bottom = std::max(top - filter.length, 0);
            const int order = std::min(filter.order, isShort ? 7 : longOrder);
            const int start = edges[std::min(bottom, highest)];
            const int end = edges[std::min(top, highest)];
            // Filters stack from the top band down, and one that is skipped below still uses up
            // its bands. From top 49, with length 20 and highest 40, a filter covers bands 29 to
            // 39 and the next one ends at band 28.
            top = bottom;
            if (order == 0 || start >= end)
                continue;
            run(linearPrediction(filter, order, channel.tns[w].resolution), order,
                w * 128 + (filter.downwards ? end - 1 : start), filter.downwards ? -1 : 1, end - start);
        }
    }
}

} // namespace

void shapeNoise(const BandTable& table, int objectType, ChannelStream& channel) {
    if (!channel.tnsPresent)
        return;
    forEachFilter(table, objectType, channel,
                  [&](const Coefficients& a, int order, int first, int step, int count) {
                      float* value = &channel.spectrum[first];
                      for (int n = 0; n < count; ++n, value += step) {
                          // Keeps a dying echo away from numbers that processors are slow with.
                          *value += 1e-15f;
                          // The newest value last: the others need not wait for it.
                          for (int k = std::min(order, n); k > 0; --k)
                              *value -= a[k] * value[-k * step];
                      }
                      // A damaged stream can make the filter run away.
                      constexpr float absurd = 1e12f;
                      // The test is negated so that NaN fails it too and becomes zero.
                      for (value = &channel.spectrum[first]; count > 0; --count, value += step)
                          if (!(std::abs(*value) < absurd))
                              *value = 0;
                  });
}

void unshapeNoise(const BandTable& table, int objectType, const ChannelStream& channel,
                  std::array<float, frameLength>& spectrum) {
    if (!channel.tnsPresent)
        return;
    forEachFilter(table, objectType, channel,
                  [&](const Coefficients& a, int order, int first, int step, int count) {
                      // From the last value back, so that the earlier ones are still unfiltered
                      // when they are used. With a[1] = 0.5, 4 and 1 become 4 and 3; shapeNoise
                      // goes forwards and gets 3 - 0.5 * 4 = 1 again.
                      for (int n = count - 1; n >= 0; --n) {
                          float* value = &spectrum[first + n * step];
                          for (int k = std::min(order, n); k > 0; --k)
                              *value += a[k] * value[-k * step];
                      }
                  });
}

} // namespace tonvale::aac
