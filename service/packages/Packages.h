#pragma once

#include <map>
#include <string>
#include <vector>

// Packages of hosted pages as their service publishes them: signed with a key
// that only serves development.
namespace service::packages {

using Files = std::map<std::string, std::string>; // content by path

std::string certificate(); // of the signer: DER in Base64
std::string sign(const std::string& text);
std::string signedList(const Files& files); // "app-res.gsc"
std::string zip(const Files& files);
std::string hideInPicture(const std::string& archive, unsigned long long seq);

// The files with their list and "app-info.gsc". `mappingUrl`: "//host/path/", where pages find them.
// With the package's number the list vouches for "app-info.gsc", too.
Files package(Files files, const std::string& mappingUrl, const std::vector<std::string>& removed = {},
              int seq = 0);

struct App {
    int seq = 1;
    std::string version = "1.0";
    std::string mappingUrl;
    Files files;
    unsigned flag = 5;       // priority, kind, how it is packed
    bool isOptional = false; // not in the main table
};
std::string record(const App& app); // what the table of apps says of it: JSON

// "preload_packageapp.zip": what a client comes with, by the apps' names. Its rules are older
// than any service's, and replace those that an earlier client came with.
std::string preload(const std::map<std::string, App>& apps);

// The pages of the folder `site` as they are now, each change a new version, for the host
// where clients look for them.
App site(const std::string& host = "//h5.pelora.example");

} // namespace service::packages
