#include "UsagePing.h"

#include "Account/LQUser.h"
#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Base/Utils/LQURLUtils.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QNetworkReply>

using namespace Qt::StringLiterals;

void sendUsagePing() {
    if (LQServiceSettings::usagePing.isEmpty())
        return;
    const QUrl url =
        LQURLUtils::remakeURL(LQServiceSettings::usagePing, {{u"mid"_s, LQEnvironment::environment().zkdid()},
                                                             {u"v"_s, QCoreApplication::applicationVersion()},
                                                             {u"os"_s, u"Linux"_s},
                                                             {u"uid"_s, LQUser::currentUser().userId()},
                                                             {u"type"_s, u"page"_s},
                                                             {u"point"_s, u"p0.0.0.0"_s}});
    auto* const network = new QNetworkAccessManager(qApp);
    QObject::connect(network->get(QNetworkRequest(url)), &QNetworkReply::finished, network,
                     &QObject::deleteLater);
}
