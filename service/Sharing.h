#pragma once

namespace service {

class DevelopmentService;

// What the service says of a shared object, and the short links that another
// service would make: GET /short_url/shorten.json?source=<key>&url_long=<url>.
void addSharing(DevelopmentService& service);

} // namespace service
