#pragma once

#include <QString>

class LQFavoriteButton;
class LQIconButton;

// The buttons that the player's views have in common. Each shows what holds, by
// its picture, tool tip and accessible name, and does it when it is clicked.
// `source` names the view in the usage statistics.
namespace PlayerButtons {

void bindPlay(LQIconButton* button, const QString& source); // nothing in the queue: a radio starts
void bindPrevious(LQIconButton* button, const QString& source);
void bindNext(LQIconButton* button, const QString& source);
// Quiet: only the button tells what came of it.
void bindFavorite(LQFavoriteButton* button, const QString& source, bool quiet);
void bindPlayMode(LQIconButton* button);
void bindMute(LQIconButton* button);

} // namespace PlayerButtons
