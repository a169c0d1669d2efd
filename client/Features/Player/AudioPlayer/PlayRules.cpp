#include "PlayRules.h"

PlayStep decidePlay(const PlaySituation& situation) {
    using enum PlayStep;
    if (situation.item == LQAudioPlayItem::Preparing)
        return WaitForItem;
    if (situation.item == LQAudioPlayItem::PrepareFailed)
        return ReportPreparation;
    if (!situation.hasAddress)
        return ReportAddress;
    if (situation.isStopped || situation.engine == PlayerEngine::Stopped)
        return Open;
    if (situation.engine == PlayerEngine::Paused)
        return Resume;
    return situation.engine == PlayerEngine::Prepared && situation.isReady ? Start : Nothing;
}

double trustedDuration(double engine, double listed, bool isStream) {
    // The service lists whole seconds, and one second where it knows nothing.
    const double tolerance = std::max(listed * 0.02, 1.0);
    const bool isGuess = isStream && std::abs(engine - listed) > tolerance;
    return listed > 1 && (engine == 0 || isGuess) ? listed : engine;
}
