/*
 * Switches one stacked content area between sidebar pages, a default container and the settings
 * page, and binds these moves to commands. selectMenuAction() and gotoURL() prepare a container,
 * pass it to show() and remember it in current_, which refresh() reloads. goBack() and goForward()
 * move the cursor of the shared history and show the visit found there with logging off, as a
 * replay must not count as a new visit.
 */
#include "LQWebContainerFactory.h"

#include "Base/Utils/LQURLUtils.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/HostedPages.h"
#include "Shell/LQCommandURL.h"
#include "Shell/LQShell.h"
#include "Statistics/LQStatistics.h"

#include <QStackedLayout>

using namespace Qt::StringLiterals;

namespace {

const QString settingsAddress = u"lqcommand://showSetting"_s;

// A page out of sight takes 10 MB, on a large screen several times that, and there
// may be a hundred song lists.
constexpr qsizetype keptSidebarPages = 8;

} // namespace

LQWebContainerFactory& LQWebContainerFactory::sharedInstance() {
    static LQWebContainerFactory factory;
    return factory;
}

// Widget and layout are made together. If the widget is deleted with its window, the QPointer
// turns null and the next call makes both anew; so show() calls this before it touches places_.
QWidget& LQWebContainerFactory::contentView() {
    if (!contentView_) {
        contentView_ = new QWidget;
        places_ = new QStackedLayout(contentView_);
    }
    return *contentView_;
}

void LQWebContainerFactory::show(QWidget& view) {
    contentView();
    if (places_->indexOf(&view) < 0)
        places_->addWidget(&view);
    places_->setCurrentWidget(&view);
    view.setFocus();
}

// A known container is taken out of the list and put back in front, so the list runs from the
// latest to the oldest. With eight kept, opening a ninth different entry deletes the container of
// the first. A known page is reloaded only if it had been unreachable; otherwise it appears as it
// was left.
void LQWebContainerFactory::selectMenuAction(const QUrl& address, bool log) {
    const QUrl url = HostedPages::onCurrentHost(address);
    if (log)
        history_.logVisit(url);
    auto container = takeSidebarPage(url);
    const bool isNew = !container;
    if (isNew) {
        container = new LQSingleDocumentWebContainer(url);
        container->setParent(&contentView());
    }
    sidebarPages_.prepend(container);
    container->setUrl(url);
    LQStatistics::markNextPageShowFromControl(log ? u"tab.item"_s : u"nav.history"_s, u"homerecommend"_s);
    show(*container);
    if (isNew || container->isUnreachable())
        container->reloadDocument();
    current_ = container;
    while (sidebarPages_.size() > keptSidebarPages)
        sidebarPages_.takeLast()->deleteLater();
}

QPointer<LQSingleDocumentWebContainer> LQWebContainerFactory::takeSidebarPage(const QUrl& url) {
    // Null pointers must go first: the search below dereferences each entry to read its rootUrl().
    sidebarPages_.removeIf([](const auto& page) { return !page; });
    const auto known =
        std::ranges::find(sidebarPages_, url, [](const auto& page) { return page->rootUrl(); });
    return known == sidebarPages_.end() ? nullptr : sidebarPages_.takeAt(known - sidebarPages_.begin());
}

void LQWebContainerFactory::gotoURL(const QUrl& address, bool log, const QString& source) {
    if (address.isEmpty())
        return;
    const QUrl url = HostedPages::onCurrentHost(address);
    const QPointer<LQWebContainer> before = default_;
    // A logged visit gets a new container; a replay from the history reuses the one there is, and
    // makes one only if none is left.
    if (log || !default_) {
        default_ = new LQWebContainer(history_);
        default_->setParent(&contentView());
    }
    const QUrl marked = LQURLUtils::remakeURL(url, {{u"stopLogHistory"_s, log ? 0 : 1}});
    // A container reused while on show is already the current widget, so the layout neither hides
    // nor shows it. The end of the old page and the start of the new one are therefore reported by
    // hand, the first before setUrl(), because the page's name is worked out from the address.
    const bool isReplaced = default_->isVisible(); // by another page in its place
    if (isReplaced)
        default_->trk_trackPageDisappear();
    default_->setUrl(marked);
    if (!source.isEmpty())
        LQStatistics::markNextPageShowFromControl(source);
    show(*default_);
    if (isReplaced)
        default_->trk_trackPageAppear();
    default_->loadRequest(marked);
    // The former container goes only when the new one has taken its place; a reused one equals
    // `before` and must stay.
    if (before && before != default_)
        before->deleteLater();
    sidebar_.select(-1, false);
    current_ = default_;
}

// Leaves current_ alone, so refresh() still reloads the page shown before the settings.
void LQWebContainerFactory::showSetting(bool log) {
    if (!settingsPage_)
        return;
    if (log)
        history_.logVisit(QUrl(settingsAddress));
    show(settingsPage_());
    sidebar_.select(-1, false);
}

void LQWebContainerFactory::goBack() {
    showVisit(history_.cursorGoBack());
}

void LQWebContainerFactory::goForward() {
    showVisit(history_.cursorGoForward());
}

void LQWebContainerFactory::showVisit(const std::optional<QUrl>& visit) {
    if (!visit)
        return;
    if (LQURLUtils::withOutParameters(*visit).compare(settingsAddress, Qt::CaseInsensitive) == 0)
        return showSetting(false);
    // A visit that belongs to row 2 runs the tab command with index 2 and logHistory false, which
    // has the sidebar select that row; a page without a row goes to the default container.
    const int row = sidebar_.rowOf(*visit);
    if (row < 0)
        gotoURL(*visit, false);
    else
        LQShell::sharedInstance().exec(u"lqcommand://tab"_s, {{u"index"_s, row}, {u"logHistory"_s, false}});
}

void LQWebContainerFactory::refresh() {
    if (current_)
        current_->reloadDocument();
}

namespace {

class LQWebContainerCommands : public LQFunctionRouteCommand {
public:
    LQWebContainerCommands()
        : LQFunctionRouteCommand(
              u"lqcommand"_s,
              {{u"tab"_s,
                [](const QVariantMap& param) {
                    LQWebContainerFactory::sharedInstance().sidebar().select(
                        param.value(u"index"_s).toInt(), LQFlag(param.value(u"logHistory"_s)));
                }},
               {u"goto"_s,
                [](const QVariantMap& param) {
                    // The address may come as a QUrl or as text. Anything but http and https, an
                    // empty address included, is dropped silently.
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
