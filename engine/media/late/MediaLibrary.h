#pragma once

#include "CodecGetters.h"
#include "MediaSource.h"

#include "tonvale/Export.h"

namespace tonvale {

// What libtonvale-media.so, the readers and decoders of songs, offers the engine.
struct MediaLibrary {
    decltype(&MediaSource::open) openSource;
    decltype(&kwGetMP3DecAPI) mp3, aac, alac, amr, ape, dts, flac, wma;
    decltype(&kwGetH264DecAPI) h264;
};

} // namespace tonvale

extern "C" TONVALE_EXPORT const tonvale::MediaLibrary tonvaleMediaLibrary;
