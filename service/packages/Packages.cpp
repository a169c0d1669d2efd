#include "Packages.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDirIterator>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTemporaryDir>

#include <cryptopp/osrng.h>
#include <cryptopp/rsa.h>
#include <zip.h>
#include <zlib.h>

#include <stdexcept>

namespace service::packages {

namespace {

// What stands between the lines that frame a PEM file.
QByteArray readPem(const char* name) {
    QFile file(QStringLiteral(PACKAGES_FOLDER "/") + QLatin1String(name));
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error("no key for packages");
    QByteArray text;
    for (const QByteArray& line : file.readAll().split('\n')) {
        if (!line.startsWith("-----"))
            text += line;
    }
    return text;
}

std::string json(const QJsonObject& object) {
    return QJsonDocument(object).toJson(QJsonDocument::Compact).toStdString();
}

QString text(const std::string& value) {
    return QString::fromStdString(value);
}

QByteArray md5(const std::string& content) {
    return QCryptographicHash::hash(QByteArray::fromStdString(content), QCryptographicHash::Md5);
}

std::string bigEndian(unsigned long value) {
    return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
}

} // namespace

std::string certificate() {
    return readPem("signer.crt").toStdString();
}

std::string sign(const std::string& text) {
    const QByteArray der = QByteArray::fromBase64(readPem("signer.key"));
    CryptoPP::RSA::PrivateKey key;
    CryptoPP::ArraySource source(reinterpret_cast<const CryptoPP::byte*>(der.data()), size_t(der.size()),
                                 true);
    key.Load(source);
    std::string block(key.GetModulus().ByteCount(), '\xff');
    block[0] = 0;
    block[1] = 1;
    block.replace(block.size() - text.size() - 1, std::string::npos, '\0' + text);
    CryptoPP::AutoSeededRandomPool random;
    key.CalculateInverse(
           random, CryptoPP::Integer(reinterpret_cast<const CryptoPP::byte*>(block.data()), block.size()))
        .Encode(reinterpret_cast<CryptoPP::byte*>(block.data()), block.size());
    return block;
}

std::string signedList(const Files& files) {
    QJsonObject list;
    for (const auto& [path, content] : files)
        list.insert(text(path),
                    QJsonObject{{QStringLiteral("v"), QString::fromLatin1(md5(content).toHex())}});
    const std::string names = json(list);
    const std::string signature = sign(md5(names).toHex().toStdString());
    return names + "|||" + QByteArray::fromStdString(signature).toBase64().toStdString();
}

std::string zip(const Files& files) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("a.zip"));
    const zipFile archive = zipOpen64(QFile::encodeName(path).constData(), APPEND_STATUS_CREATE);
    for (const auto& [name, content] : files) {
        const zip_fileinfo info{};
        zipOpenNewFileInZip64(archive, name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                              Z_DEFAULT_COMPRESSION, 0);
        zipWriteInFileInZip(archive, content.data(), unsigned(content.size()));
        zipCloseFileInZip(archive);
    }
    zipClose(archive, nullptr);
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll().toStdString() : std::string();
}

std::string hideInPicture(const std::string& archive, unsigned long long seq) {
    std::string data = "IEND" + md5(archive).toStdString();
    for (const char c : archive)
        data += char(c ^ char(seq));
    const auto checksum = crc32(0, reinterpret_cast<const Bytef*>(data.data()), uInt(data.size()));
    return "\x89PNG\r\n\x1a\n" + bigEndian(data.size() - 4) + data + bigEndian(checksum);
}

Files package(Files files, const std::string& mappingUrl, const std::vector<std::string>& removed, int seq) {
    QJsonArray names;
    for (const auto& name : removed)
        names.append(text(name));
    QJsonObject info{{QStringLiteral("mappingUrl"), text(mappingUrl)}, {QStringLiteral("removedRes"), names}};
    if (seq != 0)
        info.insert(QStringLiteral("seq"), seq);
    const Files pages = files;
    files["app-info.gsc"] = json(info);
    files["app-res.gsc"] = signedList(seq != 0 ? files : pages);
    return files;
}

std::string record(const App& app) {
    return json({{QStringLiteral("v"), text(app.version)},
                 {QStringLiteral("s"), app.seq},
                 {QStringLiteral("t"), qint64(1'700'000'000'000)},
                 {QStringLiteral("f"), qint64(app.flag)}});
}

std::string preload(const std::map<std::string, App>& apps) {
    Files archive;
    QJsonObject rules, records;
    int newest = 0;
    for (const auto& [name, app] : apps) {
        newest = std::max(newest, app.seq);
        rules.insert(text(app.mappingUrl), QJsonObject{{QStringLiteral("*"), text(name)}});
        records.insert(text(name), QJsonDocument::fromJson(QByteArray::fromStdString(record(app))).object());
        for (const auto& [path, content] : package(app.files, app.mappingUrl, {}, app.seq))
            archive[name + '/' + app.version + '/' + path] = content;
    }
    const QString version = QStringLiteral("1.%1").arg(newest);
    archive["h5-prefixes.gsc"] = json({{QStringLiteral("v"), version}, {QStringLiteral("prefixes"), rules}});
    archive["h5-apps.gsc"] = json({{QStringLiteral("apps"), records}});
    return zip(archive);
}

App site(const std::string& host) {
    const QString folder = QStringLiteral(SITE_FOLDER "/PeloraDesktop/");
    App app;
    qint64 latest = 0; // s
    for (QDirIterator each(folder, QDir::Files, QDirIterator::Subdirectories); each.hasNext();) {
        QFile file(each.next());
        if (!file.open(QIODevice::ReadOnly))
            throw std::runtime_error("a page can't be read");
        app.files[file.fileName().mid(folder.size()).toStdString()] = file.readAll().toStdString();
        latest = std::max(latest, each.fileInfo().lastModified().toSecsSinceEpoch());
    }
    app.seq = int(latest);
    app.version = std::to_string(latest);
    app.mappingUrl = host + "/app/PeloraDesktop/";
    return app;
}

} // namespace service::packages
