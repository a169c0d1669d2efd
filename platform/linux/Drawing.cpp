/*
 * Falls back to software drawing without GL when no graphics device node exists; it has to run
 * before Qt reads these two variables.
 */
#include "platform/Drawing.h"

#include <QDir>

using namespace Qt::StringLiterals;

void platform::chooseDrawing() {
    const bool hasGraphicsProcessor =
        !QDir(u"/dev/dri"_s).isEmpty(QDir::System | QDir::Files) || QFile::exists(u"/dev/nvidiactl"_s);
    if (hasGraphicsProcessor || qEnvironmentVariableIsSet("QT_QUICK_BACKEND") ||
        qEnvironmentVariableIsSet("QT_XCB_GL_INTEGRATION"))
        return;
    qputenv("QT_QUICK_BACKEND", "software");
    qputenv("QT_XCB_GL_INTEGRATION", "none");
}
