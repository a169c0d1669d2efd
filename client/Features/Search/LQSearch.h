#pragma once

#include "SearchQuery.h"

#include <QObject>
#include <QPointer>
#include <QVariantMap>

#include <memory>

class LQPopover;
class LQSearchField;
class LQSearchRepo;
class LQSearchSuggestionsVC;

// The client's one search field with its suggestions, and what becomes of a
// query: an address typed goes to the command router, all else to the page of
// results. Main thread only.
class LQSearch : public QObject {
    Q_OBJECT
public:
    static LQSearch& sharedModule();
    ~LQSearch() override;

    // Made at the first call; whoever places it takes it over.
    LQSearchField* mainSearchField();
    void active(); // the keyboard goes to that field

    void dismissSuggestions();

    // `tab` names the part of the results to show: "artist". May be empty.
    void searchQuery(const QString& query, SearchQuery::Origin origin, const QString& tab = {});

    static void registerLQShell(); // "pelora://search?query=...&tab=..."

private:
    LQSearch();
    void showSuggestions(const QString& query);
    void suggestionChosen(const QString& kind, const QVariantMap& data);
    void refreshPlaceholder();
    void searchFromField(const QString& text, const QString& control);
    bool returnPressed();
    void editingEnded();
    bool eventFilter(QObject* watched, QEvent* event) override;

    QPointer<LQSearchField> field_;
    std::unique_ptr<LQPopover> popover_;
    LQSearchSuggestionsVC* suggestions_ = nullptr;
    std::unique_ptr<LQSearchRepo> placeholderRepo_; // its hot words turn apart from the list's
    bool hasSearched_ = false;
    QPointer<QWidget> focusBefore_; // where the keyboard was before active()
};
