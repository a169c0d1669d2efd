#include "LQPlayerSoundEffectBoostVC.h"

#include "Player/SoundEffect/LQPlayerSoundEffectService.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Slider/LQSlider.h"
#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;

namespace {

using Service = LQPlayerSoundEffectService;

struct Boost {
    const char16_t* title;
    qint32 (Service::*value)() const;
    void (Service::*setValue)(qint32);
};

constexpr Boost boosts[] = {
    {u"超重低音", &Service::bassBoostValue, &Service::setBassBoostValue},
    {u"高音增强", &Service::trebleBoostValue, &Service::setTrebleBoostValue},
    {u"环绕声", &Service::virtualizerBoostValue, &Service::setVirtualizerBoostValue},
};

constexpr int panelWidth = 300;
constexpr int strongest = 1000;

} // namespace

LQPlayerSoundEffectBoostVC::LQPlayerSoundEffectBoostVC(QWidget* parent) : LQView(parent) {
    Service& service = Service::sharedInstance();
    auto* const reset = new LQPrimaryButton(u"重置"_s, this);
    reset->setFont(LQStyle::currentStyle()->F14);
    int top = 20;
    for (const Boost& boost : boosts) {
        const QString title = QString::fromUtf16(boost.title);
        auto* const label = new LQPrimaryLabel(title, this);
        label->setFont(LQStyle::currentStyle()->F14);
        label->setGeometry(20, top, panelWidth - 40, 20);
        auto* const slider = new LQSlider(this);
        slider->setAccessibleName(title);
        slider->setMaxValue(strongest);
        slider->setValue((service.*boost.value)());
        slider->setGeometry(20, top + 25, panelWidth - 70, 25);
        connect(slider, &LQSlider::released, this, [this, &service, boost, slider] {
            (service.*boost.setValue)(qint32(slider->value()));
            emit valueChanged();
        });
        connect(reset, &LQButton::clicked, slider, [&service, boost, slider] {
            (service.*boost.setValue)(0);
            slider->setValue(0);
        });
        top += 60;
    }
    reset->setGeometry((panelWidth - 60) / 2, top + 20, 60, 30);
}
