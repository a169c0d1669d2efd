/*
 * Lets the user pick alignment, size, colour and font of the desktop lyric, and shows a sample in
 * that look. The pop-ups share one path: a pick goes through addPopUp()'s handler to a function
 * that stores the value, then a notification is posted and configChanged() reads the settings back
 * into the buttons and the preview. The settings hold the truth; the buttons only mirror them, so
 * a refused pick falls back by itself. Pop-up entries and choice lists are tied by index alone.
 */
#include "LQSettingLyricConfigView.h"

#include "Base/Core/LQLogFactory.h"
#include "Lyrics/Desktop/DesktopLyricGeometry.h"
#include "Lyrics/Desktop/LQLyric.h"
#include "Lyrics/View/LQLyricItemView.h"
#include "Lyrics/View/LyricFont.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Menu/LQPopUpButton.h"
#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;
using namespace DesktopLyricGeometry;
using Config = LQGlobalConfiguration;

namespace {

template <class Value>
struct Choice {
    QString title;
    Value value;
};

const QList<Choice<uint>> alignments{
    {u"居中"_s, LyricAlignCenter}, {u"居左"_s, LyricAlignLeft}, {u"居右"_s, LyricAlignRight}};

// The numbers are 0xRRGGBB; a QColor made from one is opaque, and select() compares it whole with
// the stored colour.
const QList<Choice<QColor>> colors{{u"Pelora橙"_s, 0xFF410F}, {u"Pelora红"_s, 0xE50144},
                                   {u"清新绿"_s, 0x2ABA72},   {u"桔梗紫"_s, 0xBF38B1},
                                   {u"琉璃蓝"_s, 0x3B9DEF},   {u"深空灰"_s, 0x4A4A4A}};

const QList<Choice<QString>> fonts{{u"苹方-常规"_s, u"PingVaroSC-Regular"_s},
                                   {u"苹方-细体"_s, u"PingVaroSC-Light"_s},
                                   {u"苹方-粗体"_s, u"PingVaroSC-Semibold"_s},
                                   {u"微软雅黑-常规"_s, u"MicrosoftYaHei"_s},
                                   {u"娃娃体-常规"_s, u"DFWaWaSC-W5"_s},
                                   {u"手札体-常规"_s, u"HannotateSC-W5"_s},
                                   {u"翩翩体-常规"_s, u"HanziPenSC-W3"_s},
                                   {u"宋体-常规"_s, u"STSongti-SC-Regular"_s},
                                   {u"圆体-常规"_s, u"STYuanti-SC-Regular"_s},
                                   {u"魏碑-粗体"_s, u"WeibeiSC-Bold"_s},
                                   {u"华文隶书-常规"_s, u"STLiti"_s},
                                   {u"华文行楷-常规"_s, u"STXingkai"_s},
                                   {u"华文行楷-细体"_s, u"STXingkaiSC-Light"_s},
                                   {u"黑体-常规"_s, u"STHeitiSC-Medium"_s}};

// Built anew at each call, always with the same entries, so an index from one list is valid in
// another. maxFontSize is among them only if the steps hit it exactly.
QList<Choice<uint>> fontSizes() {
    QList<Choice<uint>> sizes;
    for (int size = minFontSize; size <= maxFontSize; size += fontSizeGap)
        sizes.append({QString::number(size), uint(size)});
    return sizes;
}

// Keeps the order of the choices: the index of a title in the pop-up is the index of its value.
template <class Value>
QStringList titlesOf(const QList<Choice<Value>>& choices) {
    QStringList titles;
    for (const auto& choice : choices)
        titles << choice.title;
    return titles;
}

// A value that isn't among the choices leaves the button as it is.
template <class Value>
void select(LQPopUpButton* popUp, const QList<Choice<Value>>& choices, const Value& value) {
    const auto found = std::ranges::find(choices, value, &Choice<Value>::value);
    if (found != choices.end())
        popUp->setCurrentIndex(int(found - choices.begin()));
}

// Makes the function that a pop-up calls with the picked index. It captures by copy, so a
// temporary list such as that of fontSizes() may be passed.
template <class Value, class Setter>
auto storing(const QList<Choice<Value>>& choices, Setter set) {
    return [=](int index) {
        set(choices[index].value);
        return true;
    };
}

constexpr int rowHeight = 52;
constexpr int secondColumn = 212;
constexpr int previewWidth = 368; // wider for a large text

} // namespace

