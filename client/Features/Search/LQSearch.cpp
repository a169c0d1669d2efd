#include "LQSearch.h"

#include "LQSearchRepo.h"
#include "LQSearchSuggestionsVC.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/LQShell.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Popover/LQPopover.h"
#include "Widgets/Search/LQSearchField.h"
#include "Widgets/Style/LQStyle.h"

#include <QApplication>
#include <QMouseEvent>

using namespace Qt::StringLiterals;

namespace {

const QString page = u"homerecommend"_s; // where the field counts as being

class LQSearchCommand : public LQStaticCommand {
public:
    void exec(const QVariantMap& param) override {
        LQSearch::sharedModule().searchQuery(param[u"query"_s].toString(), SearchQuery::Origin::Linked,
                                             param[u"tab"_s].toString());
    }
};

bool isInside(const QWidget* view, const QPoint& global) {
    return view && view->isVisible() && view->rect().contains(view->mapFromGlobal(global));
}

} // namespace

LQSearch& LQSearch::sharedModule() {
    static LQSearch& module = *new LQSearch; // its popover can't outlive the application
    return module;
}

LQSearch::LQSearch() : placeholderRepo_(std::make_unique<LQSearchRepo>()) {
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { popover_.reset(); });
}

LQSearch::~LQSearch() = default;

void LQSearch::registerLQShell() {
    LQCommandManager::sharedInstance().registerCommand<LQSearchCommand>(u"pelora://search"_s);
}

LQSearchField* LQSearch::mainSearchField() {
    if (field_)
        return field_;
    field_ = new LQSearchField;
    field_->setFont(LQStyle::currentStyle()->F12);
    field_->setPlaceholderText(u"搜索音乐、专辑、艺人、歌单"_s);
    field_->setAccessibleName(u"搜索音乐"_s);
    field_->setSearchDelegate(
        this, {.didClick =
                   [this] {
                       refreshPlaceholder();
                       showSuggestions(field_->text());
                   },
               .magnifyingButtonClicked =
                   [this] {
                       const QString text = field_->text();
                       searchFromField(text.isEmpty() ? field_->placeholderText() : text, u"search.direct"_s);
                   },
               .didEndEditing = [this] { editingEnded(); },
               .textDidChange = [this] { showSuggestions(field_->text()); },
               // Once results are shown, the field keeps saying for what.
               .shouldEndEditing = [this] { return !hasSearched_ || !field_->text().trimmed().isEmpty(); },
               .shouldReturn = [this] { return returnPressed(); },
               .shouldMoveUp =
                   [this] {
                       if (popover_ && popover_->isShown())
                           suggestions_->moveUp();
                       return false;
                   },
               .shouldMoveDown =
                   [this] {
                       if (popover_ && popover_->isShown())
                           suggestions_->moveDown();
                       else
                           showSuggestions(field_->text());
                       return false;
                   }});
    QMetaObject::invokeMethod(this, &LQSearch::refreshPlaceholder, Qt::QueuedConnection);
    return field_;
}

void LQSearch::refreshPlaceholder() {
    placeholderRepo_->fetchTopHotword([this](const QString& word) {
        if (field_ && !word.isEmpty())
            field_->setPlaceholderText(word);
    });
}

void LQSearch::active() {
    if (!field_ || !field_->isVisible()) // a narrow window has no room for it
        return;
    if (!field_->hasFocus())
        focusBefore_ = QApplication::focusWidget();
    field_->setFocus(Qt::ShortcutFocusReason);
    field_->deselect();
    field_->end(false);
    refreshPlaceholder();
    showSuggestions(field_->text());
}

void LQSearch::showSuggestions(const QString& query) {
    if (!popover_) {
        popover_ = std::make_unique<LQPopover>(LQPopover::ApplicationDefined);
        suggestions_ = new LQSearchSuggestionsVC;
        popover_->setContentView(suggestions_);
        connect(suggestions_, &LQSearchSuggestionsVC::chosen, this, &LQSearch::suggestionChosen);
        connect(popover_.get(), &LQPopover::didClose, this, [this] {
            qApp->removeEventFilter(this);
            LQSearchRepo::defaultRepo().synchorizeHistory();
        });
    }
    suggestions_->setQuery(query);
    suggestions_->setContentWidth(field_->width());
    if (popover_->isShown())
        return;
    qApp->installEventFilter(this);
    popover_->showRelativeToRect(field_->rect(), field_, Qt::BottomEdge);
}

void LQSearch::editingEnded() {
    dismissSuggestions();
    if (!field_ || !field_->isActiveWindow()) // it only lends the keyboard to another one
        return;
    const QPointer<QWidget> before = std::exchange(focusBefore_, nullptr);
    if (before && before->isVisible() && !QApplication::focusWidget())
        before->setFocus();
}

void LQSearch::dismissSuggestions() {
    if (popover_)
        popover_->close();
}

// While suggestions show: a click outside ends the editing, and so the suggestions.
bool LQSearch::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::MouseButtonRelease && watched->isWidgetType()) {
        const auto& click = static_cast<const QMouseEvent&>(*event);
        const QPoint at = click.globalPosition().toPoint();
        if (click.button() == Qt::LeftButton && field_ && !isInside(field_, at) &&
            !isInside(suggestions_, at)) {
            field_->clearFocus();
            dismissSuggestions();
        }
    }
    return false;
}

// True: the field does what Return usually does, which here is never wanted.
bool LQSearch::returnPressed() {
    if (!popover_ || !popover_->isShown() || !suggestions_->handleEnter())
        searchFromField(field_->text(), u"search.enter"_s);
    return false;
}

void LQSearch::searchFromField(const QString& text, const QString& control) {
    LQStatistics::markNextPageShowFromControl(control, page);
    const QString query = text.simplified(); // a pasted line may end in several blanks
    if (query.isEmpty())
        return;
    hasSearched_ = true;
    dismissSuggestions();
    searchQuery(query, SearchQuery::Origin::Typed);
}

void LQSearch::searchQuery(const QString& query, SearchQuery::Origin origin, const QString& tab) {
    if (query.isEmpty())
        return;
    LQSearchRepo::defaultRepo().addHistory(query);
    LQSearchRepo::defaultRepo().synchorizeHistory(); // suggestions, which save it too, are closed by now
    if (field_)
        field_->setText(query);
    LQShell::sharedInstance().exec(
        SearchQuery::isAddress(query, origin) ? query : SearchQuery::resultsPage(query, tab));
}

void LQSearch::suggestionChosen(const QString& kind, const QVariantMap& data) {
    dismissSuggestions();
    const QString url = data[u"url"_s].toString();
    if (data[u"musicType"_s] == u"song"_s) { // plays, and opens no page
        LQShell::sharedInstance().exec(url);
        if (field_) {
            field_->setText(field_->text()); // without the letters being composed
            field_->clearFocus();
        }
        return;
    }
    LQStatistics::markNextPageShowFromControl(u"search.item_"_s + kind, page);
    LQShell::sharedInstance().exec(url);
    if (field_)
        field_->setText(data[u"tip"_s].toString());
}
