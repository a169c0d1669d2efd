/*
 * Carries out HTTP GETs with libcurl on the calling thread and turns headers, body and errors into
 * one answer, a run of bytes and an end. get() sets up the easy handle, Handles::run() drives it
 * until it is done, stopped or silent for too long, and the callbacks feed an Exchange on get()'s
 * stack. Handles go back to a small pool after use, and all of them share lookups and TLS
 * sessions, so later requests start faster. connectTo() uses the same loop to open a bare socket.
 */
#include "HttpTransfer.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <curl/curl.h>
#include <fcntl.h>
#include <mutex>
#include <new>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

namespace tonvale {
namespace {

using Clock = std::chrono::steady_clock;

// Names looked up and TLS sessions made by one transfer serve the others.
class SharedCaches {
public:
    // The static is made once even when threads race for it, which curl_global_init() relies on.
    // That's why the constructor and connectTo() call this before they make or take a handle.
    static CURLSH* handle() {
        static SharedCaches caches;
        return caches.share_;
    }

private:
    SharedCaches() {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        share_ = curl_share_init();
        curl_share_setopt(share_, CURLSHOPT_USERDATA, this);
        // Each kind of data has its own mutex. The kind of access is ignored, so that readers
        // exclude each other too.
        curl_share_setopt(
            share_, CURLSHOPT_LOCKFUNC, +[](CURL*, curl_lock_data data, curl_lock_access, void* self) {
                static_cast<SharedCaches*>(self)->locks_[data].lock();
            });
        curl_share_setopt(
            share_, CURLSHOPT_UNLOCKFUNC, +[](CURL*, curl_lock_data data, void* self) {
                static_cast<SharedCaches*>(self)->locks_[data].unlock();
            });
        curl_share_setopt(share_, CURLSHOPT_SHARE, CURL_LOCK_DATA_DNS);
        curl_share_setopt(share_, CURLSHOPT_SHARE, CURL_LOCK_DATA_SSL_SESSION);
    }

