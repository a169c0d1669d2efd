/*
 * Builds the settings page once, in the constructor, as a column of fixed size. Sections are bound
 * to their settings when they are created; add() then parents a section, titles it and places it
 * under the one before. bottom_ carries the lower edge from one add() to the next, so the order of
 * the calls is the order on the page.
 */
#include "LQSettingDocumentView.h"

#include "About/LQSettingAboutPeloraView.h"
#include "Base/Core/LQLogFactory.h"
#include "Desktop/MenuBar/LQTraySupport.h"
#include "Desktop/SleepPrevention.h"
#include "HotKeys/LQSettingKeyEquivalentView.h"
#include "Sections/ChoiceSection.h"
#include "Sections/LQSettingLyricConfigView.h"
#include "Sections/SwitchesSection.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int titleTop = 18, titleHeight = 32;
constexpr int sectionGap = 40;
constexpr int roomAtEnd = 65;

} // namespace

// bottom_ starts at 18 + 32 + 20 - 40 = 30: add() puts sectionGap before a section, so the first
// one lands at 70, 20 below the title.
LQSettingDocumentView::LQSettingDocumentView(LQKeyEquivalentManager& hotKeys, QWidget* parent)
    : QWidget(parent), bottom_(titleTop + titleHeight + 20 - sectionGap) {
    auto* const title = new LQPrimaryLabel(u"设置"_s, this);
    title->setFont(LQStyle::currentStyle()->FB30);
    title->setGeometry(40, titleTop, LQSettingComponentView::width - 40, titleHeight);

    using Settings = LQGlobalConfiguration;
    const auto rebuildTray = [] { LQTraySupport::sharedInstance().rebuildTrayViewIfNeed(); };
    add(u"在线听歌/下载音质"_s,
        new ChoiceSection<int>(70, Settings::songListeningQuality,
                               {{u" 标准品质"_s, 2}, {u" 高品质 (HQ)"_s, 3}, {u" 无损品质 (SQ)"_s, 4}}, 3));
    Settings::songListeningQuality.observe(
        this, [](int quality) { LQLog(u"Default"_s, u"当前音质:%1"_s.arg(quality)); });
    add(u"系统协同"_s,
        new SwitchesSection(72, {{u" 播放下一首时弹出系统通知"_s, 200, Settings::noticeOnPlay},
                                 {u" 菜单栏显示歌词"_s, 130, Settings::enableTrayLyric, rebuildTray},
                                 {u" 菜单栏播放控制"_s, 200, Settings::enableTrayPlayback, rebuildTray}}));
    add(u"快捷键"_s, new LQSettingKeyEquivalentView(hotKeys));
    add(u"播放设置"_s,
        new SwitchesSection(72, {{u" 播放歌曲时系统不自动休眠"_s, 200, Settings::preventSleepWhenPlaying,
                                  [] { SleepPrevention::checkStatusForSleep(); }},
                                 {u" 拔出耳机暂停播放"_s, 200, Settings::enablePauseWhenHeadphoneOut}}));
    add(u"桌面歌词"_s, new LQSettingLyricConfigView);
    add(u"关闭窗口时"_s, new ChoiceSection<uint>(74, Settings::closeFeature,
                                                 {{u" 最小化窗口"_s, 1}, {u" 退出Pelora音乐"_s, 2}}));
    // Held by its own type, since add() sees only the base class, which has no such signal.
    auto* const about = new LQSettingAboutPeloraView;
    connect(about, &LQSettingAboutPeloraView::updateCheckRequested, this,
            &LQSettingDocumentView::updateCheckRequested);
    add(u"关于Pelora"_s, about);
    // Has to follow the last add(), when bottom_ is final.
    setFixedSize(LQSettingComponentView::width, bottom_ + roomAtEnd);
}

void LQSettingDocumentView::add(const QString& title, LQSettingComponentView* section) {
    section->setParent(this);
    section->setTitle(title);
    section->move(0, bottom_ + sectionGap);
    // The overhang isn't counted: a section at 70 that takes 70 ends at 140, and the next one
    // starts at 180.
    bottom_ = section->y() + section->sectionHeight();
}
