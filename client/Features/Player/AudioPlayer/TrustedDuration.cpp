#include "TrustedDuration.h"

#include <algorithm>
#include <cmath>

double trustedDuration(double engine, double listed, bool isStream) {
    // The service lists whole seconds, and one second where it knows nothing.
    const double tolerance = std::max(listed * 0.02, 1.0);
    const bool isGuess = isStream && std::abs(engine - listed) > tolerance;
    return listed > 1 && (engine == 0 || isGuess) ? listed : engine;
}
