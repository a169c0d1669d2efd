/*
 * Shows the active queue as a panel that slides in from the right, with a header, a table and a
 * placeholder for an empty queue. rows_ is a snapshot of the queue, rebuilt when a notification
 * tells of a changed or another list. The table's callbacks read the snapshot and reach the queue
 * through the item index that each row carries. A drop or the clear command changes the queue and
 * leaves rows_ to that rebuild. A change of song only moves the playing mark.
 */
#include "LQPlayListVC.h"

#include "LQPlayListSongCell.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Player/Service/LQPlayerService.h"
#include "PlayerViews/Song/SongMenu.h"
#include "Shell/LQShell.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Section/LQTableView.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"
#include "platform/WindowEffects.h"

#include <QDropEvent>
#include <QMimeData>
#include <QPainter>
#include <QPropertyAnimation>
#include <QScrollBar>

using namespace Qt::StringLiterals;

namespace {

constexpr int headerHeight = 80;
constexpr int rowHeight = 70;
constexpr int slideTime = 300; // ms; the window waits that long before it closes
const QString dragText = u"playlist.drag.text"_s;
const QString dragRow = u"playlist.drag.row"_s;

std::shared_ptr<LQSongPlaylist> activeList() {
    return LQPlaylistManager::sharedInstance().activeList();
}

// The strip left of the content: room for a shadow where windows can be seen through, else a
// single line. resizeEvent() and paintSide() both take it from here, so that the content begins
// where the strip ends.
int sideWidth() {
    return platform::canSeeThroughWindows() ? 12 : 1;
}

void slide(QWidget* content, int from, int to) {
    auto* const move = new QPropertyAnimation(content, "pos", content);
    move->setDuration(slideTime);
    move->setEasingCurve(QEasingCurve::OutCubic);
    move->setStartValue(QPoint(from, 0));
    move->setEndValue(QPoint(to, 0));
    // geometry() counts from the content's parent and the mask from the window, so the two agree
    // only while the content is the window's direct child.
    if (!platform::canSeeThroughWindows()) // the window is only there where its content is
        QObject::connect(move, &QVariantAnimation::valueChanged, content,
                         [content] { content->window()->setMask(content->geometry()); });
    move->start(QAbstractAnimation::DeleteWhenStopped);
}

class EmptyView : public LQPrimaryBackgroundView {
public:
    using LQPrimaryBackgroundView::LQPrimaryBackgroundView;

protected:
    void paintEvent(QPaintEvent* event) override {
        LQPrimaryBackgroundView::paintEvent(event);
        // The picture is centred for a width of 160. In a height of 600 it begins at 180, and
        // emptyLabel_, placed by resizeEvent(), at 340.
        QPainter(this).drawImage(QPoint((width() - 160) / 2, height() / 2 - 40 - 80),
                                 LQImageUtils::imageNamed(u"playlist_empty"_s));
    }
};

} // namespace

