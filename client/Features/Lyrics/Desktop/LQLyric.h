#pragma once

#include <QString>

class QWidget;

// Sent when the desktop lyric comes and goes. User info: "hidden".
inline const QString kLQLyricToggleNotification = QStringLiteral("kLQLyricToggleNotification");
// Sent when its window has been resized. User info: "fontSize", which goes with the size.
inline const QString LQLyricDesktopWindowDidResizeNotification =
    QStringLiteral("LQLyricDesktopWindowDidResizeNotification");
// Sent by whoever changes its colour, font, size or alignment in the settings.
inline const QString LQLyricStyleDidChangeNotification = QStringLiteral("LQLyricStyleDidChangeNotification");

// The current line in a window of its own, above all others. Hidden at the start;
// remembers its place. Main thread only.
namespace LQLyric {

bool desktopLyricHidden();
void toggleDesktopLyricWindow();
void showDesktopLyricWindow();
void dismissDesktopLyricWindow();

// Whose play bar the lyric leaves free when it first comes.
void setMainWindow(const QWidget* window);

} // namespace LQLyric
