/*
 * Answers HTTP requests on loopback from a pool of threads. Each request is first logged and
 * matched with a fault, which may delay it or answer it with a mere status. Otherwise a route
 * runs, and those here that deliver content pass it to send(), which adds the entity tag and slows
 * or cuts the body. The fault reaches send() through a variable of the thread, so both steps must
 * run on the same one. The port must be bound before anything asks for the base address.
 */
#include "DevelopmentService.h"

#include "Files.h"
#include "Gateway.h"
#include "Pictures.h"
#include "ServerConnections.h"
#include "Telemetry.h"
#include "Uploads.h"
#include "WebPackages.h"
#include "apis/Apis.h"

#include <ctime>
#include <functional>
#include <iomanip>
#include <limits>
#include <locale>
#include <sstream>
#include <stdexcept>

namespace service {

namespace {

// %BASE% must stay in the text: the route replaces its first occurrence, and without one replace()
// would throw.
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

constexpr char updateFeedPath[] = "/music/desktop-app/PeloraMac.xml";
constexpr char updateFeedType[] = "application/rss+xml";

// The same content gets the same tag as long as the program runs; std::hash promises no more than
// that.
std::string entityTag(const std::string& content) {
    return '"' + std::to_string(std::hash<std::string>()(content)) + '"';
}

constexpr size_t remembered = 10'000; // requests

// Of the request that this thread answers.
thread_local Fault currentFault;

} // namespace

DevelopmentService::DevelopmentService(int port) {
    // A thread each for the connections that clients and pages keep open.
    server_.new_task_queue = [] { return new httplib::ThreadPool(64); };
    server_.set_keep_alive_timeout(60);
    server_.set_keep_alive_max_count(std::numeric_limits<int>::max());
    server_.set_tcp_nodelay(true); // or every small answer waits 40 ms
    // By itself the library shares its port with whoever comes second.
    server_.set_socket_options([](socket_t socket) {
        // Lets the port be bound again while connections of an earlier run linger. A second
        // listener still fails, which is how the constructor notices a taken port.
        const int yes = 1;
        setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    });
    server_.set_pre_routing_handler([this](const httplib::Request& request, httplib::Response& response) {
        currentFault = faults_.take(request.path); // in the order in which they can be seen to come
        {
            const std::lock_guard lock(mutex_);
            // Logged before the delay and the status below, so a request that is held up or
            // refused shows in requests() too.
            requests_.push_back({request.method, request.target, request.headers, request.body});
            if (requests_.size() > remembered)
                requests_.pop_front();
        }
        // Waits without the lock, so other requests go on meanwhile, and clearing the faults ends
        // the wait early. Where no fault was found the future is empty, and waiting on it would be
        // undefined.
        if (currentFault.cleared.valid())
            currentFault.cleared.wait_for(currentFault.delay);
        if (!currentFault.status)
            return httplib::Server::HandlerResponse::Unhandled;
        response.status = *currentFault.status;
        return httplib::Server::HandlerResponse::Handled;
    });
    server_.set_post_routing_handler([](const httplib::Request&, httplib::Response& response) {
        // Without Qt, which may be gone already when the program ends amid an answer.
        const std::time_t now = std::time(nullptr);
        std::tm utc{};
        std::ostringstream date;
        date.imbue(std::locale::classic());
        date << std::put_time(gmtime_r(&now, &utc), "%a, %d %b %Y %H:%M:%S GMT");
        response.set_header("Date", date.str());
    });
    addRoutes();
    if (port == 0)
        port_ = server_.bind_to_any_port("127.0.0.1");
    else if (server_.bind_to_port("127.0.0.1", port))
        port_ = port;
    // Thrown before thread_ starts, as destroying a thread that wasn't joined would end the
    // program.
    if (port_ <= 0)
        throw std::runtime_error("port " + std::to_string(port) + " is taken");
    apis_ = std::make_unique<Apis>(*gateway_, server_, baseUrl());
    thread_ = std::thread([this] { server_.listen_after_bind(); });
    // stop() does nothing to a server that isn't running yet, so a service destroyed at once would
    // wait for ever in join().
    while (!server_.is_running())
        std::this_thread::yield();
}

DevelopmentService::~DevelopmentService() {
    clearFaults(); // nobody waits for delayed answers now
    server_.stop();
    endConnections(port_);
    // After this no request is being answered, so the accounts can be saved without the lock that
    // keepUsersIn() takes.
    thread_.join();
    if (!userFile_.isEmpty() && !apis_->users.save(userFile_))
        std::fprintf(stderr, "Couldn't keep the accounts in %s\n", qUtf8Printable(userFile_));
}

void DevelopmentService::keepUsersIn(const QString& file) {
    const std::lock_guard lock(apis_->mutex);
    userFile_ = file;
    apis_->users.load(file);
}

std::string DevelopmentService::baseUrl() const {
    return "http://127.0.0.1:" + std::to_string(port_);
}

std::vector<LoggedRequest> DevelopmentService::requests(const std::string& pathPrefix) const {
    const std::lock_guard lock(mutex_);
    std::vector<LoggedRequest> found;
    for (const auto& request : requests_) {
        // Compares with the target, so the prefix may reach into the query, as in /pc?a=1; faults
        // look at the path alone.
        if (request.target.starts_with(pathPrefix))
            found.push_back(request);
    }
    return found;
}

void DevelopmentService::clearRequests() {
    const std::lock_guard lock(mutex_);
    requests_.clear();
}

void DevelopmentService::send(const httplib::Request& request, httplib::Response& response,
                              std::string content, const std::string& type) const {
    const auto tag = currentFault.etag.value_or(entityTag(content));
    response.set_header("ETag", tag);
    response.set_header("Accept-Ranges", "bytes");
    if (request.get_header_value("If-None-Match") == tag) {
        response.status = 304;
        return;
    }
    // The library applies ranges by itself and doesn't know If-Range.
    if (request.has_header("If-Range") && request.get_header_value("If-Range") != tag)
        const_cast<httplib::Request&>(request).ranges.clear();

    // Delay and status were dealt with before routing. A cut of 0 counts too, as the test is
    // whether a value is there: the body then ends before its first byte.
    if (currentFault.cutAfter || currentFault.bytesPerSecond)
        sendFaulty(response, std::move(content), type, currentFault);
    else
        response.set_content(std::move(content), type);
}

void DevelopmentService::addRoutes() {
    gateway_ = std::make_unique<Gateway>(*this);
    telemetry_ = std::make_unique<Telemetry>(server_);
    addUploadRoutes(server_);
    packages_ = std::make_unique<WebPackages>(*this); // before files and pictures, whose paths begin alike
    server_.Get(R"(/(app|audio)/(.+))", [this](const auto& request, auto& response) {
        // /audio/a/b.mp3 gives the folder audio and the path a/b.mp3.
        const auto file = readFile(request.matches[1], request.matches[2]);
        if (file)
            send(request, response, file->content, file->type);
        else
            response.status = 404;
    });
    server_.Get(R"(/img/(.+))", [this](const auto& request, auto& response) {
        const std::string name = request.matches[1];
        // The name picks the behaviour: slow1.jpg comes a second late, missing1.jpg not at all.
        // Clearing the faults doesn't shorten this pause.
        if (name.starts_with("slow"))
            std::this_thread::sleep_for(std::chrono::seconds(1));
        const auto picture = name.starts_with("missing") ? std::string() : drawPicture(name);
        if (picture.empty())
            response.status = 404;
        else
            send(request, response, picture, "image/jpeg");
    });
    server_.Get("/pc", [](const auto&, auto&) {}); // the usage ping; the log of requests keeps it
    server_.Get(R"(/images/album/(default\.png(?:@.+)?))", [this](const auto& request, auto& response) {
        send(request, response, drawPicture(request.matches[1]), "image/png");
    });
    server_.Get(updateFeedPath, [this](const auto& request, auto& response) {
        std::string feed = updateFeed;
        const std::string place = "%BASE%";
        feed.replace(feed.find(place), place.size(), baseUrl());
        send(request, response, feed, updateFeedType);
    });
}

} // namespace service
