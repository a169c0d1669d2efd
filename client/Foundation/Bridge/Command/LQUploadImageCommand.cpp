/*
 * Uploads one picture that the user picks. The command first asks for the file, then fetches an
 * authorisation from the gateway, and only with that builds a form and posts it to the picture
 * service. The object's key is worked out here, from the folder in the authorisation, and the same
 * key makes the address that the page gets. Each way out, from a cancelled panel to a finished
 * reply, gives one answer.
 */
#include "LQUploadImageCommand.h"

#include "Base/Environment/LQServiceSettings.h"
#include "Gateway/LQHTTPManager.h"
#include "Widgets/FilePanel/LQFilePanel.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QHttpMultiPart>
#include <QMimeDatabase>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace {

QVariantMap reason(const QString& text) {
    return {{u"reason"_s, text}};
}

QString chooseFile() {
    const LQFilePanel panel{u"上传"_s,
                            QStandardPaths::writableLocation(QStandardPaths::PicturesLocation),
                            {u"png"_s, u"jpg"_s, u"jpeg"_s}};
    return panel.choose().value(0);
}

// The time in the name keeps files of one name apart unless they come in the same second. With
// folder "a/b", file "c.png" and 10 seconds since 2001, the path is "a/b/10_c.png"; the key is its
// MD5 in 32 hex digits, so neither folder nor extension shows in it.
QString objectKey(const QString& folder, const QString& fileName) {
    const qint64 since2001 = QDateTime::currentSecsSinceEpoch() - 978307200;
    const QString name = QString::number(since2001) + u'_' + fileName;
    const QString path = folder.isEmpty() || folder.endsWith(u'/') ? folder + name : folder + u'/' + name;
    return QString::fromLatin1(QCryptographicHash::hash(path.toUtf8(), QCryptographicHash::Md5).toHex());
}

void addPart(QHttpMultiPart& form, const QString& name, const QByteArray& content,
             const QString& fileName = {}) {
    QString disposition = u"form-data; name=\"%1\""_s.arg(name);
    QHttpPart part;
    // Null, the default, marks a plain field. A quote in a file name would end the quoted value
    // early, hence the underscore; the type comes from the extension alone because this is a name
    // without its folder.
    if (!fileName.isNull()) {
        disposition += u"; filename=\"%1\""_s.arg(QString(fileName).replace(u'"', u'_'));
        part.setHeader(QNetworkRequest::ContentTypeHeader,
                       QMimeDatabase().mimeTypeForFile(fileName, QMimeDatabase::MatchExtension).name());
    }
    part.setHeader(QNetworkRequest::ContentDispositionHeader, disposition);
    part.setBody(content);
    form.append(part);
}

} // namespace

void LQUploadImageCommand::invoke(const QVariantMap&, Answer success, Answer failure) {
    const QString path = chooseFile();
    if (path.isEmpty())
        return failure(reason(u"cancel"_s));
    // Copies the path and both answers, because it runs after invoke has returned.
    const auto upload = [=](const QVariant& data) {
        const QVariantMap authorisation = data.toMap().value(u"authInfo"_s).toMap();
        const QString fileName = QFileInfo(path).fileName();
        const QString key = objectKey(authorisation.value(u"fileDir"_s).toString(), fileName);
        // Opened only once the authorisation is there, so a file that has gone since it was chosen
        // ends here.
        QFile file(path);
        if (!file.open(QFile::ReadOnly))
            return failure(reason(u"yrb failed"_s));

        auto* const form = new QHttpMultiPart(QHttpMultiPart::FormDataType);
        addPart(*form, u"key"_s, key.toUtf8());
        addPart(*form, u"policy"_s, authorisation.value(u"policy"_s).toByteArray());
        addPart(*form, u"YRBAccessKeyId"_s, authorisation.value(u"accessId"_s).toByteArray());
        addPart(*form, u"success_action_status"_s, "200");
        addPart(*form, u"signature"_s, authorisation.value(u"signature"_s).toByteArray());
        addPart(*form, u"file"_s, file.readAll(), fileName);

        // Shared by all uploads and kept until the program ends, since a manager that went with
        // this call would take its running replies along.
        static QNetworkAccessManager network;
        const QString base = LQServiceSettings::pictureUpload();
        QNetworkRequest request{QUrl(base)};
        // In milliseconds. A transfer that stalls this long is aborted, which also emits finished,
        // so the page still gets an answer.
        request.setTransferTimeout(60'000);
        QNetworkReply* const reply = network.post(request, form);
        // The form is read while the request is being sent, so it has to live as long as the
        // reply; deleting the reply then frees both.
        form->setParent(reply);
        QObject::connect(reply, &QNetworkReply::finished, reply, [=] {
            reply->deleteLater();
            if (reply->error() == QNetworkReply::NoError)
                success(QVariantMap{{u"url"_s, base + u'/' + key}});
            else
                failure(reason(u"yrb failed"_s));
        });
    };
    LQHTTPManager::manager().GET(u"wexo.nimbara.recommend.uploadservice.jsuploadauthInfo"_s,
                                 {{u"source"_s, u"peloramac"_s}}, upload,
                                 [=](const LQError&) { failure(reason(u"wexo failed"_s)); });
}