    CURLSH* share_;
    std::array<std::mutex, CURL_LOCK_DATA_LAST> locks_;
};

// Addresses come as people write them; spaces and letters beyond ASCII have to be escaped.
std::string escaped(const std::string& address) {
    constexpr char digits[] = "0123456789ABCDEF";
    std::string result;
    for (const char character : address) {
        const auto byte = uint8_t(character);
        // A space becomes %20 and an é in UTF-8 %C3%A9. A percent sign stays as it is, so what is
        // escaped already isn't escaped twice.
        if (byte <= ' ' || byte >= 0x7f)
            result += {'%', digits[byte >> 4], digits[byte & 15]};
        else
            result += character;
    }
    return result;
}

// The number at the front, whatever follows: "200-999/1000" gives 200. Without one, as in "*", the
// value stays -1.
int64_t numberIn(std::string_view text) {
    int64_t value = -1;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

// State of one GET, reached from curl's callbacks.
struct Exchange {
    CURL* easy;
    // Only references: the functions have to outlive the exchange, as the arguments of get() do.
    const std::function<bool(const HttpAnswer&)>& onAnswer;
    const std::function<bool(const uint8_t*, size_t)>& onBytes;
    HttpAnswer answer;
    std::string etag, lastModified, contentRange;
    bool answered = false;
    bool refused = false;
    // Handles::run() reads this through a reference, so each update by a callback puts off its
    // deadline.
    Clock::time_point lastProgress = Clock::now();

    void takeHeader(std::string_view line) {
        if (line.starts_with("HTTP/")) { // each redirect brings its own set
            etag.clear();
            lastModified.clear();
            contentRange.clear();
            return;
        }
        const size_t colon = line.find(':');
        if (colon == std::string_view::npos)
            return;
        std::string name(line.substr(0, colon));
        // Header names may come in any case.
        std::ranges::transform(name, name.begin(),
                               [](unsigned char letter) { return char(std::tolower(letter)); });
        std::string_view value = line.substr(colon + 1);
        // For a blank value the search gives npos, which min() cuts to the whole length; in the
        // next line npos + 1 becomes 0.
        value.remove_prefix(std::min(value.find_first_not_of(" \t"), value.size()));
        value = value.substr(0, value.find_last_not_of(" \t\r\n") + 1);
        // A weak ETag doesn't promise equal bytes, so parts of two answers couldn't be joined on
        // its word.
        if (name == "etag" && !value.starts_with("W/"))
            etag = value;
        else if (name == "last-modified")
            lastModified = value;
        else if (name == "content-range")
            contentRange = value;
    }

    // Some servers end an idle connection with this status: the next request on it takes
    // that for its answer and never reaches them.
    bool isFarewell() const {
        long status = 0;
        curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
        return status == 408 && usedKeptConnection();
    }

    bool usedKeptConnection() const {
        long made = 0;
        // Counts the connections this transfer had to open: none means it went over an old one.
        curl_easy_getinfo(easy, CURLINFO_NUM_CONNECTS, &made);
        return made == 0;
    }

    bool tellAnswer() {
        // Called for every piece of the body and again at the end, this asks onAnswer once and
        // repeats its verdict afterwards.
        if (std::exchange(answered, true))
            return !refused;
        long status = 0;
        curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
        curl_off_t length = -1;
        curl_easy_getinfo(easy, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
        answer.status = int32_t(status);
        answer.size = length;
        answer.validator = etag.empty() ? lastModified : etag;
        if (status == 206) { // "bytes 200-999/1000"
            const std::string_view range = contentRange;
            const size_t first = range.find_first_of("0123456789");
            const size_t slash = range.find('/');
            answer.from = first == range.npos ? -1 : numberIn(range.substr(first));
            answer.size = slash == range.npos ? -1 : numberIn(range.substr(slash + 1));
            // The size is withheld, but the part reaches to the end of the file: from 200 on, a
            // length of 800 makes 1000.
            if (answer.size < 0 && answer.from >= 0 && length >= 0) // "bytes 200-999/*"
                answer.size = answer.from + length;
        }
        refused = !onAnswer(answer);
        return !refused;
    }
};

// curl hands over the length as the third argument, the second being 1. Returning anything else
// than that length would end the transfer.
size_t onHeader(char* data, size_t, size_t size, void* exchange) {
    static_cast<Exchange*>(exchange)->takeHeader({data, size});
    static_cast<Exchange*>(exchange)->lastProgress = Clock::now();
    return size;
}

size_t onBody(char* data, size_t, size_t size, void* target) {
    auto* exchange = static_cast<Exchange*>(target);
    // Swallowed without a word to the callbacks, so that get() can still ask again on a new
    // connection.
    if (!exchange->answered && exchange->isFarewell())
        return size;
    if (!exchange->tellAnswer() || !exchange->onBytes(reinterpret_cast<const uint8_t*>(data), size)) {
        // The 0 below makes curl end with a write error; this flag tells get() that it was our
        // wish.
        exchange->refused = true;
        return 0;
    }
    // Taken after the callback, which may block for long: that time must not pass for silence of
    // the server.
    exchange->lastProgress = Clock::now();
    return size;
}

// Tells errors that another try may cure from those that would only come again; get() makes them
// broken or impossible.
bool mayPass(CURLcode code) {
    switch (code) {
    case CURLE_COULDNT_RESOLVE_PROXY:
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_CONNECT:
    case CURLE_PARTIAL_FILE:
    case CURLE_OPERATION_TIMEDOUT:
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_GOT_NOTHING:
    case CURLE_SEND_ERROR:
    case CURLE_RECV_ERROR:
    case CURLE_HTTP2:
    case CURLE_HTTP2_STREAM:
        return true;
    default:
        return false;
    }
}

} // namespace

struct HttpTransfer::Handles {
    CURL* easy = curl_easy_init();
    CURLM* multi = curl_multi_init();
    curl_slist* radioGreeting = curl_slist_append(nullptr, "ICY 200 OK");

    Handles() {
        if (!easy || !multi)
            throw std::bad_alloc();
    }
    ~Handles() {
        // connectTo() leaves the easy handle attached, and curl wants it detached before the
        // cleanup.
        curl_multi_remove_handle(multi, easy);
        curl_easy_cleanup(easy);
        curl_multi_cleanup(multi);
        curl_slist_free_all(radioGreeting);
    }

    // How the transfer ended; nothing when it was stopped or made no progress for too long.
    std::optional<CURLcode> run(const Clock::time_point& lastProgress, std::chrono::milliseconds patience,
                                const std::stop_token& stop) {
        curl_multi_add_handle(multi, easy);
        // This curl function may be called from another thread. It ends the poll below at once, or
        // the next one if none is running yet, so a stop is not missed.
        const std::stop_callback wake(stop, [this] { curl_multi_wakeup(multi); });
        while (!stop.stop_requested()) {
            int running = 0;
            curl_multi_perform(multi, &running);
            int left = 0;
            if (const CURLMsg* message = curl_multi_info_read(multi, &left))
                return message->data.result;
            // With a patience of 5000 ms and the last byte 1200 ms ago, 3800 ms are left. Rounding
            // up keeps a last fraction of a millisecond from counting as none.
            const auto rest =
                std::chrono::ceil<std::chrono::milliseconds>(lastProgress + patience - Clock::now());
            if (rest.count() <= 0)
                break;
            curl_multi_poll(multi, nullptr, 0, int(rest.count()), nullptr);
        }
        return {};
    }
};

// The handles of transfers that have ended, with the connections they keep: the next
// song of the same server needs none of its own.
struct HttpTransfer::Rested {
    std::mutex mutex;
    std::vector<std::unique_ptr<Handles>> handles;

    static Rested& instance() {
        static auto* const rested = new Rested; // never destroyed: transfers may end while the process does
        return *rested;
    }
};

HttpTransfer::HttpTransfer() {
    SharedCaches::handle();
    Rested& rested = Rested::instance();
    const std::lock_guard lock(rested.mutex);
    if (rested.handles.empty()) {
        handles_ = std::make_unique<Handles>();
    } else {
        // The one that rested last comes first: its connections have had the least time to be
        // closed by the server.
        handles_ = std::move(rested.handles.back());
        rested.handles.pop_back();
    }
}

HttpTransfer::~HttpTransfer() {
    constexpr size_t mostRested = 2; // a song has one for its file and one ahead of it
    Rested& rested = Rested::instance();
    const std::lock_guard lock(rested.mutex);
    // With the pool full, the handles stay with this object and are cleaned up with it.
    if (handles_ && rested.handles.size() < mostRested)
        rested.handles.push_back(std::move(handles_));
}

HttpTransfer::End HttpTransfer::get(const Request& request,
                                    const std::function<bool(const HttpAnswer&)>& onAnswer,
                                    const std::function<bool(const uint8_t*, size_t)>& onBytes,
                                    const std::stop_token& stop) {
    CURL* easy = handles_->easy;
    Exchange exchange{easy, onAnswer, onBytes, {}, {}, {}, {}};

    // Drops the options of the last request, among them pointers to an Exchange that is gone, but
    // leaves open connections alone.
    curl_easy_reset(easy);
    curl_easy_setopt(easy, CURLOPT_SHARE, SharedCaches::handle());
    // curl copies strings, so a temporary will do here and for the range.
    curl_easy_setopt(easy, CURLOPT_URL, escaped(request.address).c_str());
    curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(easy, CURLOPT_MAXREDIRS, 10L);
    // Old radio servers begin with this line instead of an HTTP one; curl then takes it for a 200.
    curl_easy_setopt(easy, CURLOPT_HTTP200ALIASES, handles_->radioGreeting);
    curl_easy_setopt(easy, CURLOPT_USERAGENT, "Tonvale");
    // Keeps curl from using signals, which don't go together with several threads.
    curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L); // don't wait for a name server when cancelled
    curl_easy_setopt(easy, CURLOPT_HEADERFUNCTION, onHeader);
    curl_easy_setopt(easy, CURLOPT_HEADERDATA, &exchange);
    curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, onBody);
    curl_easy_setopt(easy, CURLOPT_WRITEDATA, &exchange);
    curl_slist* headers = nullptr;
    if (request.from > 0) {
        // Open at its end: "5000-" asks for everything from byte 5000 on.
        curl_easy_setopt(easy, CURLOPT_RANGE, (std::to_string(request.from) + "-").c_str());
        // If the file has changed, the server then sends all of the new one with a 200 instead of
        // a part that doesn't fit.
        if (!request.ifRange.empty())
            headers = curl_slist_append(headers, ("If-Range: " + request.ifRange).c_str());
        curl_easy_setopt(easy, CURLOPT_HTTPHEADER, headers);
    }

