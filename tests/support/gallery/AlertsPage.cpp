/*
 * Shows alert views as plain widgets on the gallery's "alerts" page, without opening a dialog. One
 * helper builds them from a few flags, and the page puts them in rows by kind.
 */
#include "GalleryPage.h"
#include "Widgets/Alert/LQAlertView.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

namespace {

// `ahead` decides the title, the confirm button's text and the place of the picture together: true
// gives the news of an update, false a tip. `cancels` is independent of it.
QWidget* alert(const char* mascot, bool ahead, bool cancels, const QString& message) {
    LQAlertView::Content content;
    content.title = ahead ? "新版本来了" : "温馨提示";
    content.image = LQImageUtils::imageNamed(mascot);
    content.displaysImageAheadTitle = ahead;
    content.confirmTitle = ahead ? "立即更新" : "我知道了";
    content.showsCancelButton = cancels;
    auto* const label = new LQSecondaryLabel(message);
    label->setFont(LQStyle::currentStyle()->F14);
    label->setAlignment(Qt::AlignCenter);
    label->setWordWrap(true);
    auto* const view = new LQAlertView(content, label);
    view->setBorder(1, LQStyle::currentStyle()->CL2);
    view->setCornerRadius(5);
    return view;
}

const GalleryPage alerts("alerts", [](GalleryRows& rows) {
    rows.add("Tips", {alert("common-mascot-sad", false, true, "应版权方要求，该歌曲暂时不能播放"),
                      alert("common-mascot-sad", false, false,
                            "网络好像断开了，请检查网络连接后再试一次。 The network seems to be away.")});
    rows.add("News", {alert("common-mascot-happy", true, true, "新增沉浸式播放器、桌面歌词，修复已知问题")});
});

} // namespace
