#include "LQPlayerSoundEffectVC.h"

#include "LQPlayerSoundEffectBoostVC.h"
#include "LQPlayerSoundEffectSelectionsVC.h"
#include "Player/SoundEffect/LQPlayerSoundEffectService.h"
#include "ToggleSwitch.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Menu/LQSegmentedControl.h"
#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;

namespace {

LQPlayerSoundEffectService& service() {
    return LQPlayerSoundEffectService::sharedInstance();
}

const QString none = u"无"_s;

} // namespace

LQPlayerSoundEffectVC::LQPlayerSoundEffectVC(QWidget* parent)
    : LQView(parent), brandLabel_(new LQPrimaryLabel(u"音效设置"_s, this)),
      effectSwitch_(new ToggleSwitch(this)), segmentedControl_(new LQSegmentedControl(this)),
      reverbVC_(new LQPlayerSoundEffectSelectionsVC(this)), eqVC_(new LQPlayerSoundEffectSelectionsVC(this)) {
    auto* const boost = new LQPlayerSoundEffectBoostVC(this);
    boostVC_ = boost;
    resize(sizeHint());
    brandLabel_->setGeometry(20, 20, 200, 30);
    effectSwitch_->setGeometry(width() - 60, 24, 40, 22);
    effectSwitch_->setAccessibleName(u"音效"_s);
    effectSwitch_->setChecked(service().isOpen());
    connect(effectSwitch_, &QAbstractButton::clicked, this, [](bool on) { service().setOpen(on); });
    // Also when another view switches them.
    connect(&service(), &LQPlayerSoundEffectService::openChanged, effectSwitch_,
            &QAbstractButton::setChecked);

    for (const QString& title : {u"环境音效"_s, u"均衡器"_s, u"增强"_s})
        segmentedControl_->addTab(title);
    segmentedControl_->setGeometry(8, 65, 260, 26);
    for (QWidget* const view : std::initializer_list<QWidget*>{reverbVC_, eqVC_, boostVC_})
        view->setGeometry(0, 96, width(), height() - 96);
    connect(segmentedControl_, &QTabBar::currentChanged, this, &LQPlayerSoundEffectVC::showSegment);
    showSegment(0);

    reverbVC_->bindSelectionTitles(LQPlayerSoundEffectService::reverbNames(), service().reverbType());
    reverbVC_->setOnSelectBlock([this](const QString&, int index) {
        service().setReverbType(index);
        if (index != 0)
            switchOn();
    });
    const QStringList& presets = LQPlayerSoundEffectService::avaliableEqualizerNames();
    eqVC_->bindSelectionTitles(presets, presets.indexOf(service().equlizerName()));
    eqVC_->setOnSelectBlock([this](const QString& title, int) {
        service().setEqulizerName(title);
        if (title != none)
            switchOn();
    });
    connect(boost, &LQPlayerSoundEffectBoostVC::valueChanged, this, &LQPlayerSoundEffectVC::switchOn);
}

void LQPlayerSoundEffectVC::switchOn() {
    service().setOpen(true);
}

void LQPlayerSoundEffectVC::showSegment(int index) {
    reverbVC_->setVisible(index == 0);
    eqVC_->setVisible(index == 1);
    boostVC_->setVisible(index == 2);
}

void LQPlayerSoundEffectVC::viewDidChangeStyle() {
    const auto style = LQStyle::currentStyle();
    brandLabel_->setFont(style->F24);
    segmentedControl_->setTitleTextAttributes({style->F14, style->CB1});
    segmentedControl_->setHoverTitleTextAttributes({style->F14, style->CB0});
    segmentedControl_->setSelectedTitleTextAttributes({style->FSB14, style->CA0});
}

void LQPlayerSoundEffectVC::showEvent(QShowEvent* event) {
    LQView::showEvent(event);
    reverbVC_->focusOnSelected();
    eqVC_->focusOnSelected();
}
