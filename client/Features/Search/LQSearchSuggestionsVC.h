#pragma once

#include "LQSearchRepo.h"
#include "LQSearchSuggestionsVM.h"
#include "Widgets/ViewModel/LQDataBinder.h"

#include <QTimer>
#include <QWidget>

class LQTableView;

// The list below the search field: history and hot words while the field is
// empty, else the service's tips. As high as its content.
class LQSearchSuggestionsVC : public QWidget {
    Q_OBJECT
public:
    explicit LQSearchSuggestionsVC(LQSearchRepo& repo = LQSearchRepo::defaultRepo());

    // Takes effect after a short pause in the typing.
    void setQuery(const QString& query);
    void setContentWidth(int width);

    void moveUp();
    void moveDown();
    bool handleEnter(); // false: no row is highlighted

    QSize sizeHint() const override { return contentSize_; }

signals:
    // `kind` is the row's identifier: "history", "word", "search", "song", "artist", "album".
    void chosen(const QString& kind, const QVariantMap& data);

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void bindCells();
    void fetchSuggestions();
    void display(LQSearchSuggestionsVM suggestions);
    void choose(const LQIndexPath& path);
    QWidget* makeHeader(int section);
    void operate(int section);
    void removeHistory(const QString& word);
    void fitContent();

    LQSearchRepo& repo_;
    LQSearchSuggestionsVM suggestions_;
    LQDataBinder binder_;
    LQTableView* table_;
    QTimer pause_;
    QString query_;
    QSize contentSize_;
};
