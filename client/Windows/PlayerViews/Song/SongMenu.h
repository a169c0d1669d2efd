#pragma once

#include "LQSimpleSongVM.h"
#include "Widgets/Menu/LQMenu.h"

#include <functional>

// A menu of what can be done with a song, in the order in which it is asked for.
// Entries that the song has no use for stay away.
class SongMenu : public LQMenu {
    Q_OBJECT
public:
    struct List {
        QString title, image, identifier;
    };
    // The song lists that the listener may add to; asked for at each menu.
    static void setOwnLists(std::function<QList<List>()> lists);

    explicit SongMenu(const LQSimpleSongVM& song, QWidget* parent = nullptr);

    void add(const QString& title, const QString& image, std::function<void()> action);
    // `leave`, before the two that lead away.
    void addSimilarSongs(const std::function<void()>& leave = {});
    void addDownload();
    void addToSongList();
    void addComments(const std::function<void()>& leave = {});
    void addShare();

private:
    const LQSimpleSongVM song_;
};
