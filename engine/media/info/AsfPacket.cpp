#include "AsfPacket.h"

#include "ByteOrder.h"

namespace tonvale {
namespace {

// Reads forward; once past the end everything is 0 and `isShort` tells.
class Fields {
public:
    explicit Fields(std::span<const uint8_t> bytes) : rest_(bytes) {}

    uint32_t number(int size) {
        const uint8_t* at = rest_.data();
        return skip(uint32_t(size)) ? littleEndian(at, size) : 0;
    }
    // Two bits tell how many bytes a field takes: 0, 1, 2 or 4.
    uint32_t sized(int code) { return number((code & 3) == 3 ? 4 : code & 3); }
    bool skip(uint32_t size) {
        if (size > rest_.size()) {
            isShort_ = true;
            rest_ = {};
            return false;
        }
        rest_ = rest_.subspan(size);
        return true;
    }
    bool isShort() const { return isShort_; }

private:
    std::span<const uint8_t> rest_;
    bool isShort_ = false;
};

} // namespace

std::optional<int64_t> asfPresentationTime(std::span<const uint8_t> packet, uint32_t streamNumber) {
    Fields fields(packet);
    uint32_t lengthTypes = fields.number(1);
    if (lengthTypes & 0x80) { // error correction data stands in front
        fields.skip(lengthTypes & 0x0f);
        lengthTypes = fields.number(1);
    }
    const uint32_t propertyTypes = fields.number(1);
    fields.sized(int(lengthTypes >> 5)); // packet length
    fields.sized(int(lengthTypes >> 1)); // sequence
    fields.sized(int(lengthTypes >> 3)); // padding
    const uint32_t sendTime = fields.number(4);
    fields.skip(2); // duration
    const bool isMultiple = lengthTypes & 1;
    const uint32_t payloads = isMultiple ? fields.number(1) : 1;

    // A payload that continues an object has that object's time, which is earlier than the
    // first sound a decoder can make of this packet: one that starts an object goes before.
    std::optional<int64_t> continued;
    for (uint32_t i = 0; i < (isMultiple ? payloads & 0x3f : 1) && !fields.isShort(); ++i) {
        const uint32_t stream = fields.number(1) & 0x7f;
        fields.sized(int(propertyTypes >> 4)); // media object number
        const uint32_t offset = fields.sized(int(propertyTypes >> 2));
        const uint32_t replicated = fields.sized(int(propertyTypes));
        int64_t time = sendTime;
        bool starts = offset == 0;
        if (replicated >= 8) {
            fields.skip(4); // object size
            time = fields.number(4);
            fields.skip(replicated - 8);
        } else {
            if (replicated == 1) { // compressed payloads: the offset field holds the time
                time = offset;
                starts = true;
            }
            fields.skip(replicated);
        }
        if (fields.isShort())
            break;
        if (stream == streamNumber) {
            if (starts)
                return time;
            if (!continued)
                continued = time;
        }
        if (isMultiple)
            fields.skip(fields.sized(int(payloads >> 6)));
    }
    return continued;
}

} // namespace tonvale
