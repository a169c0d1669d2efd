/*
 * Chooses the AVX2 filter bank where the processor supports it, asking only once, and the plain
 * one otherwise.
 */
#include "FilterBank.h"

namespace tonvale::mp3 {

#ifdef __x86_64__
extern const FilterBank avx2FilterBank;

const FilterBank& filterBank() {
    static const bool hasAvx2 = __builtin_cpu_supports("avx2");
    return hasAvx2 ? avx2FilterBank : plainFilterBank;
}
#else
const FilterBank& filterBank() {
    return plainFilterBank;
}
#endif

} // namespace tonvale::mp3
