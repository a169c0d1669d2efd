/*
 * Turns an event into the bytes that the telemetry service receives. traceLine() writes the event
 * as text; package() joins it to the session text, compresses both against the dictionary and puts
 * a header and a checksum in front. gzip() uses the same compressor with another wrapper and no
 * dictionary. A failed compression shows as an empty array, which package() turns into no package.
 */
#include "TelemetryPackage.h"

#include <QDateTime>
#include <QJsonDocument>
#include <QtEndian>

#include <array>

#include <zlib.h>

using namespace Qt::StringLiterals;

namespace telemetry {
namespace {

constexpr qsizetype largestText = 32'767;
constexpr qsizetype largestBody = 30'720;

QString orDash(const QString& text) {
    return text.isEmpty() ? u"-"_s : text;
}

// The map is ordered by key: b = [1,2] and a = 1 give "a=1,b=[1,2]". Commas and equals signs
// within values aren't escaped.
QString describe(const QVariantMap& properties) {
    QStringList pairs;
    for (auto entry = properties.cbegin(); entry != properties.cend(); ++entry) {
        if (entry.key().isEmpty())
            continue;
        const QJsonDocument nested = QJsonDocument::fromVariant(*entry); // null unless a list or a map
        pairs.append(
            entry.key() + u'=' +
            (nested.isNull() ? entry->toString() : QString::fromUtf8(nested.toJson(QJsonDocument::Compact))));
    }
    return pairs.join(u',');
}

template <class Integer>
QByteArray bigEndian(Integer value) {
    value = qToBigEndian(value);
    return QByteArray(reinterpret_cast<const char*>(&value), sizeof value);
}

// CRC-16/ARC.
quint16 checksum(const QByteArray& data) {
    // Worked out at compile time, one entry for each byte value. Entry 1, for example, is shifted
    // eight times and ends as 0xC0C1.
    static constexpr auto table = [] {
        std::array<quint16, 256> table{};
        for (unsigned byte = 0; byte < 256; ++byte) {
            unsigned crc = byte;
            for (int bit = 0; bit < 8; ++bit)
                crc = crc & 1 ? crc >> 1 ^ 0xA001 : crc >> 1;
            table[byte] = quint16(crc);
        }
        return table;
    }();
    quint16 crc = 0;
    for (const char byte : data)
        crc = quint16(crc >> 8 ^ table[(crc ^ quint8(byte)) & 0xFF]);
    return crc;
}

// Window bits for zlib: 15 gives a zlib wrapper, and 16 more a gzip one.
constexpr int zlibFormat = 15;
constexpr int gzipFormat = 15 + 16;

QByteArray compress(const QByteArray& data, int format, const QByteArray& dictionary = {}) {
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, format, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        return {};
    // zlib takes a dictionary only between initialisation and the first deflate(), and not for the
    // gzip format.
    if (!dictionary.isEmpty())
        deflateSetDictionary(&stream, reinterpret_cast<const Bytef*>(dictionary.constData()),
                             uInt(dictionary.size()));
    // deflateBound() gives room for the worst case, so a single deflate() with Z_FINISH is enough.
    QByteArray output(qsizetype(deflateBound(&stream, uLong(data.size()))), Qt::Uninitialized);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.constData()));
    stream.avail_in = uInt(data.size());
    stream.next_out = reinterpret_cast<Bytef*>(output.data());
    stream.avail_out = uInt(output.size());
    const bool finished = deflate(&stream, Z_FINISH) == Z_STREAM_END;
    output.truncate(finished ? qsizetype(stream.total_out) : 0);
    deflateEnd(&stream);
    return output;
}

} // namespace

QString traceLine(const Event& event, qint64 milliseconds) {
    // The readable time is in UTC+8 whatever the machine's zone: 1000 ms becomes "1970-01-01
    // 08:00:01", followed by "1000".
    const QDateTime time = QDateTime::fromSecsSinceEpoch(milliseconds / 1000, Qt::OffsetFromUTC, 8 * 3600);
    const QStringList fields = {
        time.toString(u"yyyy-MM-dd HH:mm:ss"_s),
        QString::number(milliseconds),
        event.page.isNull() ? u"ZK"_s : event.page,
        QString::number(event.id),
        orDash(event.arg1),
        orDash(event.arg2),
        orDash(event.arg3),
        orDash(describe(event.properties)),
    };
    return fields.join(u"||"_s);
}

std::optional<QByteArray> package(const QString& sessionText, const QString& traceLine,
                                  const QByteArray& dictionary) {
    const QByteArray session = sessionText.toUtf8();
    const QByteArray trace = traceLine.toUtf8();
    // The 4 are the two length prefixes of 2 bytes each: texts of 300 and 200 bytes make 504. The
    // sum must fit the 16-bit field in the header.
    const qsizetype size = session.size() + trace.size() + 4;
    if (session.isEmpty() || session.size() > largestText || trace.size() + 2 > largestText || size > 0xFFFF)
        return std::nullopt;
    const QByteArray plain =
        bigEndian(quint16(session.size())) + session + bigEndian(quint16(trace.size())) + trace;
    const QByteArray body = compress(plain, zlibFormat, dictionary);
    if (body.isEmpty() || body.size() > largestBody)
        return std::nullopt;
    // The header is 4 + 2 + 2 + 14 = 22 bytes, and the checksum covers it together with the body.
    // The checksum itself goes in front, widened to 4 bytes, so the body starts at byte 26.
    const QByteArray content = bigEndian(quint32(0)) + bigEndian(quint16(body.size())) +
                               bigEndian(quint16(size)) + QByteArray(14, '\0') + body;
    return bigEndian(quint32(checksum(content))) + content;
}

QByteArray gzip(const QByteArray& data) {
    return compress(data, gzipFormat);
}

} // namespace telemetry
