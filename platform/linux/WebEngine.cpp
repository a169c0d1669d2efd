#include "platform/WebEngine.h"

#include <QAccessible>
#include <QCoreApplication>
#include <QLoggingCategory>

#include <dlfcn.h>

using namespace Qt::StringLiterals;

namespace {

// Before the engine is there.
void addFlags(const QByteArray& flags) {
    constexpr auto variable = "QTWEBENGINE_CHROMIUM_FLAGS";
    qputenv(variable, flags + ' ' + qgetenv(variable));
}

} // namespace

void platform::WebEngine::prepare() {
    // Pages of one site share a process: the next page shows in 70 ms instead
    // of 180, and each further view costs less memory. And a page that fades in
    // is painted at once: the engine would hold its first frame, in which nothing
    // can be seen yet, back for half a second.
    addFlags("--process-per-site --disable-features=PaintHolding");

    // Forty lines about graphics at every start; QT_LOGGING_RULES brings them back.
    QLoggingCategory::setFilterRules(u"qt.webenginecontext=false"_s);

    // Pages are drawn together with the windows around them, which are there first.
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
}

std::unique_ptr<platform::WebEngine> platform::WebEngine::load(const WebEngineOptions& options) {
    // By itself the engine leaves pages empty for screen readers. Everybody else would pay for it.
    if (QAccessible::isActive())
        addFlags("--force-renderer-accessibility");

    using Make = WebEngine*(const WebEngineOptions&);
    void* const library = dlopen("libpelora-webengine.so", RTLD_NOW | RTLD_LOCAL);
    auto* const make = library ? reinterpret_cast<Make*>(dlsym(library, "peloraWebEngine")) : nullptr;
    if (!make)
        qFatal("No pages can be shown: %s", dlerror());
    return std::unique_ptr<WebEngine>(make(options));
}
