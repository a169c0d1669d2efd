/*
 * Drives search from the typed text to the address that is opened. Queries are escaped or
 * recognised as addresses, the repo keeps histories and hot words, and the suggestion list turns
 * both into rows that keys or the pointer can choose. A recording executor takes the place of real
 * navigation, and a local service answers the gateway calls. The fixture empties the recorded
 * addresses, the service's requests and the shared history before each of its tests, since all of
 * these outlive a single test.
 */
#include "Search/LQSearch.h"
#include "Search/LQSearchRepo.h"
#include "Search/LQSearchSuggestionsVC.h"
#include "Search/SearchCells.h"

#include "Gateway.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Shell/Command/LQCommandManager.h"
#include "Widgets/Popover/LQPopover.h"
#include "Widgets/Search/LQSearchField.h"
#include "Widgets/Section/LQTableView.h"
#include "platform/UserDefaults.h"

#include <QApplication>
#include <QClipboard>
#include <QTest>
#include <QVBoxLayout>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using SearchQuery::Origin;
using testing::ElementsAre;

namespace {

QStringList opened; // by the router

// Claims each scheme these tests open, so addresses end up in the list above instead of leaving
// the process.
class Recorder : public LQPluginCommandExecutor {
public:
    QStringList conformsToScheme() const override { return {u"http"_s, u"https"_s, u"debug"_s, u"pelora"_s}; }
    void exec(const QString& url, const QVariantMap&) override { opened << url; }
};

QVariantList tips(const QStringList& kinds) {
    QVariantList list;
    for (const QString& kind : kinds)
        list << QVariantMap{{u"musicType"_s, kind}, {u"tip"_s, kind}, {u"type"_s, kind.toUpper()}};
    return list;
}

QList<int> rowsOf(const LQSearchSuggestionsVM& suggestions) {
    QList<int> rows;
    for (int section = 0; section < suggestions.numberOfSections(); ++section)
        rows << suggestions.numberOfItemsInSection(section);
    return rows;
}

// Below the field.
const LQTableView* suggestions() {
    // The list is looked up among all widgets because it is shown in a popover, which is a
    // top-level window and not a child of the field.
    for (const QWidget* const widget : QApplication::allWidgets())
        if (qobject_cast<const LQSearchSuggestionsVC*>(widget))
            return widget->findChild<LQTableView*>();
    return nullptr;
}

class SearchTest : public testing::Test {
protected:
    // Runs once for the suite: the executor is registered with a shared manager, and the gateway
    // address belongs to a shared configuration.
    static void SetUpTestSuite() {
        LQCommandManager::sharedInstance().registerPluginCommandExecutor(std::make_shared<Recorder>());
        VNSDKConfiguration::shareInstance().setGateway(QUrl(QString::fromStdString(service().baseUrl())));
    }

    SearchTest() {
        opened.clear();
        service().gateway().reset();
        service().clearRequests();
        LQSearchRepo::defaultRepo().removeAllHistories();
    }

    // Created on first use and kept for all tests, so its address stays valid for the gateway set
    // once above. What it has recorded is cleared by the constructor.
    static service::DevelopmentService& service() {
        static service::DevelopmentService service;
        return service;
    }

    // Prepares only the next answer, with the words "1" to count, so a test can tell from the
    // numbers which part of the list it was given.
    static void hotWords(int count) {
        QJsonArray words;
        for (int word = 1; word <= count; ++word)
            words.append(QJsonObject{{"word", QString::number(word)}});
        service().gateway().answerNext("wexo.nimbara.search.searchservice.gethotsearchwords",
                                       service::GatewayAnswer::success(QJsonObject{{"hotWords", words}}));
    }
};

} // namespace

