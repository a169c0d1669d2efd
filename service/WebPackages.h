#pragma once

#include "Packages.h"

#include <mutex>
#include <set>

namespace httplib {
struct Request;
struct Response;
} // namespace httplib

namespace service {

class DevelopmentService;

// What the cache of packages asks for: configuration documents and archives.
// Publishing again raises an app's number; with the same version, clients are
// offered the changes since that version's first package.
class WebPackages {
public:
    explicit WebPackages(DevelopmentService& service);

    using App = packages::App;
    void publish(const std::string& name, App app);
    void withdraw(const std::string& name);
    void publishSite(); // the service's pages, as they are whenever a client looks for news
    void setVersion(const std::string& version); // of all documents
    // Further settings of the cache: JSON members, {"verifySampleRate":{"shop":1}}
    void setSettings(const std::string& settings);

private:
    void takeSite();
    std::string document(int kind) const;
    void sendArchive(const httplib::Request& request, httplib::Response& response, bool isPicture) const;

    DevelopmentService& service_;
    mutable std::mutex mutex_;
    std::string version_ = "0"; // nothing to fetch
    std::string settings_ = "{}";
    long long siteSince_ = 0; // when the pages began to be published, in ms; 0: they aren't
    std::map<std::string, App> apps_;
    struct Version {
        packages::Files base;          // of the first package
        std::set<std::string> changed; // in any since: clients may have any of them
    };
    std::map<std::string, Version> versions_; // by name and version
};

} // namespace service
