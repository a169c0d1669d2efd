/*
 * Feeds the AMR decoder inputs cut from the fuzzer's bytes, without setup.
 */
#include "CodecGetters.h"
#include "FuzzDecoder.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    tonvale::fuzz::drive(tonvale::kwGetAMRDecAPI, tonvale::fuzz::cut(data, size));
    return 0;
}
