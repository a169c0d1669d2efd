#include "BitReader.h"
#include "LayersIAndII.h"
#include "LinearSamples.h"

namespace tonvale::mp3 {

bool kwMP3DecLayerI(const FrameHeader& header, std::span<const uint8_t> frame, SubbandFrame& out) {
    BitReader bits(frame, header.headerLength() * 8);
    const int bound = jointStereoBound(header);

    int sampleBits[2][bandCount] = {};
    for (int band = 0; band < bandCount; ++band) {
        for (int channel = 0; channel < header.channels; ++channel) {
            if (channel == 1 && band >= bound) {
                sampleBits[1][band] = sampleBits[0][band];
                continue;
            }
            const auto allocation = static_cast<int>(bits.read(4));
            if (allocation == 15)
                return false;
            // Allocation 1 means 2 bits and 3 levels, 14 means 15 bits and 32767 levels; no sample
            // is one bit wide.
            sampleBits[channel][band] = allocation > 0 ? allocation + 1 : 0;
        }
    }

    SampleScale scale[2][bandCount];
    for (int band = 0; band < bandCount; ++band) {
        for (int channel = 0; channel < header.channels; ++channel) {
            if (const int width = sampleBits[channel][band])
                scale[channel][band] = SampleScale((1 << width) - 1, static_cast<int>(bits.read(6)));
        }
    }

    out.slots = header.slots();
    for (int slot = 0; slot < out.slots; ++slot) {
        for (int band = 0; band < bandCount; ++band) {
            // Outlives the channel loop: from the bound on, the second channel scales the first
            // one's code with its own factor.
            uint32_t code = 0;
            for (int channel = 0; channel < header.channels; ++channel) {
                const int width = sampleBits[channel][band];
                if (width > 0 && (channel == 0 || band < bound))
                    code = bits.read(width);
                out.sample[channel][band][slot] = width > 0 ? scale[channel][band](code) : 0;
            }
        }
    }
    return true;
}

} // namespace tonvale::mp3
