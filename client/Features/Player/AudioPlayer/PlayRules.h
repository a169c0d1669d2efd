#pragma once

#include "LQAudioPlayItem.h"
#include "PlayerEngine.h"

// What the audio player decides before it acts. Nothing here asks or changes anything.

enum class PlayStep {
    Nothing, // it plays, or will by itself
    WaitForItem,
    ReportPreparation, // it has failed
    ReportAddress,     // there is none
    Open,
    Start,
    Resume,
};

struct PlaySituation {
    LQAudioPlayItem::PrepareState item = LQAudioPlayItem::NotPrepared;
    bool hasAddress = false;
    bool isStopped = false; // since the engine was last given an address
    bool isReady = false;   // the engine has told that it is prepared
    PlayerEngine::Status engine = PlayerEngine::Stopped;
};
PlayStep decidePlay(const PlaySituation& situation);

// An engine that has only seen a stream's beginning guesses its duration, or can't tell: 0. All in seconds.
double trustedDuration(double engine, double listed, bool isStream);
