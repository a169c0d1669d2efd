#pragma once

#include "Transfer/Transfer.h"
#include "WebCache/Files/QZVFile.h"

#include <QUrl>

#include <stop_token>

// One file by HTTP, for a thread that has nothing else to do meanwhile.
struct QZVDownloadTask {
    QUrl url;
    QByteArray referer; // "f-refer": who asks
    // The body, also what there is of it after a failure: the next task with this
    // path goes on from there, if the file is still the same.
    QString path;
    std::function<void(double fraction)> progress = {};
    qint64 limit = QZVPackageFile::maxSize; // bytes; a longer body is an error, and nothing of it stays

    // Errors are the network's or the disk's, with the address in their message. An
    // answer without a file is none: see its status.
    TransferResult run(const std::stop_token& stop) const;
};
