#include "LQSearchSuggestionsVC.h"

#include "SearchCells.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Section/LQSectionHeaderView.h"
#include "Widgets/Section/LQTableView.h"
#include "Widgets/Style/LQStyle.h"

#include <QPointer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

constexpr int firstHeight = 408;
constexpr int typingPause = 100; // ms

double heightOf(const LQItemVM* item) {
    return item ? item->height : 0;
}

} // namespace

LQSearchSuggestionsVC::LQSearchSuggestionsVC(LQSearchRepo& repo)
    : repo_(repo), table_(new LQTableView(this)), contentSize_(0, firstHeight) {
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(table_);
    table_->setAccessibleName(u"搜索建议"_s);
    bindCells();
    table_->setDataSource(
        this, {.numberOfRowsInSection = [this](int at) { return suggestions_.numberOfItemsInSection(at); },
               .cellForRowAtIndexPath =
                   [this](const LQIndexPath& path) {
                       const LQItemVM& item = *suggestions_.itemAtIndexPath(path);
                       LQTableViewCell* const cell =
                           table_->dequeueReusableCellWithIdentifier(item.identifier);
                       binder_.apply(item.identifier, *cell, item.data);
                       return cell;
                   },
               .numberOfSections = [this] { return suggestions_.numberOfSections(); }});
    table_->setDelegate(
        this, {.heightForRowAtIndexPath =
                   [this](const LQIndexPath& path) { return heightOf(suggestions_.itemAtIndexPath(path)); },
               .heightForHeaderInSection =
                   [this](int section) { return heightOf(suggestions_.headerInSection(section)); },
               .heightForFooterInSection =
                   [this](int section) { return heightOf(suggestions_.footerInSection(section)); },
               .viewForHeaderInSection = [this](int section) { return makeHeader(section); },
               .viewForFooterInSection = [this](int section) -> QWidget* {
                   const LQItemVM* const footer = suggestions_.footerInSection(section);
                   return footer ? footer->makeView() : nullptr;
               },
               .didSelectRowAtIndexPath = [this](const LQIndexPath& path) { choose(path); }});
    table_->viewport()->installEventFilter(this);
    pause_.setSingleShot(true);
    pause_.setInterval(typingPause);
    connect(&pause_, &QTimer::timeout, this, &LQSearchSuggestionsVC::fetchSuggestions);
}

// The list opens and grows under a pointer that only rests there: until it moves,
// it chooses nothing.
bool LQSearchSuggestionsVC::eventFilter(QObject*, QEvent* event) {
    return event->type() == QEvent::HoverEnter;
}

void LQSearchSuggestionsVC::bindCells() {
    for (const QString& kind : {u"search"_s, u"song"_s, u"artist"_s, u"album"_s, u"mv"_s, u"word"_s})
        table_->registerCell<LQSearchMenuItemCell>(kind);
    table_->registerCell<LQSearchHistoryCell>(u"history"_s);

    binder_.bind<LQSearchMenuItemCell>(
        {u"search"_s, u"song"_s, u"artist"_s, u"album"_s, u"mv"_s, u"word"_s, u"history"_s},
        [](LQSearchMenuItemCell& cell, const QVariant& data) {
            const QVariantMap item = data.toMap();
            cell.updateText(item[u"tip"_s].toString(), item[u"query"_s].toString());
        });
    binder_.bind<LQTableViewCell>({u"artist"_s, u"album"_s, u"mv"_s},
                                  [](LQTableViewCell& cell, const QVariant& data) {
                                      LQImageView& picture = *cell.imageView();
                                      picture.setBackgroundColor(LQStyle::currentStyle()->CL1);
                                      picture.setPlaceholderImage(LQImageUtils::imageNamed(u"song-note"_s));
                                      const QString logo = data.toMap()[u"logo"_s].toString();
                                      if (logo != picture.imageUrl())
                                          picture.setImage({}); // of what the row showed before
                                      picture.setImageUrl(logo);
                                  });
    binder_.bind<LQTableViewCell>(
        {u"artist"_s}, [](LQTableViewCell& cell, const QVariant&) { cell.imageView()->setRounded(true); });
    binder_.bind<LQTableViewCell>({u"album"_s, u"mv"_s}, [](LQTableViewCell& cell, const QVariant&) {
        cell.imageView()->setCornerLevel(1);
    });
    binder_.bind<LQTableViewCell>(
        {u"mv"_s}, [](LQTableViewCell& cell, const QVariant&) { cell.setImageRatio(16.0 / 9); });
    binder_.bind<LQSearchHistoryCell>({u"history"_s}, [this](LQSearchHistoryCell& cell, const QVariant&) {
        // Not within the click: the cell may go with its row.
        connect(&cell, &LQSearchHistoryCell::removeClicked, this, &LQSearchSuggestionsVC::removeHistory,
                Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection));
    });
}

