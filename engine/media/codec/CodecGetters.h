#pragma once

#include "KWAudioCodecAPI.h"
#include "KWVideoCodecAPI.h"

// Each fills the table with its decoder and returns 0, or -6 for a null table.
namespace tonvale {

int32_t kwGetMP3DecAPI(KWAudioCodecAPI* table);
int32_t kwGetAACDecAPI(KWAudioCodecAPI* table);
int32_t kwGetALACDecAPI(KWAudioCodecAPI* table);
int32_t kwGetAMRDecAPI(KWAudioCodecAPI* table);
int32_t kwGetAPEDecAPI(KWAudioCodecAPI* table);
int32_t kwGetDTSDecAPI(KWAudioCodecAPI* table);
int32_t kwGetFLACDecAPI(KWAudioCodecAPI* table);
int32_t kwGetWMADecAPI(KWAudioCodecAPI* table);
int32_t kwGetH264DecAPI(KWVideoCodecAPI* table);

} // namespace tonvale
