#pragma once

#include "../../Account/AccountFixture.h"
#include "../ScriptedEngine.h"
#include "../SoundEffect/RecordedEffects.h"
#include "Library/Files/LQSongCacheManager.h"
#include "Library/LQRemoteSongDataCenter.h"
#include "Player/AudioPlayer/LQAudioListPlayer.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQPlaylistStorageService.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Player/Service/LQPlayerService.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/Paths.h"

#include <QDir>
#include <QTemporaryFile>

// The whole player but for its engine, with the development service behind it.
class PlayerFixture : public AccountFixture {
protected:
    // `lastRun` leaves what the player begins with: else there is no queue, and no song in the cache.
    explicit PlayerFixture(const std::function<void()>& lastRun = [] {}) : start(lastRun) {
        window.show();
        window.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    }

    // For `lastRun`: a queue, whose songs were heard to their end.
    static void keepQueue(const QList<qint64>& songIds) {
        LQPlaylistStorageService::Queue queue{.identifier = "mainlist"};
        for (const qint64 songId : songIds) {
            const auto song = std::make_shared<LQRemoteSong>(QVariantMap{{"songId", songId}});
            queue.items.push_back({qint64(queue.items.size()), songId, song});
            QTemporaryFile sound;
            EXPECT_TRUE(sound.open() && sound.write("sound") && sound.flush());
            LQSongCacheManager::sharedInstance().addCacheSongWithId(songId, LQQualityHigh, sound.fileName());
        }
        LQPlaylistStorageService::save(queue);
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
        EXPECT_TRUE(QTest::qWaitFor([&] { return !engine->calls.filter("play ").isEmpty(); }, 30'000));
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

    struct Start {
        explicit Start(const std::function<void()>& lastRun) {
            LQRemoteSongDataCenter::sharedInstance().clearCache();
            QDir(platform::paths::clientApplicationSupport() + "/playerCache").removeRecursively();
            LQPlaylistStorageService::save({.identifier = "mainlist"});
            lastRun();
        }
    } start;
    QWidget window;
    std::shared_ptr<test::ScriptedEngine::Script> engine = std::make_shared<test::ScriptedEngine::Script>();
    test::RecordedEffects effects;
    LQPlaylistManager lists;
    LQAudioListPlayer* const output =
        new LQAudioListPlayer(std::make_unique<test::ScriptedEngine>(engine), effects.manager);
    LQPlayerService player{std::unique_ptr<LQAudioListPlayer>(output)};
};