QWidget* LQSearchSuggestionsVC::makeHeader(int section) {
    const LQItemVM* const item = suggestions_.headerInSection(section);
    auto* const header = item ? qobject_cast<LQSectionHeaderView*>(item->makeView()) : nullptr;
    if (!header)
        return nullptr;
    const QVariantMap data = item->data.toMap();
    header->titleLabel()->setText(data[u"title"_s].toString());
    if (data.contains(u"icon"_s)) {
        LQIconButton& button = *header->operationButton();
        button.setIcon(data[u"icon"_s].toString());
        button.setAccessibleName(suggestions_.isOfType(section, u"hot"_s) ? u"换一批"_s : u"清空搜索历史"_s);
        // Not within the click: the header may go with its section.
        connect(
            &button, &QAbstractButton::clicked, this, [this, section] { operate(section); },
            Qt::QueuedConnection);
    }
    return header;
}

void LQSearchSuggestionsVC::setQuery(const QString& query) {
    if (query != query_)
        table_->unhighlightRows(); // Return is for what was typed last
    query_ = query;
    pause_.start();
}

void LQSearchSuggestionsVC::setContentWidth(int width) {
    contentSize_.setWidth(width);
    updateGeometry();
}

void LQSearchSuggestionsVC::fitContent() {
    contentSize_.setHeight(qRound(suggestions_.contentHeight()));
    updateGeometry();
}

void LQSearchSuggestionsVC::display(LQSearchSuggestionsVM suggestions) {
    suggestions_ = std::move(suggestions);
    table_->reloadData();
    fitContent();
}

// Answers to a text that has changed meanwhile are dropped, and so are failures:
// what is shown stays.
void LQSearchSuggestionsVC::fetchSuggestions() {
    const QPointer self(this);
    if (query_.isEmpty()) {
        const auto displayWords = [this](const QStringList& hotwords) {
            LQSearchSuggestionsVM suggestions;
            suggestions.addHistoryWords(repo_.histories());
            suggestions.addHotwords(hotwords);
            display(std::move(suggestions));
        };
        if (!repo_.histories().isEmpty())
            displayWords({}); // the network may take its time
        repo_.fetchHotwords([this, self, displayWords](const QStringList& words, const auto&) {
            if (self && query_.isEmpty())
                displayWords(words);
        });
        return;
    }
    repo_.fetchTips(query_, [this, self, query = query_](const QVariantList& tips, const auto&) {
        if (self && query == query_ && !tips.isEmpty())
            display(LQSearchSuggestionsVM(tips, query));
    });
}

void LQSearchSuggestionsVC::operate(int section) {
    if (!suggestions_.isOfType(section, u"hot"_s)) {
        repo_.removeAllHistories();
        suggestions_.removeAllHistoryWords();
        table_->reloadData();
        return fitContent();
    }
    repo_.refetchHotwords([this, self = QPointer(this)](const QStringList& words, const auto&) {
        if (!self || !query_.isEmpty())
            return;
        const auto rows = [this] { return table_->rowCount(); };
        const int before = suggestions_.numberOfItemsInSection(suggestions_.numberOfSections() - 1);
        suggestions_.replaceHotwords(words);
        const int last = suggestions_.numberOfSections() - 1;
        if (before == suggestions_.numberOfItemsInSection(last) && rows() > 0)
            table_->reloadSections({last});
        else
            table_->reloadData();
        fitContent();
    });
}

void LQSearchSuggestionsVC::removeHistory(const QString& word) {
    repo_.removeHistory(word);
    suggestions_.removeHistoryWord(word);
    table_->reloadData();
    fitContent();
}

void LQSearchSuggestionsVC::moveUp() {
    table_->highlightUpperRow();
}

void LQSearchSuggestionsVC::moveDown() {
    table_->highlightLowerRow();
}

bool LQSearchSuggestionsVC::handleEnter() {
    const auto highlighted = table_->indexPathForHighlightedRow();
    if (!highlighted)
        return false;
    table_->unhighlightRows();
    choose(*highlighted);
    return true;
}

void LQSearchSuggestionsVC::choose(const LQIndexPath& path) {
    const LQItemVM* const item = suggestions_.itemAtIndexPath(path);
    const QVariantMap data = item ? item->data.toMap() : QVariantMap();
    if (!data[u"url"_s].toString().isEmpty())
        emit chosen(item->identifier, data);
}
