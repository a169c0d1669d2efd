#include "platform/WindowSystem.h"

namespace {

// The session names it in a list of X11's settings: "@im=fcitx".
QByteArray inputMethodOfX11() {
    for (const QByteArray& setting : qgetenv("XMODIFIERS").split('@'))
        if (setting.startsWith("im="))
            return setting.mid(3);
    return {};
}

} // namespace

void platform::chooseWindowSystem() {
    if (qEnvironmentVariableIsSet("QT_QPA_PLATFORM") || !qEnvironmentVariableIsSet("DISPLAY"))
        return;
    qputenv("QT_QPA_PLATFORM", "xcb");
    // Qt reads its own variable only, which sessions on Wayland leave out. It composes
    // accents itself when it can't find a method of this name, but not for "none".
    const QByteArray method = inputMethodOfX11();
    if (qEnvironmentVariableIsEmpty("QT_IM_MODULE") && !method.isEmpty() && method != "none")
        qputenv("QT_IM_MODULE", method);
}
