/*
 * Gives the page engine two scripts: one sets the current style's values when a document is
 * created, the other adds the theme's sheet later, to pages of the service. install() sets both,
 * and a change of style sets the first again under the same name with fresh values. The theme
 * script is built once and stays the same.
 */
#include "PageStyle.h"

#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Bridge/Command/PageJson.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace {

// At creation a document has no element yet to carry the style; waiting for it
// keeps pages from flashing up without colours.
QString styleAtCreation() {
    // The root element is a direct child of the document, so watching childList without the
    // subtree is enough. Disconnecting first makes the style apply just once.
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
        // Other sites' pages have colours of their own, which wouldn't go with these.
        return u"if (%1.some(host => ('.' + new URL(document.baseURI).hostname).endsWith('.' + host))) {"_s
                   .arg(PageJson::compact(QVariantList{LQEnvironment::environment().webBaseURL().host(),
                                                       LQServiceSettings::webDomain})
                            .value_or(u"[]"_s)) +
               u"var style = document.createElement('style');style.textContent="_s +
               PageJson::literal(sheet) + u";document.head?.appendChild(style); }"_s;
    }();
    return script;
}

void setStyle(platform::WebEngine& engine) {
    engine.setScript({u"lq.style"_s, styleAtCreation()});
}

} // namespace

void PageStyle::install(platform::WebEngine& engine, QObject& owner) {
    setStyle(engine);
    engine.setScript({.name = u"lq.theme"_s, .source = themeScript(), .atCreation = false});
    // The callback keeps a reference to the engine, so the observer has to end with the owner
    // while the engine still lives.
    platform::NotificationCenter::defaultCenter().addObserver(&owner, LQStyleDidChangeNotification,
                                                              [&engine](const auto&) { setStyle(engine); });
}
