/*
 * Shows the player's queue as a table under a header with title, count and a button to clear it.
 * It keeps no copy of the queue: the table's callbacks read it from the player whenever a row is
 * needed. Clicks therefore only call the player, and the view catches up when a notification of a
 * changed queue or song runs reload(). Row numbers are queue indexes, both for the mark on the
 * current song and for playAt().
 */
#include "InterimPlayList.h"

#include "InterimPlayer.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Section/LQTableView.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int margin = 16;
constexpr int headerHeight = 80;
// Has to hold the 40 pixel cover and the two lines of text that SongCell sets around the middle.
constexpr int rowHeight = 56;

// 245 gives "04:05" and 0 gives nothing. Minutes don't turn into hours: 3725 gives "62:05".
QString clockText(quint64 seconds) {
    const auto twoDigits = [](quint64 value) { return QString::number(value).rightJustified(2, u'0'); };
    return seconds > 0 ? twoDigits(seconds / 60) + u':' + twoDigits(seconds % 60) : QString();
}

// A row with cover, title, singers and length. The table reuses cells, so bind() has to set
// everything that differs between songs, even when it is empty.
class SongCell : public LQTableViewCell {
public:
    explicit SongCell(QWidget* parent)
        : LQTableViewCell(parent), artist_(new LQLabel(this)), time_(new LQLabel), hover_(new LQView) {
        setHighlightedBackgroundView(hover_);
        time_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        time_->resize(40, 20);
        setAccessoryView(time_);
        imageView()->setCornerLevel(1);
        imageView()->setImageScaling(LQImageView::ScaleToFill);
        imageView()->setImageSize({40, 40});
        imageView()->setAnimated(false);
    }

    void bind(const LQSong& song, bool isCurrent) {
        current_ = isCurrent;
        textLabel()->setText(song.songName);
        artist_->setText(song.singers);
        time_->setText(clockText(song.length));
        const QString cover = song.albumLogo;
        // Only web addresses are loaded; for others the empty address takes the place of the
        // previous song's cover.
        imageView()->setImageUrl(cover.startsWith("http"_L1) ? cover : QString());
        // The current song is otherwise marked by colour alone, which a screen reader can't tell.
        setAccessibleName(isCurrent ? textLabel()->text() + u"，正在播放"_s : textLabel()->text());
        // Colours depend on current_, and the layout on whether there are singers, so both are
        // redone after the values are set.
        viewDidChangeStyle();
        layoutSubviews();
    }

    void viewDidChangeStyle() override {
        const auto style = LQStyle::currentStyle();
        hover_->setBackgroundColor(style->CC4);
        imageView()->setBackgroundColor(style->CC3);
        textLabel()->setFont(style->F14);
        for (LQLabel* const label : {artist_, time_})
            label->setFont(style->F12);
        for (LQLabel* const label : {textLabel(), artist_, time_}) {
            // The current song has one colour for all its texts; in other rows the title stands
            // out from the rest. The highlighted colour is the same, so that only the background
            // changes.
            label->setTextColor(current_ ? style->CA0 : label == textLabel() ? style->CB0 : style->CB1);
            label->setHighlightedTextColor(label->textColor());
        }
    }

protected:
    void layoutSubviews() override {
        // Goes first, because the lines below take the left edge and width from where it put the
        // title.
        LQTableViewCell::layoutSubviews();
        if (artist_->text().isEmpty()) // files have none
            return;
        const QRect text = textLabel()->geometry();
        // In a row of 56 the title takes 8 to 28 and the singers 29 to 47.
        textLabel()->setGeometry(text.x(), height() / 2 - 20, text.width(), 20);
        artist_->setGeometry(text.x(), height() / 2 + 1, text.width(), 18);
    }

private:
    LQLabel* artist_;
    LQLabel* time_;
    LQView* hover_;
    bool current_ = false;
};

} // namespace

