/*
 * Tries one key after another until the service gives a short link, and hands over a null text
 * once no key is left.
 */
#include "ShortLink.h"

#include "SharePages.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QStringList>

namespace {

constexpr int patience = 10'000; // ms; the listener waits

// The list is passed by value, so the callback carries on with the remaining keys.
void ask(QStringList keys, const QString& url, std::function<void(const QString&)> completion) {
    static auto* const network = new QNetworkAccessManager(qApp);
    if (keys.isEmpty())
        return completion({});
    QNetworkRequest request(SharePages::shortLinkRequest(keys.takeFirst(), url));
    request.setTransferTimeout(patience);
    QNetworkReply* const reply = network->get(request);
    QObject::connect(reply, &QNetworkReply::finished, reply, [=] {
        reply->deleteLater();
        // finished also follows an error or a timeout; the text alone decides whether the next key
        // is tried.
        const QString link = SharePages::shortLinkFrom(reply->readAll());
        link.isEmpty() ? ask(keys, url, completion) : completion(link);
    });
}

} // namespace

void generateShortLink(const QString& url, std::function<void(const QString&)> completion) {
    ask({SharePages::microblogKeyA(), SharePages::microblogKeyB()}, url, std::move(completion));
}
