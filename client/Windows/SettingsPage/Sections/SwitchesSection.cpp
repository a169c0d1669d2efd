/*
 * Ties check boxes to on/off settings, a box and its switch having the same index in boxes_ and
 * switches_. A click stores the value and then runs the switch's follow-up; a change made
 * elsewhere only updates the boxes.
 */
#include "SwitchesSection.h"

#include "Widgets/Form/LQRadio.h"

SwitchesSection::SwitchesSection(int height, const QList<Switch>& switches, QWidget* parent)
    : LQSettingComponentView(height, parent), switches_(switches) {
    int x = 0;
    for (const Switch& one : switches_) {
        auto* const box = new LQCheckBox(one.title, contentView());
        box->setGeometry(x, 0, one.width, 30);
        x += one.width + 20;
        // The captured reference stays good because switches_ is const and never moves its
        // elements.
        connect(box, &LQCheckBox::clicked, this, [&one](bool on) {
            one.setting.set(on);
            if (one.afterwards)
                one.afterwards();
        });
        boxes_ << box;
        observe(one.setting);
    }
    SwitchesSection::configChanged();
}

void SwitchesSection::configChanged() {
    for (qsizetype i = 0; i < boxes_.size(); ++i)
        boxes_[i]->setChecked(switches_[i].setting());
}

void SwitchesSection::viewDidChangeStyle() {
    for (qsizetype i = 0; i < boxes_.size(); ++i)
        boxes_[i]->setAttributedTitle(makeButtonTitle(switches_[i].title));
}
