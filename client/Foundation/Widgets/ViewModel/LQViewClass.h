#pragma once

#include <QString>

class QWidget;

// Makes a view. `lqViewClass<LQSectionHeaderView>` is the one of that class.
using LQViewClass = QWidget* (*)(QWidget* parent);

template <class View>
QWidget* lqViewClass(QWidget* parent) {
    return new View(parent);
}

// Null for an unknown name. The kit's own rows, headers and footers are known;
// other modules make theirs known once: lqRegisterViewClass<SongHeader>().
LQViewClass lqViewClassNamed(const QString& name);
void lqRegisterViewClass(const QString& name, LQViewClass make);

template <class View>
void lqRegisterViewClass() {
    lqRegisterViewClass(QString::fromLatin1(View::staticMetaObject.className()), lqViewClass<View>);
}
