#include "LQViewClass.h"

#include "Widgets/Section/LQSectionHeaderView.h"
#include "Widgets/Section/LQTableViewCell.h"

#include <QHash>

using namespace Qt::StringLiterals;

namespace {

QHash<QString, LQViewClass>& viewClasses() {
    static QHash<QString, LQViewClass> known{
        {u"LQTableViewCell"_s, lqViewClass<LQTableViewCell>},
        {u"LQSectionHeaderView"_s, lqViewClass<LQSectionHeaderView>},
        {u"LQInnerSectionHeaderView"_s, lqViewClass<LQInnerSectionHeaderView>},
        {u"LQSectionFooterView"_s, lqViewClass<LQSectionFooterView>},
    };
    return known;
}

} // namespace

LQViewClass lqViewClassNamed(const QString& name) {
    return viewClasses().value(name);
}

void lqRegisterViewClass(const QString& name, LQViewClass make) {
    viewClasses()[name] = make;
}
