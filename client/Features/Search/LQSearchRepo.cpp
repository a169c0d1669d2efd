#include "LQSearchRepo.h"

#include "Gateway/LQHTTPManager.h"
#include "platform/UserDefaults.h"

#include <QTimer>

#include <chrono>

using namespace Qt::StringLiterals;

namespace {

constexpr int mostHistories = 5;
constexpr int hotwordsAtOnce = 3;
constexpr std::chrono::milliseconds hotwordsLastFor = std::chrono::hours(1);

const QString historyKey = u"search.history.words"_s;

} // namespace

QStringList hotwordsOnPage(const QStringList& words, int page) {
    return words.size() <= hotwordsAtOnce ? words : words.mid(page * hotwordsAtOnce, hotwordsAtOnce);
}

LQSearchRepo& LQSearchRepo::defaultRepo() {
    static LQSearchRepo repo;
    return repo;
}

const QStringList& LQSearchRepo::histories() {
    if (!histories_)
        histories_ =
            platform::UserDefaults::standard().value(historyKey).toStringList().mid(0, mostHistories);
    return *histories_;
}

void LQSearchRepo::addHistory(const QString& word) {
    removeHistory(word);
    histories_->prepend(word);
    if (histories_->size() > mostHistories)
        histories_->removeLast();
}

void LQSearchRepo::removeHistory(const QString& word) {
    histories();
    histories_->removeAll(word);
}

void LQSearchRepo::removeAllHistories() {
    histories_ = QStringList();
}

void LQSearchRepo::synchorizeHistory() {
    if (histories_)
        platform::UserDefaults::standard().setValue(historyKey, *histories_);
}

void LQSearchRepo::withHotwords(Words completion) {
    const std::weak_ptr repo = alive_;
    if (hotwordsAge_.isValid() && !hotwordsAge_.hasExpired(hotwordsLastFor.count())) {
        QTimer::singleShot(0, [repo, words = hotwords_, completion] {
            if (!repo.expired())
                completion(words, {});
        });
        return;
    }
    hotwordsAge_.invalidate();
    LQHTTPManager::manager().GET(
        u"wexo.nimbara.search.searchservice.gethotsearchwords"_s, {},
        [=, this](const QVariant& data) {
            if (repo.expired())
                return;
            QStringList words;
            for (const QVariant& each : data.toMap()[u"hotWords"_s].toList())
                words << each.toMap()[u"word"_s].toString();
            hotwords_ = words;
            if (!words.isEmpty())
                hotwordsAge_.start();
            completion(words, {});
        },
        [=](const LQError& error) {
            if (!repo.expired())
                completion({}, error);
        });
}

void LQSearchRepo::fetchHotwords(Words completion) {
    withHotwords([completion](const QStringList& words, const auto& error) {
        completion(hotwordsOnPage(words, 0), error);
    });
}

void LQSearchRepo::refetchHotwords(Words completion) {
    withHotwords([this, completion](const QStringList& words, const auto& error) {
        rotation_ = (rotation_ + 1) % std::max(1, int(words.size()) / hotwordsAtOnce);
        completion(hotwordsOnPage(words, rotation_), error);
    });
}

void LQSearchRepo::fetchTopHotword(std::function<void(const QString&)> completion) {
    withHotwords([completion](const QStringList& words, const auto&) { completion(words.value(0)); });
}

void LQSearchRepo::fetchTips(const QString& query, Tips completion) {
    const std::weak_ptr repo = alive_;
    LQHTTPManager::manager().GET(
        u"wexo.nimbara.search.searchservice.searchautotips"_s, {{u"key"_s, query}},
        [=](const QVariant& data) {
            if (!repo.expired())
                completion(data.toMap()[u"objectList"_s].toList(), {});
        },
        [=](const LQError& error) {
            if (!repo.expired())
                completion({}, error);
        });
}
