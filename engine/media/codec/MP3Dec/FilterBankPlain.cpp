/*
 * Builds the filter bank that works on one ordinary integer at a time, by giving the kernel
 * templates the one-lane type Single. The kernels reach all arithmetic through its operations, so
 * its rounding, clamping and wrapping decide the exact output. Products are taken in 64 bits and
 * cut back to 32 at the end.
 */
#include "FilterBankKernels.h"

namespace tonvale::mp3 {
namespace {

// Goes through unsigned so that a sum beyond 32 bits keeps its low bits: 0x7fffffff + 1 becomes
// -0x80000000.
constexpr int32_t wrapped(int64_t value) {
    return static_cast<int32_t>(static_cast<uint32_t>(value));
}

// One lane: ordinary integers.
struct Single {
    static constexpr int count = 1;
    int32_t v;

    static Single all(int32_t x) { return {x}; }
    static Single load(const int32_t* from) { return {*from}; }
    void store(int32_t* to) const { *to = v; }
    // Writes eight vectors as rows: lane n of in[i] goes to to[n * stride + i].
    static void storeTransposed(const Single* in, int32_t* to, int /*stride*/) {
        for (int i = 0; i < 8; ++i)
            to[i] = in[i].v;
    }

    friend Single operator+(Single a, Single b) { return {wrapped(int64_t{a.v} + b.v)}; }
    friend Single operator-(Single a, Single b) { return {wrapped(int64_t{a.v} - b.v)}; }
    friend Single operator^(Single a, Single b) { return {a.v ^ b.v}; }
    // Works bit by bit, so a lane is chosen whole only if its mask is 0 or -1.
    friend Single select(Single mask, Single a, Single b) { return {(a.v & mask.v) | (b.v & ~mask.v)}; }
    friend Single pairOf16(Single first, Single second) {
        return {wrapped((first.v & 0xffff) | int64_t{second.v} * 0x10000)};
    }

    Single half() const { return {v >> 1}; }
    Single clamped(int32_t limit) const { return {v > limit ? limit : v < -limit ? -limit : v}; }
    Single clamped16() const { return {v > 32767 ? 32767 : v < -32768 ? -32768 : v}; }

    // times factor / 2^bits, rounded
    template <int bits>
    Single scaled(int32_t factor) const {
        // Adding half before the shift sends ties upwards: with bits = 1, a product of 3 gives 2
        // and -3 gives -1.
        return {wrapped((int64_t{v} * factor + (int64_t{1} << (bits - 1))) >> bits)};
    }

    struct Factor {
        int32_t v;
        explicit Factor(const int32_t* from) : v(*from) {}
    };
    // A sum of products with 64 bits.
    struct Sum {
        int64_t v = 0;
        void add(Factor x, int32_t factor) { v += int64_t{x.v} * factor; }
        template <int bits>
        Single rounded() const {
            return {wrapped((v + (int64_t{1} << (bits - 1))) >> bits)};
        }
    };
};

} // namespace

const FilterBank plainFilterBank{hybridBank<Single>, polyphaseBank<Single>};

} // namespace tonvale::mp3
