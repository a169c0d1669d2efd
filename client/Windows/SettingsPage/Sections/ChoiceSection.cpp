/*
 * Shows a setting as a row of radios and stores the one that the user clicks. A radio's id is its
 * index in choices_, which ties button, title and value together. A click writes the setting, and
 * observe() answers the change with configChanged(), which checks the radio; idClicked comes only
 * from the user, so checking doesn't write back.
 */
#include "ChoiceSection.h"

#include "Widgets/Form/LQRadio.h"

template <class T>
ChoiceSection<T>::ChoiceSection(int height, const LQSetting<T>& setting, const QList<Choice>& choices,
                                std::optional<T> otherwise, QWidget* parent)
    : LQSettingComponentView(height, parent), setting_(setting), choices_(choices), otherwise_(otherwise) {
    for (int i = 0; i < int(choices_.size()); ++i) {
        auto* const radio = new LQRadio(choices_[i].title, contentView());
        radio->setGeometry(i * 170, 0, 120, 30);
        radios_.addButton(radio, i);
    }
    connect(&radios_, &QButtonGroup::idClicked, this, [this](int id) { setting_.set(choices_[id].value); });
    ChoiceSection::configChanged();
    observe(setting_);
}

template <class T>
void ChoiceSection<T>::configChanged() {
    const T value = setting_();
    const auto chosen = [&](const T& wanted) {
        return std::ranges::find(choices_, wanted, &Choice::value) - choices_.begin();
    };
    // With the choices 2, 3, 4 and otherwise_ 3, a stored 7 gives index 3, the list's size, and
    // then 1. The setting keeps its 7.
    auto index = chosen(value);
    if (index == choices_.size() && otherwise_)
        index = chosen(*otherwise_);
    radios_.setExclusive(false); // an exclusive group keeps one on
    for (int i = 0; i < int(choices_.size()); ++i) {
        radios_.button(i)->setChecked(i == index);
        // Tab comes to the one that is on; the arrow keys go on from there.
        const bool isStop = i == index || index == choices_.size();
        radios_.button(i)->setFocusPolicy(isStop ? Qt::TabFocus : Qt::NoFocus);
    }
    radios_.setExclusive(true);
}

template <class T>
void ChoiceSection<T>::viewDidChangeStyle() {
    for (int i = 0; i < int(choices_.size()); ++i)
        static_cast<LQRadio*>(radios_.button(i))->setAttributedTitle(makeButtonTitle(choices_[i].title));
}

// The bodies are only here, so a further value type needs a line here and one in the header.
template class ChoiceSection<int>;
template class ChoiceSection<uint>;
