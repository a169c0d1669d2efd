#include "platform/WebEngine.h"

#include <QCoreApplication>
#include <QLoggingCategory>

#include <dlfcn.h>

using namespace Qt::StringLiterals;

void platform::WebEngine::prepare() {
    // Pages of one site share a process: the next page shows in 70 ms instead
    // of 180, and each further view costs less memory. And a page that fades in
    // is painted at once: the engine would hold its first frame, in which nothing
    // can be seen yet, back for half a second.
    const QByteArray flags = qgetenv("QTWEBENGINE_CHROMIUM_FLAGS");
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--process-per-site --disable-features=PaintHolding " + flags);

    // Forty lines about graphics at every start; QT_LOGGING_RULES brings them back.
    QLoggingCategory::setFilterRules(u"qt.webenginecontext=false"_s);

    // Pages are drawn together with the windows around them, which are there first.
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
}

std::unique_ptr<platform::WebEngine> platform::WebEngine::load(const WebEngineOptions& options) {
    using Make = WebEngine*(const WebEngineOptions&);
    void* const library = dlopen("libpelora-webengine.so", RTLD_NOW | RTLD_LOCAL);
    auto* const make = library ? reinterpret_cast<Make*>(dlsym(library, "peloraWebEngine")) : nullptr;
    if (!make)
        qFatal("No pages can be shown: %s", dlerror());
    return std::unique_ptr<WebEngine>(make(options));
}
