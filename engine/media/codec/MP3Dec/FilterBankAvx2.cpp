/*
 * Builds the shared filter bank kernels for eight 32-bit lanes in AVX2 registers and offers them
 * as avx2FilterBank. Eight supplies the operations that the kernel templates expect; its Factor
 * and Sum carry the fixed-point products in 64 bits until a single rounding at the end. Without
 * AVX2 enabled for this source, nothing is compiled.
 */
#ifdef __AVX2__

#include "FilterBankKernels.h"

#include <immintrin.h>

namespace tonvale::mp3 {
namespace {

struct Eight {
    static constexpr int count = 8;
    __m256i v;

    static Eight all(int32_t x) { return {_mm256_set1_epi32(x)}; }
    static Eight load(const int32_t* from) {
        return {_mm256_loadu_si256(reinterpret_cast<const __m256i*>(from))};
    }
    void store(int32_t* to) const { _mm256_storeu_si256(reinterpret_cast<__m256i*>(to), v); }

    // Lane r of in[c] lands at to[r * stride + c]. Unpacking works only within 128-bit halves, so
    // rows r and r + 4 travel together until the last step parts them: lane 5 of in[3] passes
    // through the upper half of quads[1] and is stored at to + 5 * stride + 3.
    static void storeTransposed(const Eight* in, int32_t* to, int stride) {
        __m256i pairs[8], quads[8];
        for (int i = 0; i < 8; i += 2) {
            pairs[i] = _mm256_unpacklo_epi32(in[i].v, in[i + 1].v);
            pairs[i + 1] = _mm256_unpackhi_epi32(in[i].v, in[i + 1].v);
        }
        for (int i = 0; i < 8; i += 4) {
            quads[i] = _mm256_unpacklo_epi64(pairs[i], pairs[i + 2]);
            quads[i + 1] = _mm256_unpackhi_epi64(pairs[i], pairs[i + 2]);
            quads[i + 2] = _mm256_unpacklo_epi64(pairs[i + 1], pairs[i + 3]);
            quads[i + 3] = _mm256_unpackhi_epi64(pairs[i + 1], pairs[i + 3]);
        }
        for (int i = 0; i < 4; ++i) {
            Eight{_mm256_permute2x128_si256(quads[i], quads[i + 4], 0x20)}.store(to + i * stride);
            Eight{_mm256_permute2x128_si256(quads[i], quads[i + 4], 0x31)}.store(to + (i + 4) * stride);
        }
    }

    friend Eight operator+(Eight a, Eight b) { return {_mm256_add_epi32(a.v, b.v)}; }
    friend Eight operator-(Eight a, Eight b) { return {_mm256_sub_epi32(a.v, b.v)}; }
    friend Eight operator^(Eight a, Eight b) { return {_mm256_xor_si256(a.v, b.v)}; }
    // The blend goes by the top bit of each byte, so a mask lane has to be all ones or all zeros.
    friend Eight select(Eight mask, Eight a, Eight b) { return {_mm256_blendv_epi8(b.v, a.v, mask.v)}; }
    // Puts the low 16 bits of first below those of second: 1 and -2 become 0xfffe0001, which lies
    // in memory as first, then second. Values must already fit 16 bits, as after clamped16().
    friend Eight pairOf16(Eight first, Eight second) {
        return {_mm256_blend_epi16(first.v, _mm256_slli_epi32(second.v, 16), 0xaa)};
    }

    Eight half() const { return {_mm256_srai_epi32(v, 1)}; }
    Eight clamped(int32_t limit) const {
        return {_mm256_max_epi32(_mm256_min_epi32(v, _mm256_set1_epi32(limit)), _mm256_set1_epi32(-limit))};
    }
    Eight clamped16() const {
        return {_mm256_max_epi32(_mm256_min_epi32(v, _mm256_set1_epi32(32767)), _mm256_set1_epi32(-32768))};
    }

    template <int bits>
    Eight scaled(int32_t factor) const {
        Sum product;
        product.add(Factor(v), factor);
        return product.rounded<bits>();
    }

    // Products of even and of odd lanes: the processor multiplies every other lane.
    struct Factor {
        __m256i even, odd;
        // The multiplication reads the low 32 bits of each 64-bit lane, so odd lanes are moved
        // down and even ones can stay with their neighbours above them.
        explicit Factor(__m256i x) : even(x), odd(_mm256_srli_epi64(x, 32)) {}
        explicit Factor(const int32_t* from) : Factor(load(from).v) {}
    };
    struct Sum {
        __m256i even = _mm256_setzero_si256(), odd = _mm256_setzero_si256();
        void add(Factor x, int32_t factor) {
            const __m256i f = _mm256_set1_epi32(factor);
            even = _mm256_add_epi64(even, _mm256_mul_epi32(x.even, f));
            odd = _mm256_add_epi64(odd, _mm256_mul_epi32(x.odd, f));
        }
        template <int bits>
        Eight rounded() const {
            // Adding half a unit before the shift rounds to nearest, ties upwards: with 3 bits, 12
            // becomes 2 and -12 becomes -1.
            const __m256i half = _mm256_set1_epi64x(int64_t{1} << (bits - 1));
            // Even results end in the low half of each 64-bit lane, where a logical shift serves
            // because the blend drops the upper half. Odd ones are shifted left by 32 - bits to
            // end in the high half directly. This needs bits from 1 to 32.
            return {_mm256_blend_epi32(_mm256_srli_epi64(_mm256_add_epi64(even, half), bits),
                                       _mm256_slli_epi64(_mm256_add_epi64(odd, half), 32 - bits), 0xaa)};
        }
    };
};

} // namespace

// A const object would otherwise be local to this source, and filterBank() could not link to it.
extern const FilterBank avx2FilterBank;
const FilterBank avx2FilterBank{hybridBank<Eight>, polyphaseBank<Eight>};

} // namespace tonvale::mp3

#endif
