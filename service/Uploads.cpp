/*
 * Keeps uploaded files in memory under the key sent with them and serves them again. The two
 * handlers share ownership of the store, so it lives as long as they do, and its mutex guards the
 * map.
 */
#include "Uploads.h"

#include <map>
#include <memory>
#include <mutex>

namespace service {

void addUploadRoutes(httplib::Server& server) {
    struct Store {
        std::mutex mutex;
        std::map<std::string, httplib::MultipartFormData> files;
    };
    const auto store = std::make_shared<Store>();
    server.Post("/upload", [store](const httplib::Request& request, httplib::Response& response) {
        const std::string key = request.get_file_value("key").content;
        // A missing key reads as an empty one, so both give 400.
        if (key.empty() || !request.has_file("file")) {
            response.status = 400;
            return;
        }
        const std::lock_guard lock(store->mutex);
        // A second upload under the same key replaces the first.
        store->files[key] = request.get_file_value("file");
    });
    server.Get("/upload/([^@]+).*", [store](const httplib::Request& request, httplib::Response& response) {
        const std::lock_guard lock(store->mutex);
        const auto file = store->files.find(request.matches[1]);
        if (file == store->files.end())
            response.status = 404;
        else
            response.set_content(file->second.content, file->second.content_type);
    });
}

} // namespace service
