/*
 * Splits one ASF data packet into the payloads of a single stream. Fields walks through the bytes
 * and remembers a read past the end, so the parser can read several fields and check once.
 * asfPayloads reads the packet header, cuts off the padding and then goes through the payloads,
 * leaving those with several small objects to addCompressed. The results point into the packet,
 * which must outlive them.
 */
#include "AsfPacket.h"

#include "ByteOrder.h"

namespace tonvale {
namespace {

// Reads forward; once past the end everything is 0 and `isShort` tells.
class Fields {
public:
    explicit Fields(std::span<const uint8_t> bytes) : rest_(bytes) {}

    uint32_t number(int size) { return littleEndian(take(static_cast<uint32_t>(size)).data(), size); }
    // Two bits tell how many bytes a field takes: 0, 1, 2 or 4.
    uint32_t sized(uint32_t code) { return number((code & 3) == 3 ? 4 : static_cast<int>(code & 3)); }
    std::span<const uint8_t> take(uint32_t size) {
        // number reads up to 4 bytes at this address even though the span is empty, so a missing
        // field becomes 0.
        static constexpr uint8_t nothing[4] = {};
        if (size > rest_.size()) {
            isShort_ = true;
            rest_ = {};
            return {nothing, 0};
        }
        const auto taken = rest_.first(size);
        rest_ = rest_.subspan(size);
        return taken;
    }
    uint32_t left() const { return static_cast<uint32_t>(rest_.size()); }
    void shorten(uint32_t size) {
        isShort_ |= size > rest_.size();
        rest_ = isShort_ ? rest_.first(0) : rest_.first(rest_.size() - size);
    }
    bool isShort() const { return isShort_; }

private:
    std::span<const uint8_t> rest_;
    bool isShort_ = false;
};

// Several small objects in one payload, each behind a byte with its length.
void addCompressed(std::vector<AsfPayload>& payloads, uint32_t timeMs, uint32_t timeStep,
                   std::span<const uint8_t> data) {
    // Bytes 2, a, b, 1, c at time 100 with step 40 give a, b at 100 and c at 140. An object that
    // is cut off is dropped; those before it stay.
    Fields fields(data);
    while (fields.left() > 0) {
        const auto object = fields.take(fields.number(1));
        if (fields.isShort())
            return;
        payloads.push_back({0, timeMs, object});
        timeMs += timeStep;
    }
}

} // namespace

std::vector<AsfPayload> asfPayloads(std::span<const uint8_t> packet, uint32_t streamNumber) {
    std::vector<AsfPayload> payloads;
    Fields fields(packet);
    uint32_t lengthTypes = fields.number(1);
    if (lengthTypes & 0x80) { // error correction data stands in front
        // 0x82 means two bytes to skip, after which the real length types follow.
        fields.take(lengthTypes & 0x0f);
        lengthTypes = fields.number(1);
    }
    const uint32_t propertyTypes = fields.number(1);
    // sized looks at the lowest two bits only, so the shifts need no mask.
    const uint32_t packetLength = fields.sized(lengthTypes >> 5);
    fields.sized(lengthTypes >> 1); // sequence
    const uint32_t padding = fields.sized(lengthTypes >> 3);
    const uint32_t sendTime = fields.number(4);
    fields.take(2); // duration
    if (packetLength > packet.size())
        return payloads;
    const auto size = static_cast<uint32_t>(packet.size());
    // Must come before the payloads, since a single one takes all that is left. With 3200 bytes, a
    // packet length of 3000 and padding 50, the last 250 go; length 0 stands for the whole packet.
    fields.shorten(padding + (packetLength > 0 ? size - packetLength : 0));

    const bool isMultiple = lengthTypes & 1;
    const uint32_t countAndType = isMultiple ? fields.number(1) : 1;
    // 0x82 means two payloads, each with a data length of 2 bytes.
    for (uint32_t left = isMultiple ? countAndType & 0x3f : 1; left > 0; --left) {
        const uint32_t stream = fields.number(1) & 0x7f;
        fields.sized(propertyTypes >> 4); // media object number
        const uint32_t offset = fields.sized(propertyTypes >> 2);
        const auto replicated = fields.take(fields.sized(propertyTypes));
        const auto data = fields.take(isMultiple ? fields.sized(countAndType >> 6) : fields.left());
        if (fields.isShort())
            break;
        // Skipped only here, because its fields must be read to reach the next payload.
        if (stream != streamNumber)
            continue;
        // A single replicated byte marks compressed payloads and is the time step between their
        // objects. Otherwise bytes 4 to 7 hold the time, and the packet's send time stands in when
        // there are fewer than 8.
        if (replicated.size() == 1) // the offset field holds the time
            addCompressed(payloads, offset, replicated[0], data);
        else // first the object's size, then its time
            payloads.push_back(
                {offset, replicated.size() >= 8 ? littleEndian(&replicated[4], 4) : sendTime, data});
    }
    return payloads;
}

} // namespace tonvale
