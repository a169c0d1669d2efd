/*
 * A small window that plays dropped or given files in turn and offers a button and a slider for
 * the current one. play() fills the waiting list and playNext() takes from its front, again
 * whenever the engine reports an end or an error. The controls hold no state of their own: after
 * each event showState() sets them from the engine's status, and a timer moves the slider while
 * something plays.
 */
#include "PlainWindow.h"

#include <QDragEnterEvent>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QLabel>
#include <QMimeData>
#include <QPushButton>
#include <QSlider>
#include <QStyle>
#include <QUrl>
#include <QVBoxLayout>

using namespace tonvale;

namespace {

constexpr int opening = 1, playing = 2, stopped = 4;

// 125000 gives "2:05". Minutes are not carried into hours, so 3725000 gives "62:05".
QString clockText(int64_t milliseconds) {
    const auto seconds = milliseconds / 1000;
    return QStringLiteral("%1:%2").arg(seconds / 60).arg(seconds % 60, 2, 10, QLatin1Char('0'));
}

} // namespace

// Carries engine events to the window through a plain pointer. m_events is declared before
// m_player and so is released after it.
struct PlainWindow::Events : KWMediaPlayerEventChangedProtocol {
    explicit Events(PlainWindow* window) : window(window) {}
    void mediaPlayerEventChanged(const KWMsgObject& event) override { window->handle(event); }
    PlainWindow* window;
};

PlainWindow::PlainWindow()
    : m_title(new QLabel(tr("Drop a song here"))), m_state(new QLabel), m_time(new QLabel),
      m_button(new QPushButton), m_slider(new QSlider(Qt::Horizontal)),
      m_events(std::make_shared<Events>(this)) {
    setAcceptDrops(true);
    resize(520, 220);

    auto font = m_title->font();
    font.setPixelSize(22);
    m_title->setFont(font);
    m_title->setAlignment(Qt::AlignCenter);
    m_title->setTextFormat(Qt::PlainText); // file names come from anywhere
    m_state->setAlignment(Qt::AlignCenter);
    m_button->setEnabled(false);
    m_slider->setEnabled(false);
    m_slider->setAccessibleName(tr("Position"));

    auto* const controls = new QHBoxLayout;
    controls->addWidget(m_button);
    controls->addWidget(m_slider, 1);
    controls->addWidget(m_time);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(28, 28, 28, 20);
    layout->addWidget(m_title, 1);
    layout->addWidget(m_state);
    layout->addLayout(controls);

    connect(m_button, &QPushButton::clicked, this, &PlainWindow::playOrPause);
    // Seeks once, when the handle is let go, and not at each step of the drag. The slider counts
    // in milliseconds, hence the timescale of 1000.
    connect(m_slider, &QSlider::sliderReleased, this, [this] {
        m_player.setPosition({m_slider->value(), 1000});
    });
    connect(&m_clock, &QTimer::timeout, this, &PlainWindow::showPosition);
    m_clock.setInterval(250);
    m_player.setPlayerDelegate(m_events);
    showState();
}

PlainWindow::~PlainWindow() = default;

void PlainWindow::play(const QStringList& files) {
    // Replaces whatever was still waiting, and the first new file takes over from the current one
    // at once.
    m_waiting = files;
    playNext();
}

void PlainWindow::playNext() {
    if (m_waiting.isEmpty())
        return;
    const auto file = m_waiting.takeFirst();
    // Accepts both a path and a file address. The name loses only its last suffix: "a.b.mp3" is
    // shown as "a.b".
    m_title->setText(
        QFileInfo(QUrl(file).isLocalFile() ? QUrl(file).toLocalFile() : file).completeBaseName());
    m_state->clear();
    m_player.playWithUrl(file.toStdString(), 1);
    showState();
}

void PlainWindow::playOrPause() {
    // Anything but playing is resumed; showState() keeps the button off while stopped or opening.
    if (m_player.getPlayStatus() == playing)
        m_player.pause(0);
    else
        m_player.resume(0);
}

void PlainWindow::handle(const KWMsgObject& event) {
    switch (event.iMsg) {
    case player_message::prepared:
        m_player.start();
        break;
    case player_message::completed:
        m_player.stop();
        playNext();
        break;
    case player_message::error:
        // playNext() clears this text when it starts another file, so it stays only if none is
        // waiting.
        m_state->setText(tr("This file can't be played (%1)").arg(event.iError0));
        playNext();
        break;
    default:
        break;
    }
    showState();
}

void PlainWindow::showState() {
    const int state = m_player.getPlayStatus();
    // In these two states there is nothing to pause or to seek in.
    const bool active = state != stopped && state != opening;
    m_button->setEnabled(active);
    m_slider->setEnabled(active);
    m_button->setIcon(style()->standardIcon(state == playing ? QStyle::SP_MediaPause : QStyle::SP_MediaPlay));
    m_button->setAccessibleName(state == playing ? tr("Pause") : tr("Play"));
    if (state == playing)
        m_clock.start();
    else
        m_clock.stop();
    // Called once more after the clock stops, so that a paused song shows its exact position.
    showPosition();
}

void PlainWindow::showPosition() {
    const auto duration = m_player.duration().value;
    const auto position = m_player.getPosition().value;
    // The maximum comes before the value, since a slider cuts its value to the range it has at
    // that moment.
    m_slider->setMaximum(int(duration));
    // While the user holds the handle, the clock must not pull it back.
    if (!m_slider->isSliderDown())
        m_slider->setValue(int(position));
    m_time->setText(duration > 0 ? clockText(position) + QStringLiteral(" / ") + clockText(duration)
                                 : QString());
}

void PlainWindow::dragEnterEvent(QDragEnterEvent* event) {
    // Qt delivers the drop only if the drag was accepted here.
    if (event->mimeData()->hasUrls())
        event->acceptProposedAction();
}

void PlainWindow::dropEvent(QDropEvent* event) {
    QStringList files;
    // Local files go on as paths and others as address text; playNext() takes either.
    for (const auto& url : event->mimeData()->urls())
        files << (url.isLocalFile() ? url.toLocalFile() : url.toString());
    play(files);
}
