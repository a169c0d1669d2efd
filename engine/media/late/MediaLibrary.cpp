#include "MediaLibrary.h"

using namespace tonvale;

const MediaLibrary tonvaleMediaLibrary{
    .openSource = MediaSource::open,
    .mp3 = kwGetMP3DecAPI,
    .aac = kwGetAACDecAPI,
    .alac = kwGetALACDecAPI,
    .amr = kwGetAMRDecAPI,
    .ape = kwGetAPEDecAPI,
    .dts = kwGetDTSDecAPI,
    .flac = kwGetFLACDecAPI,
    .wma = kwGetWMADecAPI,
    .h264 = kwGetH264DecAPI,
};
