#pragma once

#include "Faults.h"

#include <QString>

#include <deque>
#include <memory>
#include <thread>
#include <vector>

namespace service {

class Apis;
class Gateway;
class Telemetry;
class WebPackages;

struct LoggedRequest {
    std::string method;
    std::string target; // path and query as sent
    httplib::Headers headers;
    std::string body;
};

// A stand-in for the music service on loopback: pages, songs with ranges,
// pictures, the update feed and the gateway. Runs inside tests and as the
// program pelora-service.
class DevelopmentService {
public:
    explicit DevelopmentService(int port = 0); // 0: any free port; throws when the port is taken
    ~DevelopmentService();
    DevelopmentService(const DevelopmentService&) = delete;
    DevelopmentService& operator=(const DevelopmentService&) = delete;

    int port() const { return port_; }
    std::string baseUrl() const; // http://127.0.0.1:port

    void setFault(const std::string& pathPrefix, Fault fault) { faults_.set(pathPrefix, std::move(fault)); }
    void clearFaults() { faults_.clear(); }

    // The last few thousand.
    std::vector<LoggedRequest> requests(const std::string& pathPrefix = "/") const;
    void clearRequests();

    // From now on: takes up the accounts that an earlier service left in the file,
    // and leaves its own there at the end.
    void keepUsersIn(const QString& file);

    // Adds routes of its own to a test; before the first request only.
    httplib::Server& server() { return server_; }
    Gateway& gateway() { return *gateway_; }
    Telemetry& telemetry() { return *telemetry_; }
    WebPackages& packages() { return *packages_; }

    // Answers with the content, or the part asked for, under this path's faults.
    void send(const httplib::Request& request, httplib::Response& response, std::string content,
              const std::string& type) const;

private:
    void addRoutes();

    httplib::Server server_;
    int port_ = 0;
    mutable std::mutex mutex_;
    Faults faults_{server_};
    std::deque<LoggedRequest> requests_;
    std::unique_ptr<Gateway> gateway_;
    std::unique_ptr<Telemetry> telemetry_;
    std::unique_ptr<Apis> apis_;
    std::unique_ptr<WebPackages> packages_;
    QString userFile_;
    std::thread thread_;
};

} // namespace service
