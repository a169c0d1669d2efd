/*
 * Fills a buffer by repeated reads; the end and a failure both show only as a short count.
 */
#include "DataReader.h"

namespace tonvale {

int32_t readFully(DataReader& reader, int64_t position, uint8_t* target, int32_t size) {
    int32_t had = 0;
    while (had < size) {
        const int32_t count = reader.readAt(position + had, target + had, size - had);
        if (count <= 0)
            break;
        had += count;
    }
    return had;
}

} // namespace tonvale