    std::optional<CURLcode> result = handles_->run(exchange.lastProgress, request.patience, stop);
    // The protocol is unknown where the rest of an earlier answer stands in the way.
    if (!exchange.answered &&
        (exchange.isFarewell() || (result == CURLE_UNSUPPORTED_PROTOCOL && exchange.usedKeptConnection()))) {
        // A handle starts again only when it is taken off and added anew, which run() does. No
        // callback of the caller has been asked yet, so it doesn't notice the second try, and
        // there is no third.
        curl_multi_remove_handle(handles_->multi, easy);
        curl_easy_setopt(easy, CURLOPT_FRESH_CONNECT, 1L);
        // The second try gets the full patience, whatever the first has used up.
        exchange.lastProgress = Clock::now();
        result = handles_->run(exchange.lastProgress, request.patience, stop);
    }
    curl_multi_remove_handle(handles_->multi, easy);
    // Unlike strings, the list isn't copied by curl, so it must last until the transfer is over.
    curl_slist_free_all(headers);
    if (stop.stop_requested())
        return End::cancelled;
    if (result == CURLE_OK)
        return exchange.tellAnswer() ? End::complete : End::refused; // perhaps an answer without a body
    // Asked before mayPass(), which would take the write error for a final failure.
    if (exchange.refused)
        return End::refused;
    // No result means silence for too long, which may pass like a lost connection.
    return !result || mayPass(*result) ? End::broken : End::impossible;
}

int HttpTransfer::connectTo(const std::string& host, int port, std::chrono::milliseconds patience,
                            const std::stop_token& stop) {
    SharedCaches::handle();
    // Handles of its own that never go to the pool, as their options suit this purpose only.
    Handles handles;
    CURL* easy = handles.easy;
    curl_easy_setopt(easy, CURLOPT_URL, ("http://" + host + ":" + std::to_string(port)).c_str());
    curl_easy_setopt(easy, CURLOPT_CONNECT_ONLY, 1L);
    // The other protocol needs the host itself at the far end, not a proxy.
    curl_easy_setopt(easy, CURLOPT_NOPROXY, "*");
    curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);
    curl_socket_t active = CURL_SOCKET_BAD;
    // The start time given here never moves, so patience limits the whole of connecting and not
    // just a silence.
    if (handles.run(Clock::now(), patience, stop) != CURLE_OK ||
        curl_easy_getinfo(easy, CURLINFO_ACTIVESOCKET, &active) != CURLE_OK || active == CURL_SOCKET_BAD)
        return -1;
    // The copy outlives `handles`, and the caller has to close it. It is set to block, since
    // curl's sockets don't.
    const int socket = ::fcntl(active, F_DUPFD_CLOEXEC, 0); // the library closes its own
    ::fcntl(socket, F_SETFL, ::fcntl(socket, F_GETFL) & ~O_NONBLOCK);
    return socket;
}

} // namespace tonvale
