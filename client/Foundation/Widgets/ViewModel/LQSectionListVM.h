#pragma once

#include "Base/Core/LQIndexPath.h"

#include "LQViewClass.h"

#include <QString>
#include <QVariant>
#include <deque>
#include <optional>
#include <vector>

// One row, header or footer of a list: which view shows it, how large, and what.
struct LQItemVM {
    QString identifier = {}; // the view's reuse identifier and its key in LQDataBinder
    double height = 0;
    QVariant data = {};
    LQViewClass viewClass = nullptr; // for headers and footers, which are not reused
    double width = 0;
    QString viewName = {}; // the view class by name, where no viewClass is given

    // A new view for the item, still empty; null when no class is known.
    QWidget* makeView(QWidget* parent = nullptr) const;
};

struct LQSectionVM {
    std::vector<LQItemVM> items = {};
    std::optional<LQItemVM> header = {};
    std::optional<LQItemVM> footer = {};

    void addItem(LQItemVM item) { items.push_back(std::move(item)); }
    // An index past the end removes nothing.
    void removeItemAtIndex(int index);
};

// What a list controller needs to answer a table's questions. Places that do
// not exist give 0 or null; so do header and footer rows asked for as items.
class LQSectioning {
public:
    virtual ~LQSectioning() = default;
    virtual int numberOfSections() const = 0;
    virtual int numberOfItemsInSection(int section) const = 0;
    virtual const LQItemVM* itemAtIndexPath(const LQIndexPath& path) const = 0;
    virtual const LQItemVM* headerInSection(int section) const = 0;
    virtual const LQItemVM* footerInSection(int section) const = 0;
};

class LQSectionListVM : public LQSectioning {
public:
    // The new section stays in place until a section is removed.
    LQSectionVM& addSection() { return list_.emplace_back(); }
    void setSections(std::vector<LQSectionVM> sections);
    void removeSectionAtIndex(int index);
    void removeAllSections() { list_.clear(); }

    const std::deque<LQSectionVM>& sections() const { return list_; }
    const LQSectionVM* sectionAtIndex(int index) const;
    LQSectionVM* sectionAtIndex(int index);

    // The height of all rows, headers and footers together.
    double contentHeight() const;

    int numberOfSections() const override { return int(list_.size()); }
    int numberOfItemsInSection(int section) const override;
    const LQItemVM* itemAtIndexPath(const LQIndexPath& path) const override;
    const LQItemVM* headerInSection(int section) const override;
    const LQItemVM* footerInSection(int section) const override;

private:
    std::deque<LQSectionVM> list_;
};
