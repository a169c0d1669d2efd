#include "WebPackages.h"

#include "DevelopmentService.h"

#include <QCryptographicHash>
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

namespace service {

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

QJsonObject object(const std::string& text) {
    return QJsonDocument::fromJson(QByteArray::fromStdString(text)).object();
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

namespace packages {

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

Files package(Files files, const std::string& mappingUrl, const std::vector<std::string>& removed) {
    QJsonArray names;
    for (const auto& name : removed)
        names.append(text(name));
    const std::string list = signedList(files);
    files["app-res.gsc"] = list;
    files["app-info.gsc"] =
        json({{QStringLiteral("mappingUrl"), text(mappingUrl)}, {QStringLiteral("removedRes"), names}});
    return files;
}

} // namespace packages

WebPackages::WebPackages(DevelopmentService& service) : service_(service) {
    auto& server = service.server();
    server.Get(R"(/biduzuvu/5/gustline/(\d)/.+/settings\.json)", [this](const auto& request, auto& response) {
        const std::lock_guard lock(mutex_);
        response.set_content(document(std::stoi(request.matches[1])), "application/json");
    });
    server.Get(R"(/appconfig/.+/([^/]+)/app\.json)", [this](const auto& request, auto& response) {
        const std::lock_guard lock(mutex_);
        const std::string name = request.matches[1];
        const auto app = apps_.find(name);
        response.set_content(app == apps_.end() ? R"({"i":0})"
                                                : "{\"" + name + "\":" + appRecord(app->second) + "}",
                             "application/json");
    });
    server.Get(R"(/app/([^/]+)/app-(\d+)(-incr)?\.zip)",
               [this](const auto& request, auto& response) { sendArchive(request, response, false); });
    server.Get(R"(/img/([^/]+)/(i/)?(\d+)\.png)",
               [this](const auto& request, auto& response) { sendArchive(request, response, true); });
}

void WebPackages::publish(const std::string& name, App app) {
    const std::lock_guard lock(mutex_);
    bases_.try_emplace(name + '/' + app.version, app.files);
    apps_[name] = std::move(app);
}

void WebPackages::withdraw(const std::string& name) {
    const std::lock_guard lock(mutex_);
    apps_.erase(name);
}

void WebPackages::setVersion(const std::string& version) {
    const std::lock_guard lock(mutex_);
    version_ = version;
}

void WebPackages::setSettings(const std::string& settings) {
    const std::lock_guard lock(mutex_);
    settings_ = settings;
}

std::string WebPackages::appRecord(const App& app) const {
    return json({{QStringLiteral("v"), text(app.version)},
                 {QStringLiteral("s"), app.seq},
                 {QStringLiteral("t"), qint64(1'700'000'000'000)},
                 {QStringLiteral("f"), qint64(app.flag)}});
}

std::string WebPackages::document(int kind) const {
    const QString version = text(version_);
    if (kind == 0) {
        QJsonObject entry;
        for (const char* name : {"common", "package", "prefixes", "customs"})
            entry.insert(QLatin1String(name), version);
        return json(entry);
    }
    QJsonObject content = kind == 1 ? object(settings_) : QJsonObject();
    content.insert(QStringLiteral("v"), version);
    QJsonObject apps, prefixes;
    for (const auto& [name, app] : apps_) {
        if (kind == 6 && app.isOptional)
            apps.insert(text(name), app.seq);
        if (kind == 5 && !app.isOptional)
            apps.insert(text(name), object(appRecord(app)));
        prefixes.insert(text(app.mappingUrl), QJsonObject{{QStringLiteral("*"), text(name)}});
    }
    if (kind == 5 || kind == 6)
        content.insert(QStringLiteral("apps"), apps);
    if (kind == 7)
        content.insert(QStringLiteral("prefixes"), prefixes);
    return json(content);
}

void WebPackages::sendArchive(const httplib::Request& request, httplib::Response& response,
                              bool isPicture) const {
    const std::string name = request.matches[1];
    const int seq = std::stoi(request.matches[isPicture ? 3 : 2]);
    const bool isIncrement = request.matches[isPicture ? 2 : 3].length() > 0;
    packages::Files files;
    std::vector<std::string> removed;
    std::string mappingUrl;
    {
        const std::lock_guard lock(mutex_);
        const auto app = apps_.find(name);
        if (app == apps_.end() || app->second.seq != seq) {
            response.status = 404;
            return;
        }
        files = app->second.files;
        mappingUrl = app->second.mappingUrl;
        if (isIncrement) {
            for (const auto& [path, content] : bases_.at(name + '/' + app->second.version)) {
                const auto now = files.find(path);
                if (now == files.end())
                    removed.push_back(path);
                else if (now->second == content)
                    files.erase(now);
            }
        }
    }
    const std::string archive = packages::zip(packages::package(files, mappingUrl, removed));
    if (isPicture)
        service_.send(request, response, packages::hideInPicture(archive, unsigned(seq)), "image/png");
    else
        service_.send(request, response, archive, "application/zip");
}

} // namespace service
