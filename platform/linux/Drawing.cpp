#include "platform/Drawing.h"

#include <QDir>

void platform::chooseDrawing() {
    const bool hasGraphicsProcessor = !QDir(QStringLiteral("/dev/dri")).isEmpty(QDir::System | QDir::Files) ||
                                      QFile::exists(QStringLiteral("/dev/nvidiactl"));
    if (hasGraphicsProcessor || qEnvironmentVariableIsSet("QT_QUICK_BACKEND") ||
        qEnvironmentVariableIsSet("QT_XCB_GL_INTEGRATION"))
        return;
    qputenv("QT_QUICK_BACKEND", "software");
    qputenv("QT_XCB_GL_INTEGRATION", "none");
}
