#pragma once

#include <httplib.h>

namespace service {

// POST /upload takes a form with "key" and "file", as the picture store does;
// the file is then at /upload/<key>.
void addUploadRoutes(httplib::Server& server);

} // namespace service
