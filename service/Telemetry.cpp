/*
 * Receives telemetry packages over HTTP and keeps the readable ones in memory. A request's body
 * goes through resources(), which strips the form around it, then readTelemetryPackage(), which
 * checks and inflates it into two texts; these are split at "||" and stored as an event. One mutex
 * guards the events and the answer, since the server handles requests on several threads. The
 * handler captures this, so the object must outlive the server's use of it.
 */
#include "Telemetry.h"

#include "TelemetryDictionary.h"

#include <QtEndian>

#include <zlib.h>

namespace service {
namespace {

constexpr char allIsWell[] = R"({"success":"success"})";

// A CRC-16 that takes the lowest bit first and starts at 0; the single byte 1 gives 0xC0C1. The
// cast to quint8 keeps a negative char from setting the upper byte.
quint16 checksum(const QByteArray& data) {
    quint16 crc = 0;
    for (const char byte : data) {
        crc ^= quint8(byte);
        for (int bit = 0; bit < 8; ++bit)
            crc = quint16(crc & 1 ? crc >> 1 ^ 0xA001 : crc >> 1);
    }
    return crc;
}

// Reads without a range check, so callers compare sizes first. The offset needn't be aligned.
template <class Integer>
Integer number(const QByteArray& data, qsizetype offset) {
    return qFromBigEndian<Integer>(data.constData() + offset);
}

QByteArray inflated(const QByteArray& body, qsizetype size) {
    z_stream stream{};
    QByteArray plain(size, '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(body.constData()));
    stream.avail_in = uInt(body.size());
    stream.next_out = reinterpret_cast<Bytef*>(plain.data());
    stream.avail_out = uInt(size);
    inflateInit(&stream);
    const QByteArray dictionary = telemetryDictionary();
    // The stream asks for a preset dictionary, so the first call must stop with Z_NEED_DICT before
    // the dictionary can be set and the rest inflated. The output must fill the announced size
    // exactly.
    const bool whole = inflate(&stream, Z_FINISH) == Z_NEED_DICT &&
                       inflateSetDictionary(&stream, reinterpret_cast<const Bytef*>(dictionary.constData()),
                                            uInt(dictionary.size())) == Z_OK &&
                       inflate(&stream, Z_FINISH) == Z_STREAM_END && stream.avail_out == 0;
    inflateEnd(&stream);
    return whole ? plain : QByteArray();
}

// The one part of the form. Its opening delimiter has four hyphens, because the
// boundary itself begins with two.
QByteArray resources(const QByteArray& body) {
    const QByteArray start =
        "\r\n----iphone_BOUNDARY--\r\nContent-Disposition: form-data; name=\"resources\"; "
        "filename=\"resources\"\r\nContent-Type: application/octet-stream\r\n\r\n";
    const QByteArray end = "\r\n----iphone_BOUNDARY----\r\n";
    // An empty result is shorter than a package's head, so the reader turns it down as damaged.
    if (!body.startsWith(start) || !body.endsWith(end))
        return {};
    return body.sliced(start.size()).chopped(end.size());
}

} // namespace

std::optional<std::pair<QByteArray, QByteArray>> readTelemetryPackage(const QByteArray& package) {
    constexpr qsizetype head = 26;
    // The size is tested first because the reads depend on it. Bytes 0 to 3 hold the checksum of
    // all that follows them, 8 and 9 the compressed length, 10 and 11 the inflated one.
    if (package.size() < head || number<quint32>(package, 0) != checksum(package.sliced(4)) ||
        number<quint16>(package, 8) != package.size() - head)
        return std::nullopt;
    const QByteArray plain = inflated(package.sliced(head), number<quint16>(package, 10));
    // Each text follows its two-byte length: texts of 5 and 7 bytes make 16 in all. A failed
    // inflation gives an empty array, which the next test rejects before reading from it.
    const qsizetype session = plain.size() < 4 ? 0 : number<quint16>(plain, 0);
    if (plain.size() < session + 4 || number<quint16>(plain, session + 2) != plain.size() - session - 4)
        return std::nullopt;
    return std::pair(plain.sliced(2, session), plain.sliced(session + 4));
}

Telemetry::Telemetry(httplib::Server& server) : answer_(allIsWell) {
    server.Post("/rest/ur", [this](const httplib::Request& request, httplib::Response& response,
                                   const httplib::ContentReader& content) {
        // The library takes no text before the first delimiter; unlabelled it hands the form over as it is.
        const_cast<httplib::Request&>(request).headers.erase("Content-Type");
        QByteArray body;
        content([&](const char* data, size_t size) {
            body.append(data, qsizetype(size));
            return true;
        });
        // Unpacking happens before the lock is taken, so other requests wait only while an event
        // is stored.
        const auto texts = readTelemetryPackage(resources(body));
        const std::lock_guard lock(mutex_);
        if (texts) {
            events_.push_back({QString::fromUtf8(texts->first).split("||"),
                               QString::fromUtf8(texts->second).split("||"), size_t(body.size())});
        }
        // The answer that was set goes only to whole packages; a damaged one gets its own text
        // regardless.
        response.set_content(texts ? answer_ : R"({"success":"damaged"})", "application/json");
    });
}

std::vector<TelemetryEvent> Telemetry::events() const {
    const std::lock_guard lock(mutex_);
    return events_;
}

void Telemetry::reset() {
    const std::lock_guard lock(mutex_);
    events_.clear();
    answer_ = allIsWell;
}

void Telemetry::setAnswer(const std::string& answer) {
    const std::lock_guard lock(mutex_);
    answer_ = answer;
}

} // namespace service