// The link and the results page have to escape alike. An & left as it is would end the value, so
// R&B becomes R%26B, and a percent sign becomes %25 so that it is not taken for the start of an
// escape. The slash may stay.
TEST(SearchQuery, EscapesWhatWouldEndTheValue) {
    const std::pair<QString, QString> cases[] = {{u"a b#c"_s, u"a%20b%23c"_s},
                                                 {u"周杰伦"_s, u"%E5%91%A8%E6%9D%B0%E4%BC%A6"_s},
                                                 {u"R&B"_s, u"R%26B"_s},
                                                 {u"100%"_s, u"100%25"_s},
                                                 {u"a=b+c;d?/e"_s, u"a%3Db%2Bc%3Bd%3F/e"_s}};
    for (const auto& [query, value] : cases) {
        EXPECT_EQ(SearchQuery::link(query), u"pelora://search?query="_s + value);
        EXPECT_TRUE(SearchQuery::resultsPage(query).endsWith(u"/search/index.html?query="_s + value));
    }
    EXPECT_TRUE(SearchQuery::resultsPage(u"x"_s, u"artist"_s).endsWith("query=x&tab=artist"_L1));
}

// The command and debug schemes count as addresses only when a person typed them; from a link the
// same text is merely searched for. Web and pelora addresses count from both origins, whatever the
// case of the scheme, while file addresses count from neither.
TEST(SearchQuery, OnlyPeopleTypeCommands) {
    struct Case {
        QString query;
        bool typed, linked;
    };
    for (const auto& [query, typed, linked] :
         {Case{u"LQCommand://x"_s, true, false}, Case{u"debug://x"_s, true, false},
          Case{u"pelora://song?id=1"_s, true, true}, Case{u"HTTPS://a.example"_s, true, true},
          Case{u"lqcommandx"_s, false, false}, Case{u"file:///etc"_s, false, false}}) {
        EXPECT_EQ(SearchQuery::isAddress(query, Origin::Typed), typed) << query.toStdString();
        EXPECT_EQ(SearchQuery::isAddress(query, Origin::Linked), linked) << query.toStdString();
    }
}

TEST_F(SearchTest, AQueryArrivesWholeAndIsRemembered) {
    LQSearch& search = LQSearch::sharedModule();
    search.searchQuery(u"R&B"_s, Origin::Linked);
    search.searchQuery(u"debug://x"_s, Origin::Linked);
    search.searchQuery(u"debug://x"_s, Origin::Typed);
    EXPECT_THAT(opened, ElementsAre(SearchQuery::resultsPage(u"R&B"_s),
                                    SearchQuery::resultsPage(u"debug://x"_s), u"debug://x"_s));
    EXPECT_THAT(LQSearchRepo::defaultRepo().histories(), ElementsAre(u"debug://x"_s, u"R&B"_s));
}

// After a to f the list is f e d c b, since a sixth word pushes out the oldest. Adding c again
// moves it to the front, giving c f e d b. C is a different word from c, so it is added and b
// drops out.
TEST_F(SearchTest, KeepsFiveWordsTheLatestFirst) {
    LQSearchRepo repo;
    repo.removeAllHistories();
    for (const char* word : {"a", "b", "c", "d", "e", "f", "c", "C"})
        repo.addHistory(QString::fromLatin1(word));
    EXPECT_THAT(repo.histories(), ElementsAre(u"C"_s, u"c"_s, u"f"_s, u"e"_s, u"d"_s));
    LQSearchRepo().synchorizeHistory(); // never read it, so has nothing to say
    // Writes the history to the store, from which the new repo in the next line reads it.
    repo.synchorizeHistory();
    EXPECT_EQ(LQSearchRepo().histories(), repo.histories());
}

