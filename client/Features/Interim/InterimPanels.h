#pragma once

#include "InterimPlayList.h"
#include "Shell/Neighbours.h"

// Of the player's views there is the queue so far.
class InterimPanels : public PlayerPanelsNeighbour {
public:
    explicit InterimPanels(std::shared_ptr<InterimPlayer> player) : player(std::move(player)) {}

    QWidget* makePlayList() override { return new InterimPlayList(player); }

private:
    const std::shared_ptr<InterimPlayer> player;
};
