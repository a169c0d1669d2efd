#pragma once

#include "../../Account/AccountFixture.h"
#include "../ScriptedEngine.h"
#include "../SoundEffect/RecordedEffects.h"
#include "Library/LQRemoteSongDataCenter.h"
#include "Player/AudioPlayer/LQAudioListPlayer.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQPlaylistStorageService.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Player/Service/LQPlayerService.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/Paths.h"

#include <QDir>

// The whole player but for its engine, with the development service behind it.
class PlayerFixture : public AccountFixture {
protected:
    PlayerFixture() {
        LQRemoteSongDataCenter::sharedInstance().clearCache();
        QDir(platform::paths::clientApplicationSupport() + "/playerCache").removeRecursively();
        window.show();
        window.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    LQSongPlaylist& list() { return *lists.activeList(); }

    // The songs that were opened since the last question, as their files' names.
    QStringList opened() {
        QStringList songs;
        for (const QString& call : engine->takeCalls().filter("play "))
            songs << call.section('/', -1).section(' ', 0, 0);
        return songs;
    }
    // Waits until one is, and lets the engine play it.
    QString playing() {
        EXPECT_TRUE(QTest::qWaitFor([&] { return !engine->calls.filter("play ").isEmpty(); }));
        const QString song = opened().value(0);
        engine->beginPlaying(qint64(output->currentPlayItem()->duration * 1000));
        return song;
    }

    // What the listener is told.
    static QString toast() {
        for (QWidget* const widget : QApplication::topLevelWidgets()) {
            const auto* const window = qobject_cast<LQWindow*>(widget);
            if (window && window->isVisible() && window->contentView() &&
                !window->contentView()->accessibleName().isEmpty())
                return window->contentView()->accessibleName();
        }
        return {};
    }

    // What an earlier test has left isn't this one's queue.
    struct EmptyQueue {
        EmptyQueue() { LQPlaylistStorageService::save({.identifier = "mainlist"}); }
    } emptyQueue;
    QWidget window;
    std::shared_ptr<test::ScriptedEngine::Script> engine = std::make_shared<test::ScriptedEngine::Script>();
    test::RecordedEffects effects;
    LQPlaylistManager lists;
    LQAudioListPlayer* const output =
        new LQAudioListPlayer(std::make_unique<test::ScriptedEngine>(engine), effects.manager);
    LQPlayerService player{std::unique_ptr<LQAudioListPlayer>(output)};
};
