/*
 * Provides the four-lane transforms and picks the eight-lane ones at run time where AVX2 exists.
 */
#include "MdctKernels.h"

namespace tonvale::aac {

const Mdct plainMdct = mdctOf<Float4>;

#ifdef __x86_64__
extern const Mdct avx2Mdct;

const Mdct& mdct() {
    return __builtin_cpu_supports("avx2") ? avx2Mdct : plainMdct;
}
#else
const Mdct& mdct() {
    return plainMdct;
}
#endif

} // namespace tonvale::aac