// Seven words make two full groups of three; the seventh is left over and the turn starts again at
// 1 2 3. The groups come from one answer, hence a single call. With four words there is only one
// full group, and a refetch before any fetch starts with it.
TEST_F(SearchTest, HotWordsTurnByThrees) {
    const auto ask = [](LQSearchRepo& repo, auto fetch) {
        // An optional tells an answer without words from no answer at all; after a timeout the
        // result is an empty string.
        std::optional<QStringList> answer;
        (repo.*fetch)([&](const QStringList& words, const auto&) { answer = words; });
        EXPECT_TRUE(QTest::qWaitFor([&] { return answer.has_value(); }));
        return answer.value_or(QStringList()).join(u' ');
    };
    LQSearchRepo repo;
    hotWords(7);
    EXPECT_EQ(ask(repo, &LQSearchRepo::fetchHotwords), u"1 2 3"_s);
    for (const QString& expected : {u"4 5 6"_s, u"1 2 3"_s, u"4 5 6"_s})
        EXPECT_EQ(ask(repo, &LQSearchRepo::refetchHotwords), expected);
    EXPECT_EQ(service().gateway().calls("wexo.nimbara.search.searchservice.gethotsearchwords").size(), 1U);

    LQSearchRepo few;
    hotWords(4);
    EXPECT_EQ(ask(few, &LQSearchRepo::refetchHotwords), u"1 2 3"_s);

    auto gone = std::make_unique<LQSearchRepo>();
    bool told = false;
    gone->refetchHotwords([&](const auto&, const auto&) { told = true; });
    // The repo is destroyed while its request may still be under way. Its callback must not run
    // after that, as the owner of whatever it captured may be gone too.
    gone.reset();
    ask(few, &LQSearchRepo::fetchHotwords);
    EXPECT_TRUE(QTest::qWaitFor([] {
        return service().gateway().calls("wexo.nimbara.search.searchservice.gethotsearchwords").size() == 3;
    }));
    // Leaves time for a late callback to show itself; checking at once could pass merely because
    // the answer had not come yet.
    QTest::qWait(100);
    EXPECT_FALSE(told);
}

// Rows per kind are limited: one search tip, five songs, five artists and five albums give 1, 3, 2
// and 2. In the second list four songs are scattered around an mv and an artist, and the longest
// section has two rows.
TEST_F(SearchTest, ShowsAFewTipsOfEachKind) {
    const auto rows = [](const QStringList& kinds) {
        return rowsOf(LQSearchSuggestionsVM(tips(kinds), u"x"_s));
    };
    const auto five = [](const QString& kind) { return QStringList(5, kind); };
    EXPECT_THAT(rows(QStringList{u"search"_s} + five(u"song"_s) + five(u"artist"_s) + five(u"album"_s)),
                ElementsAre(1, 3, 2, 2));
    EXPECT_THAT(rows({u"song"_s, u"mv"_s, u"song"_s, u"song"_s, u"artist"_s, u"song"_s}),
                ElementsAre(2, 1, 1));
    EXPECT_EQ(LQSearchSuggestionsVM().contentHeight(), 5);
}

// The hot words are held back for a minute while the query changes from empty to "ab". When they
// are let go, the list already shows tips for the newer query, and its height must stay as it is.
TEST_F(SearchTest, ALateAnswerDoesNotReplaceTheTips) {
    QWidget window;
    QVBoxLayout layout(&window);
    LQSearchRepo repo;
    repo.removeAllHistories();
    auto* const list = new LQSearchSuggestionsVC(repo);
    layout.addWidget(list);
    const auto asked = [](const char* api) {
        return service().gateway().calls(std::string("wexo.nimbara.search.searchservice.") + api).size();
    };
    service().setFault("/gw/wexo.nimbara.search.searchservice.gethotsearchwords",
                       {.delay = std::chrono::minutes(1)});
    list->setQuery({});
    // The query may only change once the request is with the service; otherwise there would be no
    // late answer to test.
    EXPECT_TRUE(QTest::qWaitFor([&] { return service().requests("/gw/").size() > 0; }));
    list->setQuery(u"a"_s);
    list->setQuery(u"ab"_s); // typed at once: one question
    const int before = list->sizeHint().height();
    EXPECT_TRUE(QTest::qWaitFor([&] { return list->sizeHint().height() != before; }));
    const int height = list->sizeHint().height();
    EXPECT_EQ(asked("searchautotips"), 1U);
    service().clearFaults(); // now it comes
    EXPECT_TRUE(QTest::qWaitFor([&] { return asked("gethotsearchwords") == 1; }));
    QTest::qWait(200);
    EXPECT_EQ(list->sizeHint().height(), height);
}

