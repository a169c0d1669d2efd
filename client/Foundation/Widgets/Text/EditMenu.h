#pragma once

#include "platform/WebEngine.h"

class QLineEdit;
class QPoint;
class QTextEdit;

// What a right click in a text field opens.
namespace EditMenu {

void exec(QLineEdit& field, const QPoint& globalPosition);
void exec(QTextEdit& field, const QPoint& globalPosition);
void exec(platform::WebPage& page, const platform::WebTextField& field, const QPoint& globalPosition);

} // namespace EditMenu
