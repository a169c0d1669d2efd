#include "LQSectionListVM.h"

namespace {
bool holds(const auto& list, int index) {
    return index >= 0 && index < int(list.size());
}
} // namespace

QWidget* LQItemVM::makeView(QWidget* parent) const {
    const LQViewClass make = viewClass ? viewClass : lqViewClassNamed(viewName);
    return make ? make(parent) : nullptr;
}

void LQSectionVM::removeItemAtIndex(int index) {
    if (holds(items, index))
        items.erase(items.begin() + index);
}

void LQSectionListVM::setSections(std::vector<LQSectionVM> sections) {
    list_.assign(std::make_move_iterator(sections.begin()), std::make_move_iterator(sections.end()));
}

void LQSectionListVM::removeSectionAtIndex(int index) {
    if (holds(list_, index))
        list_.erase(list_.begin() + index);
}

const LQSectionVM* LQSectionListVM::sectionAtIndex(int index) const {
    return holds(list_, index) ? &list_[size_t(index)] : nullptr;
}

LQSectionVM* LQSectionListVM::sectionAtIndex(int index) {
    return holds(list_, index) ? &list_[size_t(index)] : nullptr;
}

double LQSectionListVM::contentHeight() const {
    double height = 0;
    for (const LQSectionVM& section : list_) {
        for (const auto* edge : {&section.header, &section.footer})
            height += *edge ? (*edge)->height : 0;
        for (const LQItemVM& item : section.items)
            height += item.height;
    }
    return height;
}

int LQSectionListVM::numberOfItemsInSection(int section) const {
    const LQSectionVM* found = sectionAtIndex(section);
    return found ? int(found->items.size()) : 0;
}

const LQItemVM* LQSectionListVM::itemAtIndexPath(const LQIndexPath& path) const {
    const LQSectionVM* section = sectionAtIndex(path.section);
    return section && holds(section->items, path.row) ? &section->items[size_t(path.row)] : nullptr;
}

const LQItemVM* LQSectionListVM::headerInSection(int section) const {
    const LQSectionVM* found = sectionAtIndex(section);
    return found && found->header ? &*found->header : nullptr;
}

const LQItemVM* LQSectionListVM::footerInSection(int section) const {
    const LQSectionVM* found = sectionAtIndex(section);
    return found && found->footer ? &*found->footer : nullptr;
}
