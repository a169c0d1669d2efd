#pragma once

// The commands and page events of downloads. Once, at start-up.
class LQSongDownloadShell {
public:
    static void registerLQShell();
};
