#pragma once

#include "Neighbours/Neighbours.h"

class InterimPlayer;

// Plays opened files where they are, until there is a library that keeps them.
class InterimLocalMusic : public LocalMusicNeighbour {
public:
    explicit InterimLocalMusic(std::shared_ptr<InterimPlayer> player) : player_(std::move(player)) {}

    void importAndPlay(const QStringList& paths) override;

private:
    const std::shared_ptr<InterimPlayer> player_;
};
