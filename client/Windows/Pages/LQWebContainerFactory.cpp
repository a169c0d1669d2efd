#include "LQWebContainerFactory.h"

#include "Base/Utils/LQURLUtils.h"
#include "Neighbours/Neighbours.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/HostedPages.h"
#include "Shell/LQCommandURL.h"
#include "Shell/LQShell.h"
#include "Statistics/LQStatistics.h"

#include <QCoreApplication>
#include <QStackedLayout>

using namespace Qt::StringLiterals;

namespace {

const QString settingsAddress = u"lqcommand://showSetting"_s;

} // namespace

LQWebContainerFactory& LQWebContainerFactory::sharedInstance() {
    static LQWebContainerFactory factory;
    return factory;
}

QWidget& LQWebContainerFactory::contentView() {
    if (!m_contentView) {
        m_contentView = new QWidget;
        m_places = new QStackedLayout(m_contentView);
    }
    return *m_contentView;
}

void LQWebContainerFactory::show(QWidget& view) {
    contentView();
    if (m_places->indexOf(&view) < 0)
        m_places->addWidget(&view);
    m_places->setCurrentWidget(&view);
    view.setFocus();
}

void LQWebContainerFactory::selectMenuAction(const QUrl& address, bool log) {
    const QUrl url = HostedPages::onCurrentHost(address);
    if (log)
        m_history.logVisit(url);
    auto& container = m_sidebarPages[url.toString()];
    const bool isNew = !container;
    if (isNew) {
        container = new LQSingleDocumentWebContainer(url);
        container->setParent(&contentView());
    }
    container->setUrl(url);
    LQStatistics::markNextPageShowFromControl(log ? u"tab.item"_s : u"nav.history"_s, u"homerecommend"_s);
    show(*container);
    if (isNew)
        container->reloadDocument();
    m_current = container;
}

void LQWebContainerFactory::gotoURL(const QUrl& address, bool log, const QString& source) {
    if (address.isEmpty())
        return;
    const QUrl url = HostedPages::onCurrentHost(address);
    const QPointer<LQWebContainer> before = m_default;
    if (log || !m_default) {
        m_default = new LQWebContainer(m_history);
        m_default->setParent(&contentView());
    }
    const QUrl marked = LQURLUtils::remakeURL(url, {{u"stopLogHistory"_s, log ? 0 : 1}});
    m_default->setUrl(marked);
    if (!source.isEmpty())
        LQStatistics::markNextPageShowFromControl(source);
    show(*m_default);
    m_default->loadRequest(marked);
    if (before && before != m_default)
        before->deleteLater();
    Neighbours::all().sidebar->selectMenu(-1, false);
    m_current = m_default;
}

void LQWebContainerFactory::showSetting(bool log) {
    QWidget* const settings = Neighbours::all().settings->settingsPage();
    if (!settings)
        return;
    if (log)
        m_history.logVisit(QUrl(settingsAddress));
    show(*settings);
    Neighbours::all().sidebar->selectMenu(-1, false);
}

void LQWebContainerFactory::goBack() {
    showVisit(m_history.cursorGoBack());
}

void LQWebContainerFactory::goForward() {
    showVisit(m_history.cursorGoForward());
}

void LQWebContainerFactory::showVisit(const std::optional<QUrl>& visit) {
    if (!visit)
        return;
    if (LQURLUtils::withOutParameters(*visit).compare(settingsAddress, Qt::CaseInsensitive) == 0)
        return showSetting(false);
    const int row = Neighbours::all().sidebar->canSelectMenu(*visit);
    if (row < 0)
        gotoURL(*visit, false);
    else
        LQShell::sharedInstance().exec(u"lqcommand://tab"_s, {{u"index"_s, row}, {u"logHistory"_s, false}});
}

void LQWebContainerFactory::refresh() {
    if (m_current)
        m_current->reloadDocument();
}

namespace {

class LQWebContainerCommands : public LQFunctionRouteCommand {
public:
    LQWebContainerCommands()
        : LQFunctionRouteCommand(
              u"lqcommand"_s,
              {{u"goto"_s,
                [](const QVariantMap& param) {
                    const QVariant address = param.value(u"url"_s);
                    const QUrl url = address.typeId() == QMetaType::QUrl
                                         ? address.toUrl()
                                         : LQURLUtils::URLWithUnicodeString(address.toString());
                    if (url.scheme() == "http"_L1 || url.scheme() == "https"_L1)
                        LQWebContainerFactory::sharedInstance().gotoURL(url, true,
                                                                        param.value(u"source"_s).toString());
                }},
               {u"showSetting"_s,
                [](const QVariantMap& param) {
                    LQWebContainerFactory::sharedInstance().showSetting(LQFlag(param.value(u"logHistory"_s)));
                }},
               {u"refresh"_s, [](const QVariantMap&) { LQWebContainerFactory::sharedInstance().refresh(); }},
               {u"container/back"_s,
                [](const QVariantMap&) { LQWebContainerFactory::sharedInstance().goBack(); }}}) {}
};

} // namespace

void registerWebContainerCommands() {
    LQCommandManager::sharedInstance().registerCommands<LQWebContainerCommands>();
}
