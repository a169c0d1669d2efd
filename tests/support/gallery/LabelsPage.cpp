/*
 * Shows text on the gallery's "labels" page: sizes and weights, primary and secondary colours,
 * links in their states, text that doesn't fit, and formatted text. Where a row is about room, its
 * labels get a fixed size; the others keep their natural one.
 */
#include "GalleryPage.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

namespace {

// The style goes in by name, so a misspelt one is not noticed when compiling.
LQLabel* styled(const QString& style, const QString& text) {
    auto* const label = new LQPrimaryLabel(text);
    label->setTextStyle(style);
    return label;
}

const GalleryPage labels("labels", [](GalleryRows& rows) {
    rows.add("Light",
             {styled("F10", "十点 Ten"), styled("F12", "十二点 Twelve"), styled("F14", "十四点 Fourteen"),
              styled("F16", "十六点 Sixteen"), styled("F18", "十八点 Eighteen"), styled("F24", "二十四")});
    rows.add("Semibold, bold",
             {styled("FSB14", "半粗体 Semibold"), styled("FSB16", "半粗体 Semibold"),
              styled("FB16", "粗体 Bold"), styled("FB24", "粗体 Bold"), styled("FB36", "发现")});
    rows.add("Primary, secondary",
             {new LQPrimaryLabel("窗外第九盏灯 Ninth Lamp"), new LQSecondaryLabel("沈未晴舟 · 夜车慢慢开")});
    // Some links come twice, plain and hovered, so the change can be seen side by side. The last
    // one has the keyboard.
    rows.add("Links",
             {new LQPrimaryLinkLabel("歌手 Artist"), hovered(new LQPrimaryLinkLabel("歌手 Artist")),
              new LQSecondaryLinkLabel("专辑 Album"), new LQTertiaryLinkLabel("忘记密码？"),
              hovered(new LQTertiaryLinkLabel("忘记密码？")), focused(new LQTertiaryLinkLabel("服务条款"))});
    // One text with spaces and one without, both wider than their labels.
    rows.add("Cut", {sized(160, 20, new LQPrimaryLabel("A very long song title that will not fit")),
                     sized(120, 20, new LQPrimaryLabel("很长很长的歌曲名称放不下怎么办"))});
    auto* const wrapped =
        new LQSecondaryLabel("当前歌曲因版权原因暂不能播放。This text is longer than its lines and ends "
                             "in the middle of a sentence that nobody will ever read to its end.");
    wrapped->setWordWrap(true);
    // 40 pixels hold fewer lines than the text takes at a width of 300, so its end has to be cut.
    rows.add("Wrapped", {sized(300, 40, wrapped)});
    auto* const found = new LQPrimaryLabel;
    // Colours the first 4 characters, which are the artist "沈未晴舟"; the rest keeps the label's
    // colour.
    found->setAttributedStringValue(
        LQAttributedString("沈未晴舟 — 松针电报").addColor(LQStyle::currentStyle()->CA0, 0, 4));
    auto* const centred = new LQPrimaryLabel("居中 centred");
    centred->setAlignment(Qt::AlignCenter);
    // Makes the label's edges visible, without which the centring couldn't be judged.
    centred->setBackgroundColor(LQStyle::currentStyle()->CC3);
    rows.add("Formats, alignment", {found, sized(180, 28, centred)});
});

} // namespace
