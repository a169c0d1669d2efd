#pragma once

#include "MediaSource.h"

#include <gtest/gtest.h>

namespace tonvale {

inline std::unique_ptr<MediaSource> openSource(const std::string& address) {
    auto opened = MediaSource::open({address, {}}, nullptr, {});
    if (auto* failure = std::get_if<MediaFailure>(&opened)) {
        ADD_FAILURE() << address << ": " << failure->code;
        return nullptr;
    }
    return std::move(std::get<std::unique_ptr<MediaSource>>(opened));
}

inline int32_t openingCode(const std::string& address) {
    auto opened = MediaSource::open({address, {}}, nullptr, {});
    const auto* failure = std::get_if<MediaFailure>(&opened);
    return failure ? failure->code : 0;
}

inline std::vector<MediaFrame> readToEnd(MediaSource& source) {
    std::vector<MediaFrame> frames;
    MediaFrame frame;
    int32_t code;
    while ((code = source.read(frame)) == 0)
        frames.push_back(frame);
    EXPECT_EQ(code, source_result::ended);
    return frames;
}

} // namespace tonvale
