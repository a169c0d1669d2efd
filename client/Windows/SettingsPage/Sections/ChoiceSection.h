#pragma once

#include "SettingsPage/LQSettingComponentView.h"

#include <QButtonGroup>

// One value of several, side by side.
template <class T>
class ChoiceSection : public LQSettingComponentView {
public:
    struct Choice {
        QString title;
        T value;
    };

    // `otherwise` is shown for a value that no choice stands for; without it none is.
    ChoiceSection(int height, const LQSetting<T>& setting, const QList<Choice>& choices,
                  std::optional<T> otherwise = {}, QWidget* parent = nullptr);

    void viewDidChangeStyle() override;

protected:
    void configChanged() override;

private:
    const LQSetting<T>& setting_;
    const QList<Choice> choices_;
    const std::optional<T> otherwise_;
    QButtonGroup radios_; // by the index of their choice
};

extern template class ChoiceSection<int>;
extern template class ChoiceSection<uint>;
