#pragma once

#include <QString>
#include <QVariantList>

#include <functional>
#include <optional>

// The favourite songs of the signed-in user: a copy here that is brought up to
// date by what has changed at the service since. Main thread only.
class FavoriteSongs {
public:
    // None: nobody is signed in.
    using SongIds = std::function<void(const std::optional<QList<qint64>>& songIds)>;

    // Asks the service for news; questions that come meanwhile share the answer.
    // Without a network the last known state is the answer.
    void sync(SongIds completion);

    bool contains(qint64 songId) const;
    // After the service has done the same for this user.
    void change(const QString& userId, bool favorite, const QList<qint64>& songIds);

    // The latest first. An entry has a "songId" and an "op", 2 for removed.
    static QList<qint64> withEntries(QList<qint64> songIds, const QVariantList& entries);

private:
    struct State {
        QString userId;
        quint64 version = 0;   // what the service has told up to
        QList<qint64> songIds; // the latest first
    };
    static State load(const QString& userId);
    void fetchPage(const State& state);
    void finish(State state);

    State state_;
    bool syncing_ = false;
    std::vector<SongIds> waiting_;
    std::vector<std::function<void(QList<qint64>&)>> changesMeanwhile_; // the service's answer may lack them
};
