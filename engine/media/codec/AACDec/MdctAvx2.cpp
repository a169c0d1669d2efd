/*
 * Instantiates the eight-lane transforms, only when compiled for AVX2.
 */
#ifdef __AVX2__

#include "MdctKernels.h"

namespace tonvale::aac {

using Float8 [[gnu::vector_size(32)]] = float;

// Without this declaration the const object would have internal linkage.
extern const Mdct avx2Mdct;
const Mdct avx2Mdct = mdctOf<Float8>;

} // namespace tonvale::aac

#endif
