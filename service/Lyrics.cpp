#include "Lyrics.h"

#include "Catalogue.h"

#include <array>
#include <cstdio>

namespace service {
namespace {

constexpr int instrumental = 1022, busy = 1012;
constexpr int lineLength = 4; // seconds: two bars

struct Line {
    const char *words, *translation;
};

constexpr std::array<Line, 9> lines{{{"雨停在站牌下面", "The rain has stopped beneath the sign"},
                                     {"我把伞借给了风", "I lent my umbrella to the wind"},
                                     {"灯一盏一盏醒来", "One by one the lamps wake up"},
                                     {"信还在口袋里走", "The letter still walks in my pocket"},
                                     {"渡口没有人说话", "At the ferry nobody speaks"},
                                     {"水替我们回答了", "The water has answered for us"},
                                     {"山把名字还回来", "The hills give back the name"},
                                     {"猫在等末班的车", "A cat waits for the last train"},
                                     {"走吧天就要亮了", "Let's go, the day is near"}}};

std::string formatted(const char* format, int first, int second = 0) {
    std::array<char, 32> text{};
    std::snprintf(text.data(), text.size(), format, first, second);
    return text.data();
}

// Each character its share of the line.
std::string timedWords(const std::string& words) {
    constexpr int bytes = 3; // of one in UTF-8
    std::string timed;
    for (size_t at = 0; at < words.size(); at += bytes)
        timed += formatted("<%d>", int(lineLength * 1000 * bytes / words.size())) + words.substr(at, bytes);
    return timed;
}

} // namespace

int lyricType(int songId) {
    static constexpr std::array types{3, 2, 7, 4, 1};
    return songId == instrumental ? 0 : songId == busy ? 2 : types[size_t(songId) % types.size()];
}

std::string lyric(int songId) {
    const Song* const song = find(songs(), songId);
    const int type = lyricType(songId);
    if (!song || type == 0)
        return {};
    if (songId == busy)
        return "<html>\n<head>\n<title>503</title>\n</head>\n<body>\n<p>Too busy.</p>\n</body>\n</html>\n";
    std::string text = type == 1 ? "" : "[ti:" + std::string(song->name) + "]\n";
    for (int second = lineLength; second < song->seconds - lineLength; second += lineLength) {
        const Line& line = lines[size_t(songId + second / lineLength) % lines.size()];
        if (type != 1)
            text += formatted("[%02d:%02d.00]", second / 60, second % 60);
        text += type == 3 || type == 7 ? timedWords(line.words) : line.words;
        text += '\n';
        if (type == 4 || type == 7)
            text += std::string("[x-trans]") + line.translation + '\n';
    }
    return text;
}

} // namespace service
