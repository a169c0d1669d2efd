#pragma once

#include <QList>
#include <QString>

// The gains of an equaliser preset's ten bands, from the lowest, in hundredths
// of a decibel. Empty for a name that there is no preset of.
QList<int> equalizerPreset(const QString& name);
