#pragma once

#include "Base/Core/LQLogFactory.h"

#include <QPlainTextEdit>

// Shows what is logged under "Default", from any thread.
class LQDebugConsole : public QPlainTextEdit {
    Q_OBJECT
public:
    explicit LQDebugConsole(QWidget* parent = nullptr);
    ~LQDebugConsole() override;

    // In a window of its own, above the others. It takes the place of an earlier one.
    static void showDebugConsole();
};
