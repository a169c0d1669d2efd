#include "MediaSource.h"

#include "ContainerFormat.h"
#include "FileReader.h"
#include "LibrarySource.h"

extern "C" {
#include <libavutil/log.h>
}

namespace tonvale {
namespace {

std::string decodePercents(const std::string& text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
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

} // namespace

MediaSource::Opened MediaSource::open(const MediaRequest& request, std::shared_ptr<MediaSourceObserver>,
                                      std::stop_token stop) {
    av_log_set_level(AV_LOG_QUIET); // its lines would go to the client's standard error
    if (request.address.empty())
        return MediaFailure{source_result::emptyAddress};
    std::unique_ptr<DataReader> reader = FileReader::open(localPath(request.address));
    if (!reader)
        return MediaFailure{source_result::cannotOpen};
    const ContainerFormat format = identifyContainer(*reader, request.address);
    if (format.kind != ContainerFormat::Kind::library)
        return MediaFailure{source_result::cannotOpen, reader->httpStatus()};
    return LibrarySource::open(std::move(reader), format, std::move(stop));
}

} // namespace tonvale
