/*
 * Turns a font name from the settings into a QFont. find starts from the client's own font at the
 * asked size, then changes just the weight for the client's own names, or family and weight for
 * names in the table of faces. named adds a fallback for names that find has nothing for.
 */
#include "LyricFont.h"

#include "Widgets/Style/LQStyle.h"

#include <QFontDatabase>

using namespace Qt::StringLiterals;

namespace {

struct Face {
    QLatin1StringView name;
    QLatin1StringView family;
    QFont::Weight weight = QFont::Normal;
};

// Several rows for one name: the first family that is there.
constexpr Face faces[] = {
    {"MicrosoftYaHei"_L1, "Microsoft YaHei"_L1},
    {"DFWaWaSC-W5"_L1, "Wawati SC"_L1},
    {"HannotateSC-W5"_L1, "Hannotate SC"_L1},
    {"HanziPenSC-W3"_L1, "HanziPen SC"_L1},
    {"STSongti-SC-Regular"_L1, "Songti SC"_L1},
    {"STSongti-SC-Regular"_L1, "Noto Serif CJK SC"_L1},
    {"STYuanti-SC-Regular"_L1, "Yuanti SC"_L1},
    {"WeibeiSC-Bold"_L1, "Weibei SC"_L1, QFont::Bold},
    {"STLiti"_L1, "STLiti"_L1},
    {"STXingkai"_L1, "STXingkai"_L1},
    {"STXingkaiSC-Light"_L1, "Xingkai SC"_L1, QFont::Light},
    {"STHeitiSC-Medium"_L1, "Heiti SC"_L1, QFont::Medium},
    {"STHeitiSC-Medium"_L1, "Noto Sans CJK SC"_L1, QFont::Medium},
};

// The client's own family, in the weight that the name ends in.
std::optional<QFont::Weight> ownWeight(const QString& name) {
    static constexpr std::pair<QLatin1StringView, QFont::Weight> weights[] = {
        {"PingVaroSC-Regular"_L1, QFont::Normal},
        {"PingVaroSC-Medium"_L1, QFont::Medium},
        {"PingVaroSC-Light"_L1, QFont::Light},
        {"PingVaroSC-Semibold"_L1, QFont::DemiBold}};
    for (const auto& [known, weight] : weights)
        if (name == known)
            return weight;
    return {};
}

} // namespace

std::optional<QFont> LyricFont::find(const QString& name, int pixels) {
    QFont font = LQStyle::fontWithSize(pixels);
    if (const auto weight = ownWeight(name)) {
        font.setWeight(*weight);
        return font;
    }
    // The order of rows is the order of preference: for STHeitiSC-Medium without Heiti SC but with
    // Noto Sans CJK SC, the first row is skipped and the second gives its family at medium weight.
    // A name in no row gives nothing.
    for (const Face& face : faces) {
        if (name != face.name || !QFontDatabase::hasFamily(face.family))
            continue;
        font.setFamily(face.family);
        font.setWeight(face.weight);
        return font;
    }
    return {};
}

// The fallback is worked out on each call, needed or not, and dereferenced unchecked:
// PingVaroSC-Regular must stay among the names that ownWeight knows.
QFont LyricFont::named(const QString& name, int pixels) {
    return find(name, pixels).value_or(*find(u"PingVaroSC-Regular"_s, pixels));
}
