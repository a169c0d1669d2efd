#pragma once

#include <vector>

namespace tonvale::aac {

// The DCT-IV of 1,024 or 128 values:
// X[k] = scale × Σ x[n] cos(π/N (n + ½)(k + ½)).
class CosineTransform {
public:
    CosineTransform(int size, double scale);

    // In place; `values` is 16-byte aligned.
    void operator()(float* values) const;

private:
    struct Rotation {
        std::vector<float> re, im;
    };
    template <int Points>
    void transform(float* values) const;

    int size_;
    Rotation before_, after_;
};

} // namespace tonvale::aac
