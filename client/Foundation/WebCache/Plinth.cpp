/*
 * Wires the cache's parts together and answers page requests. Construction queues the installation
 * of shipped packages on preload_ and subscribes to network and application events. Each request
 * first gives manager_ a chance to update, then goes to PlinthResourceReader with store_.
 * waitForPreload and clean use the same queue, so they come after the installation.
 */
#include "Plinth.h"

#include "Base/Core/LQLogFactory.h"
#include "Gateway/LQReachabilityManager.h"
#include "Update/PlinthPreload.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/Reachability.h"

using namespace Qt::StringLiterals;

Plinth::Plinth(const PlinthSettings& settings) : store_(settings) {
    if (!store_.signature.isUsable())
        LQLog(u"Plinth"_s, u"Plinth: No signer of packages is set: none is installed from the network"_s,
              LQLogWarn);
    if (!settings.isValidAppKey())
        LQLog(u"Plinth"_s, u"Plinth: Update config failed: Invalid AppKey"_s, LQLogWarn);
    preload_.async([this] {
        PlinthPreload::install(store_);
        // Set last, so isPreloading() stays true until install has returned.
        hasPreloaded_ = true;
    });
    watchTheDesktop();
}

Plinth::~Plinth() {
    // Members die in reverse order, which would take manager_ and updates_ before operations_;
    // closing here ends the work while they still exist.
    operations_.close();
}

void Plinth::watchTheDesktop() {
    using platform::ApplicationLifecycle, platform::Reachability;
    const auto follow = [this](Reachability::Network network) {
        using Manager = LQReachabilityManager;
        store_.setReachable(Manager::statusOf(network, QUrl(store_.settings.zipPrefix)) !=
                            Manager::NotReachable);
    };
    follow(Reachability::instance().network());
    // With manager_ as context the connections end before store_, which is declared earlier and
    // dies later.
    QObject::connect(&Reachability::instance(), &Reachability::changed, &manager_, follow);
    const auto& application = ApplicationLifecycle::instance();
    for (const auto leaving : {&ApplicationLifecycle::didResignActive, &ApplicationLifecycle::willTerminate})
        QObject::connect(&application, leaving, &manager_, [this] { store_.statistics.flush(); });
}

void Plinth::waitForPreload() {
    preload_.sync([] {});
}

void Plinth::clean() {
    preload_.sync([this] {
        store_.resetConfig();
        store_.files.cleanAppPath();
        store_.activeTime = QZVUtils::now();
    });
}

bool Plinth::isResourceInstalled(const QString& url, QString* md5) {
    manager_.update();
    return isServing() && PlinthResourceReader::isResourceInstalled(store_, url, md5);
}

PlinthResponse Plinth::resourceContentForURL(const QString& url) {
    manager_.update();
    // Unlike isResourceInstalled, this may block, or an early page would miss the shipped
    // packages.
    if (isPreloading())
        waitForPreload();
    return isServing() ? PlinthResourceReader::resourceContentForURL(store_, url) : PlinthResponse();
}