LQPlayListVC::LQPlayListVC(QWidget* parent)
    : QWidget(parent), tableHeaderView_(new LQPrimaryBackgroundView(this)),
      headerEdge_(new LQView(tableHeaderView_)), titleLabel_(new LQLabel(tableHeaderView_)),
      countLabel_(new LQSecondaryLabel(tableHeaderView_)),
      moreBtn_(new LQToolbarButton(u"player_more_normal"_s, tableHeaderView_)),
      playListView_(new LQTableView(this)), emptyContentView_(new EmptyView(this)),
      emptyLabel_(new LQSecondaryLabel(u"播放列表中还没有歌曲哦"_s, emptyContentView_)) {
    moreBtn_->setAccessibleName(u"更多"_s);
    moreBtn_->setToolTip(u"更多"_s);
    moreBtn_->setRestingColor(LQPlayListSongCell::restingColor);
    connect(moreBtn_, &LQButton::clicked, this, &LQPlayListVC::showMoreAction);
    emptyLabel_->setAlignment(Qt::AlignCenter);

    playListView_->setAccessibleName(u"播放列表"_s);
    playListView_->registerCell<LQPlayListSongCell>(LQPlayListSongCell::identifier);
    playListView_->setAcceptDrops(true);
    headerEdge_->hide();
    connect(playListView_->verticalScrollBar(), &QScrollBar::valueChanged, headerEdge_,
            [this](int value) { headerEdge_->setVisible(value > 0); });
    playListView_->setDataSource(
        this, {.numberOfRowsInSection = [this](int) { return int(rows_.size()); },
               .cellForRowAtIndexPath =
                   [this](const LQIndexPath& path) {
                       LQTableViewCell* const cell =
                           playListView_->dequeueReusableCellWithIdentifier(LQPlayListSongCell::identifier);
                       const Row& row = rows_[path.row];
                       static_cast<LQPlayListSongCell*>(cell)->bindData(row.song, path.row, row.item);
                       return cell;
                   },
               .pasteboardWriterForRow = [this](int row) { return dragged(row); },
               .validateDrop =
                   [](const QDropEvent& event, const LQTableDrop& drop) {
                       // A drop has to fall above a row and carry the format that dragged()
                       // writes, which keeps out drags of other kinds.
                       return drop.above && event.mimeData()->hasFormat(dragText) ? Qt::MoveAction
                                                                                  : Qt::IgnoreAction;
                   },
               .acceptDrop = [this](const QDropEvent& event,
                                    const LQTableDrop& place) { return drop(event, place); }});
    playListView_->setDelegate(this,
                               {.heightForRowAtIndexPath = [](const auto&) { return rowHeight; },
                                .didDoubleClickAtIndexPath =
                                    [this](const std::optional<LQIndexPath>& path) {
                                        // The click may have hit no row, hence the tests. play()
                                        // gets the queue's index, which can be greater than the
                                        // row's.
                                        if (path && path->row >= 0 && path->row < rows_.size())
                                            LQPlayerService::sharedInstance().play(rows_[path->row].item);
                                    }});

    auto& center = platform::NotificationCenter::defaultCenter();
    center.addObserver(this, LQPlayItemChangedNotification, [this](const auto&) { playItemChanged(); });
    for (const QString& change : {LQPlaylistModifiedNotification, LQPlaylistActiveChangedNotification})
        center.addObserver(this, change, [this](const auto&) { playlistModified(); });
    titleLabel_->setText(activeList()->name());
    // The notifications tell only of later changes, so the first fill is started by hand.
    playlistModified();
}

LQWindow::Animator LQPlayListVC::animator() {
    return {[](QWidget* content) { slide(content, content->width(), 0); },
            [](QWidget* content) { slide(content, 0, content->width()); }};
}

void LQPlayListVC::refreshData() {
    rows_.clear();
    const auto list = activeList();
    // An item without a song gets no row: a queue of A, nothing, B gives the rows A with item 0
    // and B with item 2. Whatever goes back to the queue must therefore use `item` and not the
    // row.
    for (qint64 item = 0; item < list->numberOfItems(); ++item)
        if (const auto song = list->songWithIndex(item))
            rows_ << Row{LQSimpleSongVM(song), item};
    markPlaying();
}

void LQPlayListVC::markPlaying() {
    const LQSimpleSongVM current(LQPlayerService::sharedInstance().currentSong());
    for (int row = 0; row < rows_.size(); ++row) {
        rows_[row].song.isPlaying = rows_[row].song.isSameSong(current);
        // Written only on a match, so playingIndex_ keeps its former row when the current song
        // isn't in the list.
        if (rows_[row].song.isPlaying)
            playingIndex_ = row;
    }
}

void LQPlayListVC::playlistModified() {
    // The rows have to be rebuilt before reloadData(), since the table's callbacks read them.
    refreshData();
    playListView_->reloadData();
    countLabel_->setText(u"共%1首歌"_s.arg(rows_.size()));
    emptyContentView_->setVisible(rows_.isEmpty());
}

void LQPlayListVC::playItemChanged() {
    const int before = playingIndex_;
    markPlaying();
    // The row that loses the mark needs a reload as much as the one that gains it. A number kept
    // from a longer list may lie past the end, hence the test.
    for (const int row : {before, playingIndex_})
        if (row < rows_.size())
            playListView_->reloadIndexPath({0, row});
    playListView_->scrollRowToVisible(playingIndex_);
}

void LQPlayListVC::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    if (playingIndex_ < rows_.size())
        playListView_->scrollToRowAtIndexPath({0, playingIndex_}, LQTableViewScrollPosition::Middle, false);
}

std::unique_ptr<QMimeData> LQPlayListVC::dragged(int row) const {
    auto data = std::make_unique<QMimeData>();
    // The text and the row travel together, so that draggedRow() can check one against the other
    // at the drop.
    data->setData(dragText, rows_[row].text().toUtf8());
    data->setData(dragRow, QByteArray::number(row));
    return data;
}