TEST_F(SearchTest, KeysChooseFromWhatIsShownNow) {
    // The latest word comes first, so adding c, b, a gives the rows a, b, c.
    for (const QString& word : {u"c"_s, u"b"_s, u"a"_s})
        LQSearchRepo::defaultRepo().addHistory(word);
    LQSearchSuggestionsVC list;
    QStringList chosen;
    QObject::connect(&list, &LQSearchSuggestionsVC::chosen,
                     [&](const QString&, const QVariantMap& data) { chosen << data[u"tip"_s].toString(); });
    list.resize(300, 400);
    list.show();
    list.setQuery({});
    const auto* const table = list.findChild<LQTableView*>();
    // A function rather than a stored pointer, because the cell at this place may be a different
    // one after the query has changed.
    const auto second = [&] { return table->cellForIndexPath({.section = 0, .row = 1}); };
    ASSERT_TRUE(QTest::qWaitFor([&] { return second() != nullptr; }));

    const QPointF at = second()->geometry().center();
    // An enter event alone selects nothing, as it also occurs when the list opens under a resting
    // pointer. Only a move shows that the user means the row, and then Enter chooses it.
    for (const auto& [pointer, chooses] : {std::pair(QEvent::HoverEnter, false), {QEvent::HoverMove, true}}) {
        QHoverEvent hover(pointer, at, table->viewport()->mapToGlobal(at), at);
        QApplication::sendEvent(table->viewport(), &hover);
        EXPECT_EQ(list.handleEnter(), chooses) << "the list has opened below the pointer: " << !chooses;
    }
    // The hover above has chosen b once; without this the later comparisons would count it.
    chosen.clear();

    list.moveDown();
    list.setQuery(u"other"_s);
    EXPECT_FALSE(list.handleEnter()) << "the text typed since counts";

    list.setQuery({});
    QTest::mouseClick(table->viewport(), Qt::LeftButton, {}, second()->geometry().center());
    EXPECT_THAT(chosen, ElementsAre(u"b"_s));
    list.moveDown();
    EXPECT_TRUE(list.handleEnter());
    EXPECT_THAT(chosen, ElementsAre(u"b"_s, u"a"_s)) << "the first, not the one below the clicked one";
}

// The field holds the typed x and the still uncommitted letters "ye" when a song is clicked. The
// click has to open the song's address and drop those letters.
TEST_F(SearchTest, AChosenSongLeavesNoLettersThatWereBeingComposed) {
    // The caller owns the field it is given: here a unique_ptr deletes it, in the last test an
    // explicit delete.
    const std::unique_ptr<LQSearchField> field(LQSearch::sharedModule().mainSearchField());
    field->show();
    QApplication::setActiveWindow(field.get());
    service().gateway().answerNext(
        "wexo.nimbara.search.searchservice.searchautotips",
        service::GatewayAnswer::success(QJsonObject{
            {"objectList",
             QJsonArray{QJsonObject{{"musicType", "song"}, {"tip", "夜曲"}, {"url", "pelora://song/1"}}}}}));
    QTest::keyClicks(field.get(), u"x"_s);
    QInputMethodEvent composing(u"ye"_s, {});
    QApplication::sendEvent(field.get(), &composing);

    const LQTableView* const table = suggestions();
    ASSERT_TRUE(table);
    const auto song = [&] { return table->cellForIndexPath({.section = 0, .row = 0}); };
    ASSERT_TRUE(QTest::qWaitFor([&] { return song() != nullptr; }));
    QTest::mouseClick(table->viewport(), Qt::LeftButton, {}, song()->geometry().center());
    EXPECT_THAT(opened, ElementsAre(u"pelora://song/1"_s));

    // Pictures are compared because uncommitted letters are drawn but are not part of the text.
    // After setText the field shows a bare x, and it must have looked like that before.
    const QImage shown = field->grab().toImage();
    field->setText(u"x"_s);
    EXPECT_EQ(shown, field->grab().toImage());
}

