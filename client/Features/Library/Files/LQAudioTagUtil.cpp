#include "LQAudioTagUtil.h"

#include "Base/Utils/LQURLUtils.h"
#include "FileIcon.h"
#include "LQTagLibWrapper.h"
#include "Widgets/Image/LQImageLoader.h"
#include "Widgets/Image/LQImageUtils.h"
#include "platform/MainThread.h"
#include "platform/SerialQueue.h"

using namespace Qt::StringLiterals;

namespace {

// In points, for a picture on a screen as sharp as this one. From any thread.
void fetch(const QString& address, double side, const std::function<void(const QImage&)>& completion) {
    platform::runOnMainThread([=] {
        const QUrl url(LQURLUtils::stringByClipUrl(address, {side, side}, LQImageUtils::screenScale()));
        if (!url.isValid() || url.isEmpty())
            return completion({});
        auto* const owner = new QObject(&LQImageLoader::sharedInstance());
        LQImageLoader::sharedInstance().load(owner, url, [owner, completion](const QImage& image) {
            owner->deleteLater();
            completion(image);
        });
    });
}

struct Names {
    LQTagLibWrapper file; // which may go while it waits, and another song's come in its place
    QString title, artist, album, cover;
};

void write(const Names& names, const QImage& cover) {
    LQTagLibWrapper file = names.file;
    if (!file.whilePresent([&] { return FileIcon::set(file.path(), cover), true; }))
        return;
    file.readFile();
    file.texts.title = names.title;
    file.texts.artist = names.artist;
    file.texts.album = names.album;
    file.artwork = cover;
    if (!file.save())
        qWarning() << "LQLocalMusic: no tags written to" << file.path();
}

// Files can come faster than they are written: of those that wait, only a few have their
// covers in memory. Main thread.
QList<Names> waiting;
int underWay = 0;

void writeNext() {
    constexpr int atOnce = 4;
    static platform::SerialQueue queue(u"com.pelora.audiotag.handleiconQueue"_s);
    while (underWay < atOnce && !waiting.isEmpty()) {
        ++underWay;
        const Names names = waiting.takeFirst();
        fetch(names.cover, 300, [names](const QImage& cover) {
            queue.async([names, cover] {
                write(names, cover);
                platform::runOnMainThread([] {
                    --underWay;
                    writeNext();
                });
            });
        });
        // As lists and the player will want it. Those of all songs at once would wait for the
        // network until their time is up.
        for (const double side : {72, 44, 432})
            fetch(names.cover, side, [](const QImage&) {});
    }
}

} // namespace

void LQAudioTagUtil::writeTagToAudioFile(const QString& path, const LQSong& song) {
    const Names names{LQTagLibWrapper(path), song.songName, song.artistName, song.albumName, song.albumLogo};
    platform::runOnMainThread([names] {
        waiting << names;
        writeNext();
    });
}

bool LQAudioTagUtil::leaveRest() {
    const bool isAny = underWay > 0 || !waiting.isEmpty();
    waiting.clear();
    return isAny;
}
