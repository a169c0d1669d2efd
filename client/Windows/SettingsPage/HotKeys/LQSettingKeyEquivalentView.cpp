/*
 * Lays out a table with one row for each menu item whose keys can be set, and takes recorded keys
 * to the items and the manager. A field shows its new key at once; localKeyChanged() or
 * globalKeyChanged() then either puts the item's old key back or sets the new one on the item and
 * saves it. The items are the source that reloadData() fills the fields from. The check box writes
 * to the global configuration, and configChanged() brings that value to the check box, the items
 * and the global fields.
 */
#include "LQSettingKeyEquivalentView.h"

#include "Desktop/HotKeys/LQKeyEquivalentManager.h"
#include "LQHotKeyTextField.h"
#include "SettingsPage/LQSettingButton.h"
#include "Widgets/Form/LQRadio.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int columns[] = {0, 208, 416};
constexpr int headerTop = 6, headerHeight = 16;
constexpr int rowsTop = headerTop + headerHeight + 12, rowHeight = 52;

} // namespace

// The height is made to end with the check box. Three items give 3 * 52 + 132 = 288; the footer is
// at 34 + 156 + 20 = 210, and the box ends at 240, which is 288 less the 48 above the content
// view.
LQSettingKeyEquivalentView::LQSettingKeyEquivalentView(LQKeyEquivalentManager& manager, QWidget* parent)
    : LQSettingComponentView(int(manager.setableMenuItems().size()) * rowHeight + 82 + 50, parent),
      manager_(manager) {
    const QString titles[] = {u"功能说明"_s, u"快捷键"_s, u"全局快捷键"_s};
    for (int i = 0; i < 3; ++i) {
        auto* const header = new LQPrimaryLabel(titles[i], contentView());
        header->setFont(LQStyle::currentStyle()->F14);
        header->setGeometry(columns[i], headerTop, 152, headerHeight);
    }
    for (MenuItem* const item : manager.setableMenuItems())
        addRow(*item);

    const int footer = rowsTop + int(rows_.size()) * rowHeight + 20;
    enableGlobalHotKeyBtn_ = new LQCheckBox({}, contentView());
    enableGlobalHotKeyBtn_->setGeometry(0, footer, 400, 30);
    connect(enableGlobalHotKeyBtn_, &LQCheckBox::clicked, this,
            &LQGlobalConfiguration::setEnableGlobalHotKey);

    auto* const reset = new LQSettingButton(u"恢复默认"_s, u"settings-restore"_s, contentView());
    reset->setGeometry(469, footer - 1, 100, 32);
    connect(reset, &LQButton::clicked, this, [this] {
        manager_.resetDefaultKeyEquivalents();
        // The fields don't follow the items by themselves and have to be filled again.
        reloadData();
    });

    // Both calls walk through rows_, so they come after the rows have been added.
    reloadData();
    configChanged();
    observe(LQGlobalConfiguration::enableGlobalHotKey);
}

void LQSettingKeyEquivalentView::addRow(MenuItem& item) {
    // The row is pushed last, so the size of rows_ is its index here. Fields 32 high get (52 - 32)
    // / 2 = 10 above them, which puts the first at 44.
    const int top = rowsTop + int(rows_.size()) * rowHeight + (rowHeight - 32) / 2;
    const Row row{&item, new LQSecondaryLabel(contentView()), new LQHotKeyTextField(contentView()),
                  new LQHotKeyTextField(contentView())};
    row.description->setFont(LQStyle::currentStyle()->F14);
    row.description->setGeometry(columns[0], top, 100, 32);
    row.local->setGeometry(columns[1], top, 152, 32);
    row.global->setGeometry(columns[2], top, 152, 32);
    // The desktop would keep those of its keys that are ours already to itself.
    for (const LQHotKeyTextField* const field : {row.local, row.global})
        connect(field, &LQHotKeyTextField::recordingChanged, this, [this](bool recording) {
            // All items let go of their global keys, as the listener may press any of them. They
            // come back at the end of the recording if the switch is on, and before the recorded
            // key is handled.
            for (const Row& one : rows_)
                one.item->setGlobalEnabled(!recording && LQGlobalConfiguration::enableGlobalHotKey());
        });
    // The row is copied into the lambda: a reference into rows_ would dangle once the vector
    // grows.
    connect(row.local, &LQHotKeyTextField::hotKeyRecorded, this, [this, row] { localKeyChanged(row); });
    connect(row.global, &LQHotKeyTextField::hotKeyRecorded, this, [this, row] { globalKeyChanged(row); });
    rows_.push_back(row);
}

void LQSettingKeyEquivalentView::reloadData() {
    for (const Row& row : rows_) {
        const QString title = row.item->titleForSettings();
        row.description->setText(title);
        row.local->setHotKey(row.item->hotKey());
        row.local->setAccessibleName(u"%1 快捷键"_s.arg(title));
        row.global->setHotKey(row.item->globalHotKey());
        row.global->setAccessibleName(u"%1 全局快捷键"_s.arg(title));
    }
}

void LQSettingKeyEquivalentView::configChanged() {
    const bool enabled = LQGlobalConfiguration::enableGlobalHotKey();
    enableGlobalHotKeyBtn_->setChecked(enabled);
    for (const Row& row : rows_) {
        row.item->setGlobalEnabled(enabled);
        // Disabling a field that is recording ends the recording without a new key.
        row.global->setEnabled(enabled);
    }
}

void LQSettingKeyEquivalentView::localKeyChanged(const Row& row) {
    const LQHotKey key = row.local->hotKey();
    // The item's present key, recorded again, must not reach the search below, whose result isn't
    // compared with this item.
    if (key == row.item->hotKey())
        return;
    const MenuItem* const owner = manager_.registeredMenuItemWithHotKey(key);
    if (owner)
        LQToast::show(u"快捷键 [%1] 已注册为 [%2] 功能"_s.arg(key.nativeText(), owner->titleForSettings()));
    // A key without a character, such as F5, can't be stored.
    if (owner || key.charCode == LQHotKey::None)
        return row.local->setHotKey(row.item->hotKey());
    row.item->setHotKey(key);
    // The flag tells an item's two keys apart: false for the local one, true for the global one.
    manager_.saveHotKey(key, false, row.item->row().identifier);
}

void LQSettingKeyEquivalentView::globalKeyChanged(const Row& row) {
    const LQHotKey key = row.global->hotKey();
    if (key.charCode == LQHotKey::None)
        return row.global->setHotKey(row.item->globalHotKey());
    // Other rows aren't asked first, as they are for a local key, so two items can be given the
    // same global key.
    row.item->setGlobalHotKey(key);
    manager_.saveHotKey(key, true, row.item->row().identifier);
    configChanged(); // another row may have waited for the key that this one had
}

void LQSettingKeyEquivalentView::viewDidChangeStyle() {
    // The title carries its colours within it, so it is built anew for each style; the constructor
    // leaves it empty.
    enableGlobalHotKeyBtn_->setAttributedTitle(
        makeButtonTitle(u" 启用全局快捷键"_s, u" (Pelora音乐在后台也能响应)"_s));
}
