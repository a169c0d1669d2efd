#pragma once

#include <QPointer>
#include <QWidget>

class LQButton;

// A small button over a window's content that opens a panel of things a developer
// wants at hand: `debug://panel/open` shows it.
class LQDebugManager {
public:
    static void open(QWidget* window);
    static void close();
    // Two coloured panes over the window's content, to try divided views with.
    static void openSplitVC(QWidget* window);

    // Beside the button, within the window.
    static QRect panelFrame(const QRect& button, const QSize& window);

private:
    static void openPanel();
};
