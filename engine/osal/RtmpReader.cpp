/*
 * Gives an RTMP stream as bytes in sequence through librtmp. open() refuses addresses with white
 * space; connect() then makes the socket itself, lends it to the library and has it start the
 * stream. After that readAt() pulls bytes and moves position_ on. A stop request shuts the socket
 * down, so that a library call blocked on it returns.
 */
#include "RtmpReader.h"

#include "HttpTransfer.h"

#include <csignal>
#include <librtmp/log.h>
#include <librtmp/rtmp.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/time.h>

namespace tonvale {
namespace {

// The library writes to its socket without saying that a lost connection must not end the process.
class WithoutBrokenPipe {
public:
    WithoutBrokenPipe() {
        sigemptyset(&pipe_);
        sigaddset(&pipe_, SIGPIPE);
        // The signal goes to the thread that writes, so this thread's mask is enough.
        pthread_sigmask(SIG_BLOCK, &pipe_, &before_);
    }
    ~WithoutBrokenPipe() {
        const timespec now{};
        // Takes a pending signal without waiting; left pending, it would strike as soon as the old
        // mask returns.
        while (sigtimedwait(&pipe_, nullptr, &now) > 0) {
        }
        pthread_sigmask(SIG_SETMASK, &before_, nullptr);
    }

private:
    sigset_t pipe_;
    sigset_t before_;
};

} // namespace

RtmpReader::RtmpReader(std::string address, std::stop_token stop)
    : address_(std::move(address)), stop_(std::move(stop)), rtmp_(RTMP_Alloc()) {
    RTMP_LogSetLevel(RTMP_LOGCRIT);
    RTMP_Init(rtmp_);
}

RtmpReader::~RtmpReader() {
    const WithoutBrokenPipe guard;
    // Waits for a callback running on another thread, so that shutdown() can't hit a descriptor
    // number already closed and given out again.
    hangUp_.reset();
    RTMP_Close(rtmp_);
    RTMP_Free(rtmp_);
}

std::unique_ptr<RtmpReader> RtmpReader::open(const std::string& address, std::chrono::milliseconds patience,
                                             std::stop_token stop) {
    // Behind a space the library would take options.
    if (address.find_first_of(" \t\r\n") != std::string::npos)
        return nullptr;
    std::unique_ptr<RtmpReader> reader(new RtmpReader(address, std::move(stop)));
    return reader->connect(patience) ? std::move(reader) : nullptr;
}

bool RtmpReader::connect(std::chrono::milliseconds patience) {
    const WithoutBrokenPipe guard;
    if (!RTMP_SetupURL(rtmp_, address_.data()) || rtmp_->Link.protocol != RTMP_PROTOCOL_RTMP)
        return false;
    // The library's own connecting can't be interrupted.
    const std::string host(rtmp_->Link.hostname.av_val, size_t(rtmp_->Link.hostname.av_len));
    const int socket = HttpTransfer::connectTo(host, rtmp_->Link.port, patience, stop_);
    if (socket < 0)
        return false;
    rtmp_->m_sb.sb_socket = socket;
    hangUp_.emplace(stop_, [socket] { ::shutdown(socket, SHUT_RDWR); });
    // 2500 ms become 2 s and 500000 µs.
    const timeval limit{patience.count() / 1000, patience.count() % 1000 * 1000};
    ::setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    return RTMP_Connect1(rtmp_, nullptr) && RTMP_ConnectStream(rtmp_, 0);
}

int32_t RtmpReader::readAt(int64_t position, uint8_t* target, int32_t size) {
    if (position != position_)
        return failed;
    const WithoutBrokenPipe guard;
    const int count = RTMP_Read(rtmp_, reinterpret_cast<char*>(target), size);
    // Zero bytes are the end only if the library has set a read status.
    if (count < 0 || (count == 0 && !rtmp_->m_read.status))
        return failed;
    position_ += count;
    return count;
}

} // namespace tonvale
