#pragma once

#include <algorithm>

#include <arpa/inet.h>
#include <sys/resource.h>

namespace service {

// Ends this process's connections on a port that it serves. Idle ones would hold
// the server's end up for seconds, and the library doesn't tell which there are.
inline void endConnections(int port) {
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    for (int file = 0; file < int(std::min<rlim_t>(files.rlim_cur, 65536)); ++file) {
        sockaddr_in here{};
        socklen_t size = sizeof here;
        if (getsockname(file, reinterpret_cast<sockaddr*>(&here), &size) == 0 && here.sin_family == AF_INET &&
            ntohs(here.sin_port) == port)
            shutdown(file, SHUT_RDWR);
    }
}

} // namespace service
