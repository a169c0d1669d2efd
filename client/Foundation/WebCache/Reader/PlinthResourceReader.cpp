/*
 * Answers an address from the installed packages: finds the app and file, reads the file, checks
 * it against the package's list and builds the response headers. A Reader serves one request; its
 * source_ carries what is known of the answer to headerOf, even when there is no data. A combined
 * address is first tried as a single file and then part by part. Files that are missing or fail
 * the check are marked in the statistics, so that their app is installed again.
 */
#include "PlinthResourceReader.h"

#include "Base/Core/LQLogFactory.h"
#include "PlinthURLInfo.h"
#include "WebCache/Monitor/PlinthMonitorInfo.h"
#include "WebCache/PlinthError.h"
#include "WebCache/PlinthStore.h"
#include "WebCache/QZVUtils.h"

#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

constexpr char libraryVersion[] = "10.0.6";

// What the headers tell of an answer.
struct Source {
    PlinthURLInfo info;
    QJsonObject header; // the file's own
    PlinthAppVisitMonitorInfo times;
};

double elapsed(const QElapsedTimer& timer) { // ms
    return double(timer.nsecsElapsed()) / 1e6;
}

QLatin1StringView fromTypeString(PlinthURLInfo::FromType type) {
    switch (type) {
    case PlinthURLInfo::PackageApp:
        return "PackageApp"_L1;
    case PlinthURLInfo::Plinth1:
        return "Plinth 1.0"_L1;
    case PlinthURLInfo::Plinth2:
        return "Plinth 2.0"_L1;
    case PlinthURLInfo::MiniApp:
        return "MiniApp"_L1;
    default:
        return "Network"_L1;
    }
}

void warn(const QString& message) {
    LQLog(u"Plinth"_s, u"Plinth: "_s + message, LQLogWarn);
}

class Reader {
public:
    // One configuration for the whole request, so that a change in between doesn't mix old and new
    // switches.
    explicit Reader(PlinthStore& store) : store_(store), common_(store.common.currentConfig()) {}

    std::optional<QByteArray> read(const QString& url);
    const std::optional<Source>& source() const { return source_; }

private:
    // Counts the visit; an app that isn't here is asked for by the next update.
    void visit(const PlinthURLInfo& info);
    void fail(const PlinthURLInfo& info, const LQError& error); // what should be right isn't
    std::optional<QByteArray> readFile(Source& source, bool mayBeCombo = false);
    bool verify(Source& source, const QByteArray& data);
    std::optional<QByteArray> readCombo(const QString& url);

    PlinthStore& store_;
    const std::shared_ptr<const PlinthCommonConfig> common_;
    std::optional<Source> source_;
};

void Reader::visit(const PlinthURLInfo& info) {
    store_.statistics.access(info.appName, common_->packageAccessInterval);
    if (info.fromType != PlinthURLInfo::Network)
        return;
    // A Network info from infoWithURL always has an error, which the dereference relies on.
    warn(
        u"Read app config failed, will read online, url: %1, error: %2"_s.arg(info.url, info.error->message));
    PlinthMonitor::reportAppVisit(info.appName, info.seq, info.error);
    if (common_->isAutoRegisterApp)
        store_.registerApp(info.appName);
}

void Reader::fail(const PlinthURLInfo& info, const LQError& error) {
    warn(u"Local file failed, will read online, path: %1, error: %2"_s.arg(info.originPath, error.message));
    PlinthMonitor::reportAppVisit(info.appName, info.seq, error);
    store_.statistics.markReinstall(info.appName);
}

bool Reader::verify(Source& source, const QByteArray& data) {
    const PlinthURLInfo& info = source.info;
    const auto list =
        store_.resources.getResource(info.folder, info.appName, info.seq, &source.times.readAppResTime);
    if (list->error()) {
        // Shipped packages may come without a list, and without a signer there are no others.
        // A list that isn't what was signed vouches for nothing.
        if (list->error()->code == PlinthListUnreadable || !store_.signature.isUsable())
            return true;
        fail(info, *list->error());
        return false;
    }
    const PlinthResourceInfo* const entry = list->getResourceInfo(info.originPath);
    if (!entry) {
        // The package isn't damaged, so nothing is marked for reinstallation. `info` refers to
        // source.info and sees the error set here, which for a single file also ends up in the
        // response.
        source.info.error =
            plinthError(PlinthNotResource, u"Not Plinth (%1) resource: %2"_s.arg(info.seq).arg(info.url));
        PlinthMonitor::reportWarning(info.appName, *info.error);
        return false;
    }
    source.header = entry->header;
    // An app without a rate of its own has 0 here. Skipped checks leave verifyTime at 0, and the
    // answer then has no X-Plinth-VerifyTime header.
    if (data.isEmpty() || // missing, not changed
        !QZVUtils::testSampleRate(common_->verifySampleRate[info.appName].toVariant().toDouble()))
        return true;
    QElapsedTimer timer;
    timer.start();
    const bool isRight = entry->verifyResource(data);
    source.times.verifyTime += elapsed(timer);
    if (!isRight)
        fail(info,
             plinthError(PlinthFileDigest,
                         u"%1-%2 %3 verify failed"_s.arg(info.appName).arg(info.seq).arg(info.originPath)));
    return isRight;
}

