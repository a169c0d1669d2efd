#pragma once

#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace httplib {
struct Request;
struct Response;
} // namespace httplib

namespace service {

class DevelopmentService;

// Packages of hosted pages as their service publishes them: signed with a key
// that only serves development.
namespace packages {

using Files = std::map<std::string, std::string>; // content by path

std::string certificate(); // of the signer: DER in Base64
std::string sign(const std::string& text);
std::string signedList(const Files& files); // "app-res.gsc"
std::string zip(const Files& files);
std::string hideInPicture(const std::string& archive, unsigned long long seq);

// The files with their list and "app-info.gsc". `mappingUrl`: "//host/path/", where pages find them.
Files package(Files files, const std::string& mappingUrl, const std::vector<std::string>& removed = {});

} // namespace packages

// What the cache of packages asks for: configuration documents and archives.
// Publishing again raises an app's number; with the same version, clients are
// offered the changes since that version's first package.
class WebPackages {
public:
    explicit WebPackages(DevelopmentService& service);

    struct App {
        int seq = 1;
        std::string version = "1.0";
        std::string mappingUrl;
        packages::Files files;
        unsigned flag = 5;       // priority, kind, how it is packed
        bool isOptional = false; // not in the main table
    };
    void publish(const std::string& name, App app);
    void withdraw(const std::string& name);
    void setVersion(const std::string& version); // of all documents
    // Further settings of the cache: JSON members, {"verifySampleRate":{"shop":1}}
    void setSettings(const std::string& settings);

private:
    std::string document(int kind) const;
    std::string appRecord(const App& app) const;
    void sendArchive(const httplib::Request& request, httplib::Response& response, bool isPicture) const;

    DevelopmentService& service_;
    mutable std::mutex mutex_;
    std::string version_ = "0"; // nothing to fetch
    std::string settings_ = "{}";
    std::map<std::string, App> apps_;
    std::map<std::string, packages::Files> bases_; // by name and version
};

} // namespace service
