/*
 * Uploads the crash files that earlier runs left in one folder, each as a telemetry event, from a
 * background job. reportCrash() sets up the sender, lists those files and then starts the
 * recorder. The folder itself is the queue: a file is removed only once the service has accepted
 * it, so whatever fails is tried again at the next launch.
 */
#include "LQCrashReport.h"

#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Statistics/Telemetry/VNRestSendService.h"
#include "platform/CrashRecorder.h"
#include "platform/Paths.h"
#include "platform/SerialQueue.h"

#include <QCoreApplication>
#include <QDir>

using namespace Qt::StringLiterals;

namespace LQCrashReport {
namespace {

const QString program = u"Pelora音乐"_s;
constexpr qint32 crashEvent = 61006;

// "name_YYYY-MM-DD-HHMMSS_host.crash"; names of another form count as new.
bool isTooOld(const QString& fileName) {
    // "x_2018-07-19-101500_h.crash" gives 2018, 07, 19 and 101500; the first three joined are
    // "2018-07-19", which sorts before the limit. Comparing as text works because year, month and
    // day have fixed widths.
    const QStringList date = fileName.section(u'_', 1, 1).split(u'-');
    return date.size() >= 4 && date.first(3).join(u'-') < u"2018-07-20";
}

// Sends one report; it stays for the next start unless the service takes it.
void send(const QString& path, const QString& device) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return;
    QByteArray report = file.readAll();
    if (file.error() != QFile::NoError)
        return;
    // These two bytes open every gzip stream, so a file that is already compressed isn't
    // compressed twice.
    if (!report.isEmpty() && !report.startsWith("\x1f\x8b"))
        report = telemetry::gzip(report);
    const telemetry::Event event{.page = u"PeloraMac"_s,
                                 .id = crashEvent,
                                 .arg1 = QString::fromLatin1(report.toBase64()),
                                 .arg2 = device};
    if (VNRestSendService::shareInstance().sendLogSync(event))
        file.remove();
}

} // namespace

QString folder() {
    return platform::paths::clientApplicationSupport() + u"/Logs/DiagnosticReports"_s;
}

QStringList reportsToSend(const QString& folder) {
    QStringList reports;
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files | QDir::NoSymLinks | QDir::Hidden)) {
        if (file.fileName().contains(program) && !isTooOld(file.fileName()))
            reports.append(file.filePath());
    }
    return reports;
}

void reportCrash() {
    VNRestSendService::shareInstance().configBasicParamWithVNConfiguration({
        .appkey = LQServiceSettings::appKey,
        .appVersion = QCoreApplication::applicationVersion(),
        .channel = u"内部灰度"_s,
        .usernick = u"Default"_s,
    });
    // Listed before recording starts, so that a file which the recorder creates for this run is
    // neither sent nor deleted by the job below.
    const QStringList reports = reportsToSend(folder());
    platform::recordCrashes(folder(), program);
    if (reports.isEmpty())
        return;
    platform::runInBackground([reports, device = LQEnvironment::environment().zkdid()] {
        for (const QString& report : reports)
            send(report, device);
    });
}

} // namespace LQCrashReport
