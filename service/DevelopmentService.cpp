#include "DevelopmentService.h"

#include "Files.h"
#include "Gateway.h"
#include "GatewayMusic.h"
#include "Pictures.h"
#include "Sharing.h"
#include "Telemetry.h"
#include "Uploads.h"

#include <functional>
#include <stdexcept>

namespace service {

namespace {

constexpr char updateFeed[] = R"(<?xml version="1.0" encoding="utf-8"?>
<rss version="2.0">
  <channel>
    <title>Pelora</title>
    <item>
      <title>7.0.6</title>
      <description>The version under development.</description>
      <enclosure url="%BASE%/download/PeloraMac.html" version="7.0.6" length="0" type="text/html"/>
    </item>
  </channel>
</rss>
)";

std::string entityTag(const std::string& content) {
    return '"' + std::to_string(std::hash<std::string>()(content)) + '"';
}

} // namespace

DevelopmentService::DevelopmentService(int port) {
    m_server.new_task_queue = [] { return new httplib::ThreadPool(32); }; // pages keep connections open
    m_server.set_keep_alive_timeout(1);                                   // so that stop() is quick
    m_server.set_tcp_nodelay(true);                                       // or every small answer waits 40 ms
    // By itself the library shares its port with whoever comes second.
    m_server.set_socket_options([](socket_t socket) {
        const int yes = 1;
        setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    });
    m_server.set_pre_routing_handler([this](const httplib::Request& request, httplib::Response& response) {
        {
            const std::lock_guard lock(m_mutex);
            m_requests.push_back({request.method, request.target, request.headers, request.body});
        }
        const auto fault = faultFor(request.path);
        std::this_thread::sleep_for(fault.delay);
        if (!fault.status)
            return httplib::Server::HandlerResponse::Unhandled;
        response.status = *fault.status;
        return httplib::Server::HandlerResponse::Handled;
    });
    addRoutes();
    if (port == 0)
        m_port = m_server.bind_to_any_port("127.0.0.1");
    else if (m_server.bind_to_port("127.0.0.1", port))
        m_port = port;
    if (m_port <= 0)
        throw std::runtime_error("port " + std::to_string(port) + " is taken");
    addMusicApis(*m_gateway, baseUrl());
    m_thread = std::thread([this] { m_server.listen_after_bind(); });
    while (!m_server.is_running())
        std::this_thread::yield();
}

DevelopmentService::~DevelopmentService() {
    m_server.stop();
    m_thread.join();
}

std::string DevelopmentService::baseUrl() const {
    return "http://127.0.0.1:" + std::to_string(m_port);
}

void DevelopmentService::setFault(const std::string& pathPrefix, Fault fault) {
    const std::lock_guard lock(m_mutex);
    m_faults[pathPrefix] = std::move(fault);
}

void DevelopmentService::clearFaults() {
    const std::lock_guard lock(m_mutex);
    m_faults.clear();
}

Fault DevelopmentService::faultFor(const std::string& path) const {
    const std::lock_guard lock(m_mutex);
    for (const auto& [prefix, fault] : m_faults) {
        if (path.starts_with(prefix))
            return fault;
    }
    return {};
}

std::vector<LoggedRequest> DevelopmentService::requests(const std::string& pathPrefix) const {
    const std::lock_guard lock(m_mutex);
    std::vector<LoggedRequest> found;
    for (const auto& request : m_requests) {
        if (request.target.starts_with(pathPrefix))
            found.push_back(request);
    }
    return found;
}

void DevelopmentService::clearRequests() {
    const std::lock_guard lock(m_mutex);
    m_requests.clear();
}

void DevelopmentService::send(const httplib::Request& request, httplib::Response& response,
                              std::string content, const std::string& type) const {
    const auto fault = faultFor(request.path);
    const auto tag = fault.etag.value_or(entityTag(content));
    response.set_header("ETag", tag);
    response.set_header("Accept-Ranges", "bytes");
    if (request.get_header_value("If-None-Match") == tag) {
        response.status = 304;
        return;
    }
    // The library applies ranges by itself and doesn't know If-Range.
    if (request.has_header("If-Range") && request.get_header_value("If-Range") != tag)
        const_cast<httplib::Request&>(request).ranges.clear();

    if (!fault.cutAfter && !fault.bytesPerSecond) {
        response.set_content(std::move(content), type);
        return;
    }
    const auto size = content.size();
    // The library asks for the rest until it has all.
    const auto provide = [content = std::move(content), left = fault.cutAfter.value_or(size),
                          rate = fault.bytesPerSecond](size_t offset, size_t length, auto& sink) mutable {
        const auto part = std::min({length, left, rate ? *rate / 20 + 1 : length});
        sink.write(content.data() + offset, part);
        left -= part;
        if (rate)
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        return left > 0 || part == length;
    };
    response.set_content_provider(size, type, provide);
}

void DevelopmentService::addRoutes() {
    m_gateway = std::make_unique<Gateway>(*this);
    m_telemetry = std::make_unique<Telemetry>(m_server);
    addUploadRoutes(m_server);
    addSharing(*this);
    m_server.Get(R"(/(app|audio)/(.+))", [this](const auto& request, auto& response) {
        const auto file = readFile(request.matches[1], request.matches[2]);
        if (file)
            send(request, response, file->content, file->type);
        else
            response.status = 404;
    });
    m_server.Get(R"(/img/(.+))", [this](const auto& request, auto& response) {
        const std::string name = request.matches[1];
        if (name.starts_with("slow"))
            std::this_thread::sleep_for(std::chrono::seconds(1));
        const auto picture = name.starts_with("missing") ? std::string() : drawPicture(name);
        if (picture.empty())
            response.status = 404;
        else
            send(request, response, picture, "image/jpeg");
    });
    // Pictures that pages upload, until the service ends.
    const auto uploads = std::make_shared<std::map<std::string, httplib::MultipartFormData>>();
    m_server.Post("/upload", [this, uploads](const auto& request, auto& response) {
        if (!request.has_file("key") || !request.has_file("file")) {
            response.status = 400;
            return;
        }
        const std::lock_guard lock(m_mutex);
        (*uploads)[request.get_file_value("key").content] = request.get_file_value("file");
    });
    m_server.Get("/upload/([^/@]+)", [this, uploads](const auto& request, auto& response) {
        const std::lock_guard lock(m_mutex);
        const auto picture = uploads->find(request.matches[1]);
        if (picture == uploads->end())
            response.status = 404;
        else
            response.set_content(picture->second.content, picture->second.content_type);
    });
    m_server.Get("/pc", [](const auto&, auto&) {}); // the usage ping; the log of requests keeps it
    m_server.Get("/images/album/default.png", [this](const auto& request, auto& response) {
        send(request, response, drawPicture("default@300w_300h_"), "image/jpeg");
    });
    m_server.Get("/music/desktop-app/PeloraMac.xml", [this](const auto& request, auto& response) {
        std::string feed = updateFeed;
        const std::string place = "%BASE%";
        feed.replace(feed.find(place), place.size(), baseUrl());
        send(request, response, feed, "application/rss+xml");
    });
}

} // namespace service
