#pragma once

#include "SlotVector.h"

#include <array>

namespace tonvale::aac {

// Fourier transforms with positive exponent, X[k] = sum of x[n] e^(2 pi i k n / N),
// for four slots at a time.

[[gnu::always_inline]] inline void transform(std::array<ComplexFour, 4>& x) {
    const ComplexFour a = x[0] + x[2], b = x[0] - x[2];
    const ComplexFour c = x[1] + x[3], d = (x[1] - x[3]).timesI();
    x = {a + c, b + d, a - c, b - d};
}

[[gnu::always_inline]] inline void transform(std::array<ComplexFour, 8>& x) {
    constexpr float eighth = std::numbers::sqrt2_v<float> / 2;
    std::array<ComplexFour, 4> even{x[0], x[2], x[4], x[6]}, odd{x[1], x[3], x[5], x[7]};
    transform(even);
    transform(odd);
    odd[1] = {(odd[1].re - odd[1].im) * eighth, (odd[1].re + odd[1].im) * eighth};
    odd[2] = odd[2].timesI();
    odd[3] = {(-odd[3].re - odd[3].im) * eighth, (odd[3].re - odd[3].im) * eighth};
    for (int k = 0; k < 4; ++k) {
        x[k] = even[k] + odd[k];
        x[k + 4] = even[k] - odd[k];
    }
}

// N = 8 Rows. `input(n)` is asked once for every n, `output(k, value)` told once for every k.
template <int Rows>
class SlotFft {
public:
    static constexpr int size = 8 * Rows;

    SlotFft() {
        for (int n = 0; n < 8; ++n)
            for (int k = 0; k < Rows; ++k)
                twiddles_[n][k] = Rotation::of(2.0 * n * k / size);
    }

    template <class Input, class Output>
    void run(Input input, Output output) const {
        std::array<std::array<ComplexFour, 8>, Rows> rows;
        for (int n = 0; n < 8; ++n) {
            std::array<ComplexFour, Rows> column;
            for (int r = 0; r < Rows; ++r)
                column[r] = input(8 * r + n);
            transform(column);
            for (int k = 0; k < Rows; ++k)
                rows[k][n] = column[k] * twiddles_[n][k];
        }
        for (int k = 0; k < Rows; ++k) {
            transform(rows[k]);
            for (int r = 0; r < 8; ++r)
                output(k + Rows * r, rows[k][r]);
        }
    }

private:
    Rotation twiddles_[8][Rows];
};

} // namespace tonvale::aac
