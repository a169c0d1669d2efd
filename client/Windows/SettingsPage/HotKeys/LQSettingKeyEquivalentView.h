#pragma once

#include "SettingsPage/LQSettingComponentView.h"

class LQCheckBox;
class LQHotKey;
class LQHotKeyTextField;
class LQKeyEquivalentManager;
class MenuItem;

// The keys of the main menu's items, here and in other applications, one row an
// item. Carries every change of the switch for global keys to the items.
class LQSettingKeyEquivalentView : public LQSettingComponentView {
    Q_OBJECT
public:
    explicit LQSettingKeyEquivalentView(LQKeyEquivalentManager& manager, QWidget* parent = nullptr);

    void viewDidChangeStyle() override;

protected:
    void configChanged() override;

private:
    struct Row {
        MenuItem* item;
        LQLabel* description;
        LQHotKeyTextField* local;
        LQHotKeyTextField* global;
    };
    void addRow(MenuItem& item);
    void reloadData();
    void localKeyChanged(const Row& row);
    void globalKeyChanged(const Row& row);

    LQKeyEquivalentManager& manager_;
    std::vector<Row> rows_;
    LQCheckBox* enableGlobalHotKeyBtn_;
};
