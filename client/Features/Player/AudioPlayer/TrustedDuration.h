#pragma once

// An engine that has only seen a stream's beginning guesses its duration, or can't tell: 0. All in seconds.
double trustedDuration(double engine, double listed, bool isStream);
