#include "WebPackages.h"

#include "DevelopmentService.h"

#include <QDateTime>
#include <QJsonDocument>
#include <QJsonObject>

namespace service {

namespace {

std::string json(const QJsonObject& object) {
    return QJsonDocument(object).toJson(QJsonDocument::Compact).toStdString();
}

QJsonObject object(const std::string& text) {
    return QJsonDocument::fromJson(QByteArray::fromStdString(text)).object();
}

QString text(const std::string& value) {
    return QString::fromStdString(value);
}

} // namespace

WebPackages::WebPackages(DevelopmentService& service) : service_(service) {
    auto& server = service.server();
    server.Get(R"(/biduzuvu/5/gustline/(\d)/.+/settings\.json)", [this](const auto& request, auto& response) {
        const int kind = std::stoi(request.matches[1]);
        const std::lock_guard lock(mutex_);
        if (kind == 0 && siteSince_)
            takeSite();
        response.set_content(document(kind), "application/json");
    });
    server.Get(R"(/appconfig/.+/([^/]+)/app\.json)", [this](const auto& request, auto& response) {
        const std::lock_guard lock(mutex_);
        const std::string name = request.matches[1];
        const auto app = apps_.find(name);
        response.set_content(app == apps_.end() ? R"({"i":0})"
                                                : "{\"" + name + "\":" + packages::record(app->second) + "}",
                             "application/json");
    });
    server.Get(R"(/app/([^/]+)/app-(\d+)(-incr)?\.zip)",
               [this](const auto& request, auto& response) { sendArchive(request, response, false); });
    server.Get(R"(/img/([^/]+)/(i/)?(\d+)\.png)",
               [this](const auto& request, auto& response) { sendArchive(request, response, true); });
}

void WebPackages::publish(const std::string& name, App app) {
    const std::lock_guard lock(mutex_);
    auto& [base, changed] =
        versions_.try_emplace(name + '/' + app.version, Version{app.files, {}}).first->second;
    for (const auto& [path, content] : app.files) {
        if (const auto before = base.find(path); before == base.end() || before->second != content)
            changed.insert(path);
    }
    for (const auto& [path, content] : base) {
        if (!app.files.contains(path))
            changed.insert(path);
    }
    apps_[name] = std::move(app);
}

void WebPackages::withdraw(const std::string& name) {
    const std::lock_guard lock(mutex_);
    apps_.erase(name);
}

void WebPackages::publishSite() {
    const std::lock_guard lock(mutex_);
    siteSince_ = QDateTime::currentMSecsSinceEpoch();
}

void WebPackages::takeSite() {
    // Clients that know the pages from another port take these for another app.
    const std::string port = std::to_string(service_.port()), here = "pages-" + port;
    apps_["pages"] = packages::site();
    apps_[here] = packages::site("//127.0.0.1:" + port);
    // In ms: newer than what clients come with, and than what another port said before.
    version_ = std::to_string(std::max(apps_[here].seq * 1000LL + 1, siteSince_));
    // A changed page is there at the second reload, and a damaged file is noticed.
    settings_ = R"({"configUpdateInterval":1000,"verifySampleRate":{"pages":1,")" + here + R"(":1}})";
}

void WebPackages::setVersion(const std::string& version) {
    const std::lock_guard lock(mutex_);
    version_ = version;
}

void WebPackages::setSettings(const std::string& settings) {
    const std::lock_guard lock(mutex_);
    settings_ = settings;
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
            apps.insert(text(name), object(packages::record(app)));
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
            const auto& changed = versions_.at(name + '/' + app->second.version).changed;
            std::ranges::copy_if(changed, std::back_inserter(removed),
                                 [&](const std::string& path) { return !files.contains(path); });
            std::erase_if(files, [&](const auto& file) { return !changed.contains(file.first); });
        }
    }
    const std::string archive = packages::zip(packages::package(files, mappingUrl, removed, seq));
    if (isPicture)
        service_.send(request, response, packages::hideInPicture(archive, unsigned(seq)), "image/png");
    else
        service_.send(request, response, archive, "application/zip");
}

} // namespace service
