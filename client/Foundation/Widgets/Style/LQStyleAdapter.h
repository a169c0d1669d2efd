#pragma once

// Records the current style's colours, pictures and fonts for the shared
// widgets. The application runs it at each LQStyleDidChangeNotification.
class LQStyleAdapter {
public:
    static void updateStyle();
};
