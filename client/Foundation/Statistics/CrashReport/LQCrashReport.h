#pragma once

#include <QStringList>

// Reports of the client's crashes reach the telemetry service at the next start.
namespace LQCrashReport {

// Once at launch, on the main thread: sends what earlier runs left, in the
// background, deletes what the service took, and records crashes of this run.
void reportCrash();

QString folder();
// The client's own reports in a folder, without those too old to be of use.
QStringList reportsToSend(const QString& folder);

} // namespace LQCrashReport
