#include "LQViewClass.h"

#include "Widgets/Section/LQSectionHeaderView.h"
#include "Widgets/Section/LQTableViewCell.h"

#include <QHash>

namespace {

QHash<QString, LQViewClass>& viewClasses() {
    static QHash<QString, LQViewClass> known{
        {QStringLiteral("LQTableViewCell"), lqViewClass<LQTableViewCell>},
        {QStringLiteral("LQSectionHeaderView"), lqViewClass<LQSectionHeaderView>},
        {QStringLiteral("LQInnerSectionHeaderView"), lqViewClass<LQInnerSectionHeaderView>},
        {QStringLiteral("LQSectionFooterView"), lqViewClass<LQSectionFooterView>},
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
