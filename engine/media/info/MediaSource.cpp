/*
 * Turns an address into a source of timed frames in two steps. First the address decides which
 * reader fetches the bytes: HTTP with or without a cache file, RTMP or a local file. Then the
 * container format decides which source class takes over that reader. Whatever fails on the way
 * comes back as a MediaFailure, not as an exception or a null source.
 */
#include "MediaSource.h"

#include "AdifSource.h"
#include "AsfSource.h"
#include "CachedHttpReader.h"
#include "ContainerFormat.h"
#include "FreeFormatSource.h"
#include "HttpWindowReader.h"
#include "LibrarySource.h"
#include "RtmpReader.h"
#include "ScrambledFile.h"

#include <strings.h>

extern "C" {
#include <libavutil/log.h>
}

namespace tonvale {
namespace {

// Only a percent sign with two hex digits behind it is replaced: "%4a" becomes "J", while "100%"
// stays as it is.
std::string decodePercents(const std::string& text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        // Setting bit 0x20 makes letters lower case and leaves digits alone. No match, or a place
        // behind the end, gives npos, which fails the test for below 16.
        const auto digit = [&](size_t at) {
            return at < text.size() ? std::string_view("0123456789abcdef").find(char(text[at] | 0x20))
                                    : std::string_view::npos;
        };
        if (text[i] == '%' && digit(i + 1) < 16 && digit(i + 2) < 16) {
            plain += char(digit(i + 1) << 4 | digit(i + 2));
            i += 2;
        } else {
            plain += text[i];
        }
    }
    return plain;
}

std::string localPath(const std::string& address) {
    constexpr std::string_view scheme = "file://";
    if (!address.starts_with(scheme))
        return address;
    // Between the slashes may stand a host: none or "localhost".
    const size_t path = address.find('/', scheme.size());
    return path == std::string::npos ? "" : decodePercents(address.substr(path));
}

bool isHttp(const std::string& address) {
    return strncasecmp(address.c_str(), "http://", 7) == 0 ||
           strncasecmp(address.c_str(), "https://", 8) == 0;
}

// The query and fragment are cut off first, so "list.m3u8?id=1" counts as well.
bool isPlaylist(const std::string& address) {
    return address.substr(0, address.find_first_of("?#")).ends_with(".m3u8");
}

MediaSource::Opened openContainer(std::unique_ptr<DataReader> reader, const std::string& address,
                                  LibrarySource::OpenNested openNested, std::stop_token stop) {
    // The format must be known before the reader is moved into a source. Without seeking, the
    // bytes are not examined at all.
    const ContainerFormat format = !reader->canSeek() ? flashVideo() : identifyContainer(*reader, address);
    switch (format.kind) {
    case ContainerFormat::Kind::library:
        return LibrarySource::open(std::move(reader), format, address, std::move(openNested),
                                   std::move(stop));
    case ContainerFormat::Kind::asf:
        return AsfSource::open(std::move(reader), format.start);
    case ContainerFormat::Kind::adif:
        return AdifSource::open(std::move(reader), format.start);
    case ContainerFormat::Kind::freeFormat:
        return FreeFormatSource::open(std::move(reader), format.start);
    case ContainerFormat::Kind::unknown:
        break;
    }
    // Only reached with the reader still here, so its status can be asked.
    return MediaFailure{source_result::cannotOpen, reader->httpStatus()};
}

} // namespace

MediaSource::Opened MediaSource::open(const MediaRequest& request,
                                      std::shared_ptr<MediaSourceObserver> observer, std::stop_token stop) {
    // Holds for the whole process, not just this source.
    av_log_set_level(AV_LOG_QUIET); // its lines would go to the client's standard error
    if (request.address.empty())
        return MediaFailure{source_result::emptyAddress};
    // A plain observer stands in, so the readers are given one in every case.
    if (!observer)
        observer = std::make_shared<MediaSourceObserver>();

    // Made before the source exists, because the HTTP readers need it from their first request.
    // The main reader and all nested ones share it.
    auto interruption = std::make_shared<Interruption>();
    std::unique_ptr<DataReader> reader;
    LibrarySource::OpenNested openNested;
    if (isHttp(request.address)) {
        const auto settings = [observer, interruption,
                               patience = request.patience](const std::string& address) {
            auto result = std::make_shared<HttpStreamSettings>();
            result->address = address;
            result->observer = observer;
            result->interruption = interruption;
            result->patience = patience;
            return result;
        };
        // Called while the library opens or reads a playlist, so it may outlive this function and
        // captures copies. Addresses other than HTTP are refused, which keeps a playlist from the
        // network away from local files. For local files and RTMP it stays empty, and
        // LibrarySource then refuses every nested address.
        openNested = [=](const std::string& address) -> std::unique_ptr<DataReader> {
            if (!isHttp(address))
                return nullptr;
            const auto nested = settings(address);
            nested->headerTold = true;
            return std::make_unique<HttpWindowReader>(nested, stop);
        };
        // A playlist in the cache file would pass for the whole song.
        if (request.cachePath.empty() || isPlaylist(request.address))
            reader = std::make_unique<HttpWindowReader>(settings(request.address), stop);
        else
            reader = std::make_unique<CachedHttpReader>(settings(request.address), request.cachePath, stop);
    } else if (request.address.starts_with("rtmp://")) {
        reader = RtmpReader::open(request.address, request.patience, stop);
    } else {
        reader = openLocalFile(localPath(request.address));
    }
    if (!reader)
        return MediaFailure{source_result::cannotOpen};

    Opened opened = openContainer(std::move(reader), request.address, std::move(openNested), std::move(stop));
    // Replaces the source's own default object, so that interrupt() on the source reaches the HTTP
    // readers made above. It has to happen before the caller gets the source.
    if (auto* source = std::get_if<std::unique_ptr<MediaSource>>(&opened))
        (*source)->interruption_ = std::move(interruption);
    return opened;
}

} // namespace tonvale
