#pragma once

#include "SettingsPage/LQSettingComponentView.h"

class LQPopUpButton;
class LQView;

// How the desktop lyric looks: four choices and what comes of them.
class LQSettingLyricConfigView : public LQSettingComponentView {
    Q_OBJECT
public:
    explicit LQSettingLyricConfigView(QWidget* parent = nullptr);

    void viewDidChangeStyle() override;

protected:
    void configChanged() override;

private:
    // With its label to the left. `choose` stores what stands at the index, or
    // answers false.
    LQPopUpButton* addPopUp(const QString& name, QPoint position, const QStringList& titles,
                            std::function<bool(int index)> choose);
    void updatePreview();

    LQPopUpButton* alignment_;
    LQPopUpButton* fontSize_;
    LQPopUpButton* fontColor_;
    LQPopUpButton* fontName_;
    LQView* previewContainer_;
    LQLabel* preview_;
};
