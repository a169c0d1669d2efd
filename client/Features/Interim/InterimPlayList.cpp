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
constexpr int rowHeight = 56;

QString clockText(quint64 seconds) {
    const auto twoDigits = [](quint64 value) { return QString::number(value).rightJustified(2, u'0'); };
    return seconds > 0 ? twoDigits(seconds / 60) + u':' + twoDigits(seconds % 60) : QString();
}

class SongCell : public LQTableViewCell {
public:
    explicit SongCell(QWidget* parent)
        : LQTableViewCell(parent), artist(new LQLabel(this)), time(new LQLabel), hover(new LQView) {
        setHighlightedBackgroundView(hover);
        time->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        time->resize(40, 20);
        setAccessoryView(time);
        imageView()->setCornerLevel(1);
        imageView()->setImageScaling(LQImageView::ScaleToFill);
        imageView()->setImageSize({40, 40});
        imageView()->setAnimated(false);
    }

    void bind(const LQSong& song, bool isCurrent) {
        current = isCurrent;
        textLabel()->setText(song.songName);
        artist->setText(song.singers);
        time->setText(clockText(song.length));
        const QString cover = song.albumLogo;
        imageView()->setImageUrl(cover.startsWith("http"_L1) ? cover : QString());
        setAccessibleName(isCurrent ? textLabel()->text() + u"，正在播放"_s : textLabel()->text());
        viewDidChangeStyle();
        layoutSubviews();
    }

    void viewDidChangeStyle() override {
        const auto style = LQStyle::currentStyle();
        hover->setBackgroundColor(style->CC4);
        imageView()->setBackgroundColor(style->CC3);
        textLabel()->setFont(style->F14);
        for (LQLabel* const label : {artist, time})
            label->setFont(style->F12);
        for (LQLabel* const label : {textLabel(), artist, time}) {
            label->setTextColor(current ? style->CA0 : label == textLabel() ? style->CB0 : style->CB1);
            label->setHighlightedTextColor(label->textColor());
        }
    }

protected:
    void layoutSubviews() override {
        LQTableViewCell::layoutSubviews();
        if (artist->text().isEmpty()) // files have none
            return;
        const QRect text = textLabel()->geometry();
        textLabel()->setGeometry(text.x(), height() / 2 - 20, text.width(), 20);
        artist->setGeometry(text.x(), height() / 2 + 1, text.width(), 18);
    }

private:
    LQLabel* artist;
    LQLabel* time;
    LQView* hover;
    bool current = false;
};

} // namespace

InterimPlayList::InterimPlayList(std::shared_ptr<InterimPlayer> shown)
    : player(std::move(shown)), title(new LQLabel(u"播放列表"_s, this)), count(new LQSecondaryLabel(this)),
      empty(new LQSecondaryLabel(u"播放列表中还没有歌曲哦"_s, this)), list(new LQTableView(this)) {
    auto* const clearButton = new LQAccessoryButton(u"ic-trash"_s, this);
    clearButton->setAccessibleName(u"清空列表"_s);
    clearButton->setToolTip(clearButton->accessibleName());
    connect(clearButton, &LQButton::clicked, this, [this] { player->clear(); });
    clear = clearButton;

    empty->setAlignment(Qt::AlignCenter);
    list->setAccessibleName(title->text());
    list->registerCell<SongCell>(u"song"_s);
    list->setDataSource(
        this, {.numberOfRowsInSection = [this](int) { return int(player->queue().songs().size()); },
               .cellForRowAtIndexPath =
                   [this](const LQIndexPath& path) {
                       auto* const cell =
                           static_cast<SongCell*>(list->dequeueReusableCellWithIdentifier(u"song"_s));
                       const auto& queue = player->queue();
                       cell->bind(*queue.songs()[path.row], path.row == queue.index());
                       return cell;
                   }});
    list->setDelegate(this, {.heightForRowAtIndexPath = [](const LQIndexPath&) { return double(rowHeight); },
                             .didSelectRowAtIndexPath =
                                 [this](const LQIndexPath& path) {
                                     list->deselectRowAtIndexPath(path); // the mark is for what plays
                                     player->playAt(path.row);
                                 }});
    for (const QString& change : {LQPlaylistModifiedNotification, LQPlayItemChangedNotification})
        platform::NotificationCenter::defaultCenter().addObserver(this, change,
                                                                  [this](const auto&) { reload(); });
    reload();
}

void InterimPlayList::reload() {
    const auto songs = player->queue().songs().size();
    count->setText(u"共%1首歌"_s.arg(songs));
    empty->setVisible(songs == 0);
    clear->setEnabled(songs > 0);
    list->reloadData();
    if (songs > 0)
        list->scrollRowToVisible(int(player->queue().index()));
}

void InterimPlayList::viewDidChangeStyle() {
    LQPrimaryBackgroundView::viewDidChangeStyle();
    const auto style = LQStyle::currentStyle();
    title->setFont(style->FSB16);
    title->setTextColor(style->CB0);
    list->setBackgroundColor(prefersBackgroundColor());
}

void InterimPlayList::resizeEvent(QResizeEvent*) {
    title->setGeometry(margin, 16, width() - 3 * margin - 24, 24);
    count->setGeometry(margin, 44, width() - 2 * margin, 18);
    clear->setGeometry(width() - margin - 24, 16, 24, 24);
    list->setGeometry(1, headerHeight, width() - 1, height() - headerHeight);
    empty->setGeometry(0, headerHeight, width(), (height() - headerHeight) * 4 / 5);
    empty->raise();
    list->scrollRowToVisible(int(player->queue().index()));
}

void InterimPlayList::paintEvent(QPaintEvent* event) {
    LQPrimaryBackgroundView::paintEvent(event);
    QPainter painter(this);
    painter.fillRect(0, 0, 1, height(), LQStyle::currentStyle()->CL1);
    painter.fillRect(0, headerHeight - 1, width(), 1, LQStyle::currentStyle()->CL1);
}