// The text alone can't tell two equal songs apart; the row alone may have
// become another one's since.
int LQPlayListVC::draggedRow(const QMimeData& data) const {
    const QString text = QString::fromUtf8(data.data(dragText));
    const int row = data.hasFormat(dragRow) ? data.data(dragRow).toInt() : -1;
    // The row counts only while it still holds the same text. If B is dragged from row 1 of A, B,
    // C and A goes meanwhile, row 1 holds C, so the search below finds B at 0. A missing row, -1,
    // leads to the search as well.
    if (row >= 0 && row < rows_.size() && rows_[row].text() == text)
        return row;
    const auto found = std::ranges::find(rows_, text, &Row::text);
    return found == rows_.end() ? -1 : int(found - rows_.begin());
}

bool LQPlayListVC::drop(const QDropEvent& event, const LQTableDrop& place) {
    const int row = draggedRow(*event.mimeData());
    if (row < 0)
        return false;
    const auto list = activeList();
    // Turns the place between rows into a place in the queue. If the rows carry the items 0, 2 and
    // 3, a drop above row 1 gives 2, and one below the last row gives the end of the queue.
    const qint64 gap = place.row < rows_.size() ? rows_[place.row].item : list->numberOfItems();
    list->movePlayItemFromIndex(rows_[row].item, gap);
    return true;
}

void LQPlayListVC::showMoreAction() {
    SongMenu menu{{}};
    menu.add(u"清空列表"_s, u"playlist_clear"_s, [] { activeList()->removeAllPlayItems(); });
    menu.add(u"下载全部"_s, u"download_normal"_s, [self = QPointer(this)] {
        if (self) // the panel may have closed meanwhile
            self->downloadAllSong();
    });
    // Lines up the right edges: for a button 24 wide and a menu 200 wide, x is -176 from the
    // button. The entries have to be in the menu before its width is asked.
    menu.exec(moreBtn_->mapToGlobal(QPoint(moreBtn_->width() - menu.sizeHint().width(), moreBtn_->height())));
}

void LQPlayListVC::downloadAllSong() {
    QStringList songs;
    for (const Row& row : rows_)
        if (!row.song.isLocal)
            songs << row.song.songId;
    // A queue of nothing but local songs ends here, else the command would go out with an empty
    // list of songs.
    if (songs.isEmpty())
        return LQToast::show(u"没有可以下载的歌曲"_s);
    LQShell::sharedInstance().exec(u"lqcommand://download/add"_s, {{u"songIds"_s, songs.join(u',')}});
}

void LQPlayListVC::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    titleLabel_->setFont(style->FSB16);
    titleLabel_->setTextColor(style->CA0);
    countLabel_->setFont(style->F12);
    headerEdge_->setBackgroundColor(style->CL1);
    emptyLabel_->setFont(style->F12);
    playListView_->setBackgroundColor(style->CC1);
    update();
}

void LQPlayListVC::resizeEvent(QResizeEvent*) {
    const int left = sideWidth();
    const int wide = width() - left;
    tableHeaderView_->setGeometry(left, 0, wide, headerHeight);
    headerEdge_->setGeometry(0, headerHeight - 1, wide, 1);
    // The header's children count from the header's own edge, so `left` isn't added again. Of the
    // 72, 16 lie before the title; the other 56 are the button's 24, its margin of 16 and a gap of
    // 16.
    titleLabel_->setGeometry(16, 16, wide - 72, 24);
    countLabel_->setGeometry(16, headerHeight - 12 - 18, wide - 72, 18);
    moreBtn_->setGeometry(wide - 16 - 24, 15, 24, 24);
    playListView_->setGeometry(left, headerHeight, wide, height() - headerHeight);
    // Covers exactly the table's area, so it has to come after the table's new geometry is set.
    emptyContentView_->setGeometry(playListView_->geometry());
    emptyLabel_->setGeometry(0, emptyContentView_->height() / 2 + 40, wide, 20);
}

int LQPlayListVC::paintSide(QPainter& painter, int height) {
    const int width = sideWidth();
    QLinearGradient shadow(0, 0, width, 0);
    shadow.setColorAt(0, Qt::transparent);
    shadow.setColorAt(1, QColor(0, 0, 0, 60));
    // The width tells the two cases apart: 1 is a plain line, while the wider strip darkens from
    // clear at the outer edge towards the content.
    painter.fillRect(0, 0, width, height, width == 1 ? QBrush(LQStyle::currentStyle()->CL3) : shadow);
    return width;
}

void LQPlayListVC::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    paintSide(painter, height());
}
