#pragma once

#include <Qt>
#include <algorithm>
#include <optional>

// How far a value lies between two ends, 0 to 1; 0 where the ends meet.
inline double lqFraction(double value, double minimum, double maximum) {
    const double range = maximum - minimum;
    return range < 1e-6 ? 0 : std::clamp((value - minimum) / range, 0.0, 1.0);
}

// A track with a knob that rides on it. Lengths in pixels, places as fractions.
struct SliderTrack {
    double width = 0;
    double knobWidth = 0;
    int stickPosition = 3; // 3: the knob stays inside; 2: half of it may pass the end; else all of it

    [[nodiscard]] double travel() const {
        return std::max(0.0, width - knobWidth * (stickPosition == 3 ? 1 : stickPosition == 2 ? 0.5 : 0));
    }
    [[nodiscard]] double knobLeft(double fraction) const { return travel() * fraction; }
    [[nodiscard]] double fractionAt(double knobLeft) const {
        return travel() < 1e-6 ? 0 : std::clamp(knobLeft / travel(), 0.0, 1.0);
    }
};

// The bar and the round knob of the small slider. The fill ends under the knob.
struct SliderKnobPath {
    static constexpr double visibleKnobWidth = 10;
    double width = 0;

    [[nodiscard]] double travel() const { return std::max(0.0, width - visibleKnobWidth); }
    [[nodiscard]] double fillLength(double fraction) const { return fraction * travel(); }
    [[nodiscard]] double knobCentre(double fraction) const {
        return visibleKnobWidth / 2 + fraction * travel() + 1;
    }
    [[nodiscard]] double fractionAt(double knobCentre) const {
        return travel() < 1e-6 ? 0 : std::clamp((knobCentre - visibleKnobWidth / 2 - 1) / travel(), 0.0, 1.0);
    }
};

// Where a key moves a slider's knob to, if it does.
inline std::optional<double> lqFractionAfterKey(int key, double fraction) {
    const auto moved = [&](double by) { return std::clamp(fraction + by, 0.0, 1.0); };
    switch (key) {
    case Qt::Key_Left:
    case Qt::Key_Down:
        return moved(-0.05);
    case Qt::Key_Right:
    case Qt::Key_Up:
        return moved(0.05);
    case Qt::Key_PageDown:
        return moved(-0.2);
    case Qt::Key_PageUp:
        return moved(0.2);
    case Qt::Key_Home:
        return 0;
    case Qt::Key_End:
        return 1;
    default:
        return {};
    }
}
