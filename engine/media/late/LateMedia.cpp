// The readers and decoders of songs bring 100 libraries with them, which take
// 50 ms to load. In libtonvale.so these stand in for them, and load them when the
// first song is opened, on the player's own thread.
#include "Log.h"
#include "MediaLibrary.h"
#include "tonvale/KWMediaPlayerProxy.h"

#include <dlfcn.h>

namespace tonvale {
namespace {

const MediaLibrary* load() {
    void* const library = dlopen("libtonvale-media.so", RTLD_NOW | RTLD_LOCAL);
    if (!library) {
        logLine("no songs can be opened: %s", dlerror());
        return nullptr;
    }
    return static_cast<const MediaLibrary*>(dlsym(library, "tonvaleMediaLibrary"));
}

const MediaLibrary* mediaLibrary() {
    static const MediaLibrary* const library = load();
    return library;
}

template <typename Table>
int32_t fill(Table* table, int32_t (*MediaLibrary::*getter)(Table*)) {
    const MediaLibrary* const library = mediaLibrary();
    return library ? (library->*getter)(table) : codec_result::setupFailed;
}

} // namespace

void loadDecoders() {
    mediaLibrary();
}

MediaSource::Opened MediaSource::open(const MediaRequest& request,
                                      std::shared_ptr<MediaSourceObserver> observer, std::stop_token stop) {
    const MediaLibrary* const library = mediaLibrary();
    if (!library)
        return MediaFailure{source_result::cannotOpen};
    return library->openSource(request, std::move(observer), std::move(stop));
}

int32_t kwGetMP3DecAPI(KWAudioCodecAPI* table) {
    return fill(table, &MediaLibrary::mp3);
}

int32_t kwGetAACDecAPI(KWAudioCodecAPI* table) {
    return fill(table, &MediaLibrary::aac);
}

int32_t kwGetALACDecAPI(KWAudioCodecAPI* table) {
    return fill(table, &MediaLibrary::alac);
}

int32_t kwGetAMRDecAPI(KWAudioCodecAPI* table) {
    return fill(table, &MediaLibrary::amr);
}

int32_t kwGetAPEDecAPI(KWAudioCodecAPI* table) {
    return fill(table, &MediaLibrary::ape);
}

int32_t kwGetDTSDecAPI(KWAudioCodecAPI* table) {
    return fill(table, &MediaLibrary::dts);
}

int32_t kwGetFLACDecAPI(KWAudioCodecAPI* table) {
    return fill(table, &MediaLibrary::flac);
}

int32_t kwGetWMADecAPI(KWAudioCodecAPI* table) {
    return fill(table, &MediaLibrary::wma);
}

int32_t kwGetH264DecAPI(KWVideoCodecAPI* table) {
    return fill(table, &MediaLibrary::h264);
}

} // namespace tonvale
