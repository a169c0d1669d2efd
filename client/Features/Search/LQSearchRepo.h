#pragma once

#include "Base/Core/LQError.h"

#include <QElapsedTimer>
#include <QStringList>
#include <QVariantList>

#include <functional>
#include <memory>
#include <optional>

// What the search field can suggest: words searched before, the service's hot
// words, and its tips for what is being typed. Main thread only; completions
// run on a later turn of the event loop, unless the repo has gone by then.
class LQSearchRepo {
public:
    using Words = std::function<void(const QStringList& words, const std::optional<LQError>& error)>;
    using Tips = std::function<void(const QVariantList& tips, const std::optional<LQError>& error)>;

    static LQSearchRepo& defaultRepo();

    // The latest first, at most five, without duplicates.
    const QStringList& histories();
    void addHistory(const QString& word);
    void removeHistory(const QString& word);
    void removeAllHistories();
    void synchorizeHistory(); // to disk

    // Three of the hot words: the first ones, and then others in turn.
    void fetchHotwords(Words completion);
    void refetchHotwords(Words completion);
    void fetchTopHotword(std::function<void(const QString& word)> completion); // null: there is none

    void fetchTips(const QString& query, Tips completion);

private:
    void withHotwords(Words completion);

    std::optional<QStringList> histories_; // once they were needed
    QStringList hotwords_;
    QElapsedTimer hotwordsAge_; // valid while there are some
    int rotation_ = 0;
    std::shared_ptr<int> alive_ = std::make_shared<int>();
};

// A page of three; all when there are fewer than four.
QStringList hotwordsOnPage(const QStringList& words, int page);
