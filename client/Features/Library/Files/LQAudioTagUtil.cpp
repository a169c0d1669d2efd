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

} // namespace

void LQAudioTagUtil::writeTagToAudioFile(const QString& path, const LQSong& song) {
    const auto write = [path, title = song.songName, artist = song.artistName,
                        album = song.albumName](const QImage& cover) {
        FileIcon::set(path, cover);
        LQTagLibWrapper file(path);
        file.readFile();
        file.texts.title = title;
        file.texts.artist = artist;
        file.texts.album = album;
        file.artwork = cover;
        if (!file.save())
            qWarning() << "LQLocalMusic: no tags written to" << path;
    };
    fetch(song.albumLogo, 300, [write](const QImage& cover) {
        static platform::SerialQueue queue(u"com.pelora.audiotag.handleiconQueue"_s);
        queue.async([write, cover] { write(cover); });
    });
}

void LQAudioTagUtil::prefetchCovers(const QString& albumLogo) {
    for (const double side : {72, 44, 432})
        fetch(albumLogo, side, [](const QImage&) {});
}
