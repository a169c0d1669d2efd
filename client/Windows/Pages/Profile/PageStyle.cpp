#include "PageStyle.h"

#include "Bridge/Command/PageJson.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QFile>
#include <QWebEngineProfile>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>

using namespace Qt::StringLiterals;

namespace {

QWebEngineScript userScript(const QString& name, const QString& source,
                            QWebEngineScript::InjectionPoint when) {
    QWebEngineScript script;
    script.setName(name);
    script.setSourceCode(source);
    script.setInjectionPoint(when);
    script.setWorldId(QWebEngineScript::MainWorld);
    script.setRunsOnSubFrames(true);
    return script;
}

// At creation a document has no element yet to carry the style; waiting for it
// keeps pages from flashing up without colours.
QString styleAtCreation() {
    return u"(() => { const apply = () => { %1 };"
           "if (document.documentElement) return apply();"
           "new MutationObserver((_, observer) => {"
           "if (document.documentElement) { observer.disconnect(); apply(); } })"
           ".observe(document, {childList: true}); })()"_s.arg(LQStyle::currentStyle()->webStyleJS());
}

QString themeScript() {
    static const QString script = [] {
        QFile file(u":/pages/lq-theme.css"_s);
        const QString sheet = file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
        return u"var style = document.createElement('style');style.textContent="_s +
               PageJson::literal(sheet) + u";document.head?.appendChild(style);"_s;
    }();
    return script;
}

void replaceStyle(QWebEngineScriptCollection& scripts) {
    for (const QWebEngineScript& old : scripts.find(u"lq.style"_s))
        scripts.remove(old);
    scripts.insert(userScript(u"lq.style"_s, styleAtCreation(), QWebEngineScript::DocumentCreation));
}

} // namespace

void PageStyle::install(QWebEngineProfile& profile) {
    QWebEngineScriptCollection& scripts = *profile.scripts();
    replaceStyle(scripts);
    scripts.insert(userScript(u"lq.theme"_s, themeScript(), QWebEngineScript::DocumentReady));
    platform::NotificationCenter::defaultCenter().addObserver(
        &profile, LQStyleDidChangeNotification, [&scripts](const auto&) { replaceStyle(scripts); });
}
