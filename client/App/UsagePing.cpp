#include "UsagePing.h"

#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Base/Utils/LQURLUtils.h"
#include "Neighbours/Neighbours.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QNetworkReply>

void sendUsagePing() {
    if (LQServiceSettings::usagePing.isEmpty())
        return;
    const QUrl url = LQURLUtils::remakeURL(
        LQServiceSettings::usagePing,
        {{QStringLiteral("mid"), LQEnvironment::environment().zkdid()},
         {QStringLiteral("v"), QCoreApplication::applicationVersion()},
         {QStringLiteral("os"), QStringLiteral("Linux")},
         {QStringLiteral("uid"),
          Neighbours::all().account->source().value(QStringLiteral("userId")).toString()},
         {QStringLiteral("type"), QStringLiteral("page")},
         {QStringLiteral("point"), QStringLiteral("p0.0.0.0")}});
    auto* const network = new QNetworkAccessManager(qApp);
    QObject::connect(network->get(QNetworkRequest(url)), &QNetworkReply::finished, network,
                     &QObject::deleteLater);
}