std::optional<QByteArray> Reader::readFile(Source& source, bool mayBeCombo) {
    QElapsedTimer timer;
    timer.start();
    QFile file(source.info.filePath());
    const QByteArray data = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    source.times.readTime = elapsed(timer);
    // Perhaps just a combined address that is no file itself: read() goes on with its parts, and
    // nothing is marked as missing.
    if (data.isEmpty() && mayBeCombo)
        return {};
    // Also with empty data: a file the list doesn't name is then reported as no resource, and the
    // app isn't marked for reinstallation.
    if (!verify(source, data))
        return {};
    if (!data.isEmpty())
        return data;
    fail(source.info, plinthError(PlinthFileNotFound,
                                  u"File not found: "_s + store_.files.pathDesc(source.info.filePath())));
    return {};
}

std::optional<QByteArray> Reader::readCombo(const QString& url) {
    const QStringList parts = PlinthURLInfo::parseCombo(url);
    const auto& loader = store_.settings.comboPartLoader;
    // One entry for each part, in order; an empty one stands for a part the loader fetches. With
    // a.js and c.js installed and b.js not, infos is {a, empty, c} and lostParts {b}, so the loop
    // below puts the loaded piece between a and c.
    std::vector<std::optional<PlinthURLInfo>> infos;
    QStringList lostParts;
    for (const QString& part : parts) {
        auto info = PlinthURLInfo::infoWithURL(store_, part);
        if (info)
            visit(*info);
        if (info && info->fromType != PlinthURLInfo::Network) {
            infos.push_back(std::move(info));
            continue;
        }
        // Without a loader one missing part sends the whole address to the network. So does a
        // missing part that is the only one, as there is nothing to combine it with.
        if (!loader || parts.size() < 2)
            return {};
        infos.emplace_back();
        lostParts << part;
    }
    Source combined;
    if (!parts.isEmpty())
        combined.info.url = PlinthURLInfo::normalUrl(parts.first());
    QList<QByteArray> loaded;
    if (!lostParts.isEmpty())
        loaded = loader(lostParts, url, combined.header);
    // takeFirst() below needs exactly one piece for each lost part.
    if (loaded.size() != lostParts.size())
        return {};
    QByteArray all;
    QMap<QString, quint64> apps;
    for (const auto& info : infos) {
        if (!info) {
            all += loaded.takeFirst();
            continue;
        }
        Source source{*info, {}, {}};
        // One bad part spoils the whole answer, and source_ then stays as read() left it.
        const auto data = readFile(source);
        if (!data)
            return {};
        all += *data;
        combined.info.appName = info->appName;
        combined.info.metriva = info->metriva;
        combined.info.seq = info->seq;
        combined.times.verifyTime += source.times.verifyTime;
        apps.insert(info->appName, info->seq);
    }
    combined.info.fromType = PlinthURLInfo::Combo;
    // Only parts of one app, all installed, keep its name and number: X-Plinth-Info is then like
    // news_12_0, for two apps COMBO_1_0, and with loaded parts COMBOWithLoader_1_0.
    if (apps.size() > 1 || !lostParts.isEmpty()) {
        combined.info.appName = lostParts.isEmpty() ? u"COMBO"_s : u"COMBOWithLoader"_s;
        combined.info.metriva = 0;
        combined.info.seq = 1;
    }
    // Each app once, however many of its parts were read, and only after all parts succeeded.
    for (auto app = apps.begin(); app != apps.end(); ++app)
        PlinthMonitor::reportAppVisit(app.key(), app.value(), {});
    source_ = combined;
    return all;
}

