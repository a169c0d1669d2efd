#include "View/LQLyricItemView.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Which of the two colours are found in a part of the picture.
struct Colors {
    bool plain = false;
    bool highlight = false;
    friend bool operator==(const Colors&, const Colors&) = default;
};

void PrintTo(const Colors& colors, std::ostream* stream) {
    *stream << (colors.plain ? "plain " : "") << (colors.highlight ? "highlight" : "");
}

struct LyricItemViewTest : Test {
    LyricItemViewTest() {
        view.setTextColor(Qt::blue);
        view.setHighlightColor(Qt::red);
        QFont font = view.textFont();
        font.setPixelSize(20);
        view.setTextFont(font);
        view.setBackgroundColor(Qt::black);
    }
    Colors colorsIn(const QRect& part) {
        const QImage image = view.grab(part).toImage();
        Colors found;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x) {
                found.plain |= image.pixelColor(x, y).blue() > 0;
                found.highlight |= image.pixelColor(x, y).red() > 0;
            }
        return found;
    }

    const Colors plain{.plain = true};
    const Colors highlight{.highlight = true};
    LQLyricItemView view;
};

} // namespace

TEST_F(LyricItemViewTest, HighlightsOneLineFromTheLeft) {
    view.resize(400, 40);
    view.setInOneLine(true);
    view.setText(QString(10, u'雨'));
    view.setPercent({.play = 0.5, .tint = 0.5});
    EXPECT_EQ(colorsIn({0, 0, 200, 40}), highlight);
    EXPECT_EQ(colorsIn({200, 0, 200, 40}), plain);
    EXPECT_EQ(colorsIn({0, 0, 100, 40}), Colors()); // the text is in the middle

    // Too long: first its beginning, then its end.
    view.setText(QString(20, u'雨') + QString(20, u' ') + u'雨');
    view.setPercent({.play = 0.4, .tint = 0});
    EXPECT_EQ(colorsIn({380, 0, 20, 40}), plain);
    view.setPercent({.play = 0.5, .tint = 0});
    EXPECT_EQ(colorsIn({340, 0, 30, 40}), Colors());
    EXPECT_EQ(colorsIn({370, 0, 30, 40}), plain);
}

TEST_F(LyricItemViewTest, HighlightsAWrappedTextLineByLine) {
    const QString text(30, u'雨');
    const int height = LQLyricItemView::heightForPreferredWidth(205, 0, text, {}, view.textFont());
    view.resize(205, height);
    view.setTextAlignment(LyricAlignLeft);
    view.setText(text);
    view.setPercent({.play = 0.5, .tint = 0.5});
    const int line = height / 3;
    EXPECT_EQ(colorsIn({0, 0, 205, line}), highlight);
    EXPECT_EQ(colorsIn({0, line, 100, line}), highlight);
    EXPECT_EQ(colorsIn({100, line, 105, line}), plain);
    EXPECT_EQ(colorsIn({0, 2 * line, 205, line}), plain);

    const double withTranslation =
        LQLyricItemView::heightForPreferredWidth(205, 7.5, text, "x", view.textFont());
    EXPECT_EQ(withTranslation, height + 15 + 2 + line);
}