// One field is led through a whole session, each step starting from the state the last one left:
// open, choose from the history, type, paste, leave by Escape, and leave by a click elsewhere.
TEST_F(SearchTest, TheFieldLeadsThroughItsSuggestions) {
    LQSearch& search = LQSearch::sharedModule();
    QWidget window;
    QVBoxLayout layout(&window);
    LQSearchField* const field = search.mainSearchField();
    field->setText({});
    layout.addWidget(field);
    layout.addWidget(new QWidget);
    window.resize(400, 700);
    window.show();
    QApplication::setActiveWindow(&window);
    // Goes by visible top-level popovers, as a closed one may still exist.
    const auto shown = [] {
        for (QWidget* const top : QApplication::topLevelWidgets()) {
            if (qobject_cast<LQPopover*>(top) && top->isVisible())
                return true;
        }
        return false;
    };

    LQSearchRepo::defaultRepo().addHistory(u"夜"_s);
    field->hide(); // in a narrow window
    search.active();
    EXPECT_FALSE(shown());
    field->show();
    search.active();
    EXPECT_TRUE(shown());
    ASSERT_TRUE(QTest::qWaitFor([] {
        const auto* const first =
            qobject_cast<LQSearchHistoryCell*>(suggestions()->cellForIndexPath({.section = 0, .row = 0}));
        return first && first->text() == u"夜"_s;
    }));
    QTest::keyClick(field, Qt::Key_Down); // past the header, to the word searched before
    QTest::keyClick(field, Qt::Key_Return);
    // A chosen history word opens the search link, whereas Return on typed text opens the results
    // page, as seen below.
    EXPECT_THAT(opened, ElementsAre(SearchQuery::link(u"夜"_s)));
    EXPECT_EQ(field->text(), u"夜"_s);
    EXPECT_FALSE(shown());

    QTest::keyClicks(field, u" x "_s);
    EXPECT_TRUE(shown());
    const char* const api = "wexo.nimbara.search.searchservice.searchautotips";
    EXPECT_TRUE(QTest::qWaitFor([&] { return service().gateway().calls(api).size() == 1; }));
    // The service is asked with the text as it stands, trailing space included; only the search
    // itself trims it.
    EXPECT_EQ(service().gateway().calls(api)[0].model["key"].toString(), u"夜 x "_s);
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_EQ(opened.back(), SearchQuery::resultsPage(u"夜 x"_s));
    EXPECT_EQ(LQSearchRepo().histories().value(0), u"夜 x"_s); // stored: the client may end now
    EXPECT_FALSE(shown());

    // Each line-break character becomes one space, so \r\n gives two and the final \n one.
    // Searching reduces this to "夜 x", which is why the history gains no second entry.
    QApplication::clipboard()->setText(u"夜\r\nx\n"_s);
    field->selectAll();
    field->paste();
    EXPECT_EQ(field->text(), u"夜  x "_s); // what suggestions are for
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_EQ(opened.back(), SearchQuery::resultsPage(u"夜 x"_s));
    EXPECT_EQ(LQSearchRepo().histories(), QStringList({u"夜 x"_s, u"夜"_s}));
    EXPECT_EQ(field->text(), u"夜 x"_s);

    // Declared after the window, so it is destroyed first and leaves its parent before the parent
    // would delete its children. The same goes for the layout.
    QLineEdit other(&window);
    other.show();
    other.setFocus();
    // Activating search takes the focus from the other field, and Escape has to give it back along
    // with closing the list.
    search.active();
    QTest::keyClick(field, Qt::Key_Escape);
    EXPECT_FALSE(shown());
    EXPECT_TRUE(other.hasFocus());
    field->setFocus();
    QTest::keyClick(field, Qt::Key_Down);
    EXPECT_TRUE(shown());

    QTest::keyClick(field, Qt::Key_Backspace);
    EXPECT_TRUE(shown());
    // The point lies near the bottom of the 700 pixel high window, away from the field and its
    // list.
    QTest::mouseClick(&window, Qt::LeftButton, {}, {200, 690});
    EXPECT_FALSE(shown());
    EXPECT_FALSE(field->hasFocus());
    // Taken out of the window before deletion; the window then has no child left to delete a
    // second time.
    field->setParent(nullptr);
    delete field;
}