std::optional<QByteArray> Reader::read(const QString& url) {
    QElapsedTimer timer;
    timer.start();
    const bool isCombo = common_->isOpenCombo && url.contains("??"_L1);
    const auto info = PlinthURLInfo::infoWithURL(store_, url);
    if (info) {
        visit(*info);
        source_ =
            Source{*info, {}, {.pkgName = info->appName, .seq = info->seq, .matchTime = elapsed(timer)}};
        // The app is known but can't serve: source_ stays set, so that its error and headers still
        // reach the caller.
        if (info->fromType == PlinthURLInfo::Network)
            return {};
        if (auto data = readFile(*source_, isCombo)) {
            source_->times.time = elapsed(timer);
            source_->times.commit();
            return data;
        }
    }
    return isCombo ? readCombo(url) : std::nullopt;
}

// The file's own header from the list comes first and can decide Content-Type and Cache-Control.
// The fields set from Date on overwrite what it says.
QMap<QString, QString> headerOf(const Source& source, const QByteArray& data) {
    QMap<QString, QString> header;
    for (auto entry = source.header.begin(); entry != source.header.end(); ++entry)
        header.insert(entry.key(), entry.value().toVariant().toString());
    const PlinthURLInfo& info = source.info;
    if (!header.contains(u"Content-Type"_s)) {
        // By the address and not the path in the package, which has no ending for files named by
        // digest. For a combined answer it is the address of the first part.
        QString type = PlinthURLInfo::getMimeTypeWithPath(info.url);
        if (type.isEmpty())
            type = PlinthResourceReader::getMimeTypeFromData(data);
        if (!type.isEmpty())
            header[u"Content-Type"_s] = type + u";charset=UTF-8"_s;
    }
    if (!header.contains(u"Cache-Control"_s))
        header[u"Cache-Control"_s] = u"no-store"_s;
    header[u"Date"_s] = QZVUtils::stringFromRFC1123Date(QDateTime::currentDateTimeUtc());
    header[u"Via"_s] = u"Plinth/%1[%2]"_s.arg(QLatin1String(libraryVersion), fromTypeString(info.fromType));
    header[u"Content-Length"_s] = QString::number(data.size());
    header[u"X-Plinth-Info"_s] =
        u"%1_%2_%3"_s.arg(info.appName).arg(info.seq).arg(info.error ? info.error->code : 0);
    if (info.metriva != 0)
        header[u"X-Plinth-Monitor"_s] = QString::number(info.metriva);
    if (source.times.verifyTime > 0)
        header[u"X-Plinth-VerifyTime"_s] = QString::number(source.times.verifyTime, 'f', 6);
    header[u"X-Cache-FromType"_s] = header[u"X-Plinth-Type"_s] = QString::number(info.fromType);
    return header;
}

} // namespace

namespace PlinthResourceReader {

// Only asks whether the file is there: no visit is counted, no content checked and no
// reinstallation marked.
bool isResourceInstalled(PlinthStore& store, const QString& url, QString* md5) {
    const auto info = PlinthURLInfo::infoWithURL(store, url);
    if (!info || info->fromType == PlinthURLInfo::Network || !QFileInfo(info->filePath()).isFile())
        return false;
    if (md5) {
        const auto list = store.resources.getResource(info->folder, info->appName, info->seq);
        const PlinthResourceInfo* const entry = list->getResourceInfo(info->originPath);
        *md5 = entry ? entry->md5 : list->error() ? u""_s : QString();
    }
    return true;
}

PlinthResponse resourceContentForURL(PlinthStore& store, const QString& url) {
    // Shared with other readers; installPackage takes it alone, so folder, list and file stay of
    // one version during the read. comboPartLoader runs under it too and must not wait for an
    // installation.
    const std::shared_lock lock(store.installedFiles);
    Reader reader(store);
    PlinthResponse response;
    response.data = reader.read(url);
    if (const auto& source = reader.source()) {
        response.header = headerOf(*source, response.data.value_or(QByteArray()));
        response.error = source->info.error;
    }
    return response;
}

QString getMimeTypeFromData(const QByteArray& data) {
    switch (data.isEmpty() ? '\0' : data[0]) {
    case 'G':
        return u"image/gif"_s;
    case 'I':
    case 'M':
        return u"image/tiff"_s;
    case '\x89':
        return u"image/png"_s;
    case '\xff':
        return u"image/jpeg"_s;
    case 'R':
        // RIFF also starts WAV and AVI files. Bytes 4 to 7 are a length, so the kind is read from
        // bytes 8 to 11.
        return data.startsWith("RIFF") && data.mid(8, 4) == "WEBP" ? u"image/webp"_s : QString();
    default:
        return {};
    }
}

} // namespace PlinthResourceReader
