#pragma once

#include "Song/LQCopyVariant.h"

#include <QWidget>

// A code that leads the phone to where a song can be bought.
class LQUpgradePayVC : public QWidget {
    Q_OBJECT
public:
    // In a window of its own, once the code's picture has come; without one there is no window.
    static void showWithCopyId(qint64 copyId, LQCopyOperationCondition::Operation operation);

private:
    LQUpgradePayVC(LQCopyOperationCondition::Operation operation, const QImage& code);
};