InterimPlayList::InterimPlayList(std::shared_ptr<InterimPlayer> shown)
    : player_(std::move(shown)), title_(new LQLabel(u"播放列表"_s, this)), count_(new LQSecondaryLabel(this)),
      empty_(new LQSecondaryLabel(u"播放列表中还没有歌曲哦"_s, this)), list_(new LQTableView(this)) {
    auto* const clearButton = new LQAccessoryButton(u"ic-trash"_s, this);
    clearButton->setAccessibleName(u"清空列表"_s);
    clearButton->setToolTip(clearButton->accessibleName());
    // Nothing is redrawn here; that is left to the notifications observed below.
    connect(clearButton, &LQButton::clicked, this, [this] { player_->clear(); });
    clear_ = clearButton;

    empty_->setAlignment(Qt::AlignCenter);
    list_->setAccessibleName(title_->text());
    list_->registerCell<SongCell>(u"song"_s);
    list_->setDataSource(
        this, {.numberOfRowsInSection = [this](int) { return int(player_->queue().songs().size()); },
               .cellForRowAtIndexPath =
                   [this](const LQIndexPath& path) {
                       // The cast holds because SongCell is the only class registered under this
                       // name.
                       auto* const cell =
                           static_cast<SongCell*>(list_->dequeueReusableCellWithIdentifier(u"song"_s));
                       const auto& queue = player_->queue();
                       cell->bind(*queue.songs()[path.row], path.row == queue.index());
                       return cell;
                   }});
    list_->setDelegate(this, {.heightForRowAtIndexPath = [](const LQIndexPath&) { return double(rowHeight); },
                              .didSelectRowAtIndexPath =
                                  [this](const LQIndexPath& path) {
                                      list_->deselectRowAtIndexPath(path); // the mark is for what plays
                                      player_->playAt(path.row);
                                  }});
    for (const QString& change : {LQPlaylistModifiedNotification, LQPlayItemChangedNotification})
        platform::NotificationCenter::defaultCenter().addObserver(this, change,
                                                                  [this](const auto&) { reload(); });
    // The notifications tell only of later changes, so the queue as it is now has to be shown once
    // by hand.
    reload();
}

// Also runs when just the current song changes, since binding the rows again is what moves the
// mark. The rows are reloaded before scrolling, so that the table already has the row it should
// show; an empty queue has none.
void InterimPlayList::reload() {
    const auto songs = player_->queue().songs().size();
    count_->setText(u"共%1首歌"_s.arg(songs));
    empty_->setVisible(songs == 0);
    clear_->setEnabled(songs > 0);
    list_->reloadData();
    if (songs > 0)
        list_->scrollRowToVisible(int(player_->queue().index()));
}

void InterimPlayList::viewDidChangeStyle() {
    LQPrimaryBackgroundView::viewDidChangeStyle();
    const auto style = LQStyle::currentStyle();
    title_->setFont(style->FSB16);
    title_->setTextColor(style->CB0);
    list_->setBackgroundColor(prefersBackgroundColor());
}

void InterimPlayList::resizeEvent(QResizeEvent*) {
    // Three margins are taken off: left, right and between title and button. At a width of 320 the
    // title ends at 264 and the button begins at 280.
    title_->setGeometry(margin, 16, width() - 3 * margin - 24, 24);
    count_->setGeometry(margin, 44, width() - 2 * margin, 18);
    clear_->setGeometry(width() - margin - 24, 16, 24, 24);
    // Starts one pixel in, leaving the line that paintEvent() draws on the left uncovered.
    list_->setGeometry(1, headerHeight, width() - 1, height() - headerHeight);
    // Four fifths of the table's height put the centred text somewhat above the middle: with 500
    // pixels it sits at 200. It covers the same area as the table and so has to be raised above
    // it.
    empty_->setGeometry(0, headerHeight, width(), (height() - headerHeight) * 4 / 5);
    empty_->raise();
    list_->scrollRowToVisible(int(player_->queue().index()));
}

void InterimPlayList::paintEvent(QPaintEvent* event) {
    // Paints the background first; the lines would vanish under it otherwise. The lower one uses
    // the last pixel row of the header, just above the table.
    LQPrimaryBackgroundView::paintEvent(event);
    QPainter painter(this);
    painter.fillRect(0, 0, 1, height(), LQStyle::currentStyle()->CL1);
    painter.fillRect(0, headerHeight - 1, width(), 1, LQStyle::currentStyle()->CL1);
}
