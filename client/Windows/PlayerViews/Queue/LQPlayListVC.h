#pragma once

#include "PlayerViews/Song/LQSimpleSongVM.h"
#include "Widgets/Window/LQWindow.h"

#include <QList>

class LQLabel;
class LQPrimaryBackgroundView;
class LQTableView;
class LQToolbarButton;
class LQView;
class QDropEvent;
class QMimeData;
struct LQTableDrop;

// The songs of the active play list, in a narrow window at the main window's side.
class LQPlayListVC : public QWidget, public LQStyledView {
    Q_OBJECT
public:
    explicit LQPlayListVC(QWidget* parent = nullptr);

    // Lets the panel slide in from the right, and out again.
    static LQWindow::Animator animator();
    // What parts it from the main window's content, at the left: a shadow, or a line where
    // the desktop has no see-through. Answers how wide that is.
    static int paintSide(QPainter& painter, int height);

    void viewDidChangeStyle() override;

protected:
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    // A row knows its place in the list: items without a song have no row.
    struct Row {
        LQSimpleSongVM song;
        qint64 item = 0;
        QString text() const { return song.artistName + QStringLiteral(" - ") + song.songName; }
    };

    void refreshData();
    void playlistModified();
    void playItemChanged();
    void markPlaying();
    void showMoreAction();
    void downloadAllSong();
    std::unique_ptr<QMimeData> dragged(int row) const;
    int draggedRow(const QMimeData& data) const;
    bool drop(const QDropEvent& event, const LQTableDrop& place);

    QList<Row> rows_;
    int playingIndex_ = 0;
    LQPrimaryBackgroundView* tableHeaderView_;
    LQView* headerEdge_; // while rows go on behind the header
    LQLabel* titleLabel_;
    LQLabel* countLabel_;
    LQToolbarButton* moreBtn_;
    LQTableView* playListView_;
    QWidget* emptyContentView_;
    LQLabel* emptyLabel_;
};