LQSettingLyricConfigView::LQSettingLyricConfigView(QWidget* parent)
    : LQSettingComponentView(232, parent),
      alignment_(addPopUp(u"对齐"_s, {0, 8}, titlesOf(alignments),
                          storing(alignments, Config::setDesktopLyricAlignment))),
      fontSize_(addPopUp(u"字号"_s, {secondColumn, 8}, titlesOf(fontSizes()),
                         storing(fontSizes(), Config::setDesktopLyricFontSize))),
      fontColor_(addPopUp(u"颜色"_s, {0, 8 + rowHeight}, titlesOf(colors),
                          storing(colors, Config::setDesktopLyricFontColor))),
      fontName_(addPopUp(u"字体"_s, {secondColumn, 8 + rowHeight}, titlesOf(fonts),
                         [store = storing(fonts, Config::setDesktopLyricFontName)](int index) {
                             // A font that can't be found isn't stored. The false answer also
                             // holds back the notification, and the button returns to the font
                             // that is set.
                             const bool isInstalled = LyricFont::find(fonts[index].value, 20).has_value();
                             return isInstalled && store(index);
                         })),
      previewContainer_(new LQView(contentView())), preview_(new LQLabel(previewContainer_)) {
    previewContainer_->move(0, 112);
    // Comes before the observe() calls, so this write doesn't run configChanged() here; the call
    // at the end shows its result. With a step of 4, for instance, a stored 31 would become 30, as
    // 31 % 4 is 3.
    if (Config::desktopLyricFontSize() % fontSizeGap != 0)
        Config::setDesktopLyricFontSize(30);
    observe(Config::desktopLyricAlignment);
    observe(Config::desktopLyricFontSize);
    observe(Config::desktopLyricFontColor);
    observe(Config::desktopLyricFontName);
    configChanged();
}

LQPopUpButton* LQSettingLyricConfigView::addPopUp(const QString& name, QPoint position,
                                                  const QStringList& titles,
                                                  std::function<bool(int index)> choose) {
    auto* const label = new LQSecondaryLabel(name, contentView());
    label->setFont(LQStyle::currentStyle()->F14);
    label->setGeometry(position.x(), position.y(), 36, 32);
    auto* const popUp = new LQPopUpButton(contentView());
    popUp->setAccessibleName(name);
    popUp->addItems(titles);
    popUp->setGeometry(position.x() + 36, position.y(), 120, 32);
    // activated comes only from a pick by the user, also of the entry that is already on. The
    // setCurrentIndex() in select() doesn't raise it, so showing a setting never stores it again.
    connect(popUp, &QComboBox::activated, this, [this, titles, choose = std::move(choose)](int index) {
        LQLog(u"Default"_s, u"设置改变:"_s + titles[index]);
        // The value is stored before the notification goes out, so whoever reads the settings on
        // it finds the new one.
        if (choose(index))
            platform::NotificationCenter::defaultCenter().post(LQLyricStyleDidChangeNotification);
        configChanged(); // shows again what holds
    });
    return popUp;
}

void LQSettingLyricConfigView::configChanged() {
    select(alignment_, alignments, Config::desktopLyricAlignment());
    select(fontSize_, fontSizes(), Config::desktopLyricFontSize());
    select(fontColor_, colors, Config::desktopLyricFontColor());
    select(fontName_, fonts, Config::desktopLyricFontName());
    updatePreview();
}

void LQSettingLyricConfigView::updatePreview() {
    const QString name = u"Pelora音乐·"_s;
    preview_->setFont(LyricFont::named(Config::desktopLyricFontName(), int(Config::desktopLyricFontSize())));
    preview_->setTextColor(LQStyle::currentStyle()->CB1);
    // Only the name, the first 9 characters, gets the lyric's colour; the words after it keep the
    // style's text colour.
    preview_->setAttributedStringValue(LQAttributedString(name + u"听见每一首歌"_s)
                                           .addColor(Config::desktopLyricFontColor(), 0, int(name.size())));
    // The 16 are the margins of 8 on both sides. A text 300 wide leaves the container at 368, one
    // 500 wide makes it 516, so the label fits between the margins.
    previewContainer_->resize(std::max(previewWidth, preview_->sizeHint().width() + 16), 71);
    const QRect room = previewContainer_->rect().adjusted(8, 0, -8, 0);
    QRect place({}, preview_->sizeHint());
    // Centres both ways; the branches below then move it only sideways. A text 300 wide in a
    // container of 368 starts at 34 when centred, at 8 on the left and at 60 on the right. An
    // unknown alignment stays centred.
    place.moveCenter(room.center());
    const uint alignment = Config::desktopLyricAlignment();
    if (alignment == LyricAlignLeft)
        place.moveLeft(room.left());
    else if (alignment == LyricAlignRight)
        place.moveRight(room.right());
    preview_->setGeometry(place);
}

void LQSettingLyricConfigView::viewDidChangeStyle() {
    // The preview is drawn again too, because its text colour was taken from the style that held
    // before.
    previewContainer_->setBackgroundColor(LQStyle::currentStyle()->CC4);
    updatePreview();
}
