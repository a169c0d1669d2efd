/*
 * Gives the cache's failures fixed numbers and builds errors from them in one domain. Each value
 * is written out, so a new entry doesn't shift the others; keep existing ones as they are.
 */
#pragma once

#include "Base/Core/LQError.h"

// "PlinthErrorDomain". Numbers are what reports and response headers carry.
enum PlinthErrorCode : qint64 {
    PlinthUserCancelled = 101,
    PlinthInvalidZipUrl = 102,
    PlinthTempPathFailed = 103,
    PlinthDownloadFailed = 104,
    PlinthUnzipOpenFailed = 105,
    PlinthUnzipFailed = 106,
    PlinthCopyFailed = 107,
    PlinthEmptyZip = 108,
    PlinthZipNotFound = 109,
    PlinthAppInfoNotJson = 110,
    PlinthAppInfoWithoutMappingUrl = 111,

    // 201 to 207 follow the order of checks in PlinthResource::readList, so the number tells how
    // far it got: 203 means the layout was fine but the signature was not.
    PlinthListUnreadable = 201,
    PlinthListFormat = 202,
    PlinthListSignature = 203,
    PlinthListNotJson = 204,
    PlinthListNotDictionary = 205,
    PlinthListEntryNotDictionary = 206,
    PlinthListEntryWithoutDigest = 207,
    PlinthFileMissing = 208,
    PlinthFileDigest = 209,

    PlinthConfigNotFound = 401,
    PlinthMappingUrlNotFound = 402,
    PlinthMappingUrlNotMatch = 403,
    PlinthNotInstalled = 404,
    PlinthIgnored = 405,
    PlinthNotNewest = 406,
    PlinthFileNotFound = 407,
    PlinthForceOnline = 408,
    PlinthMarkedDelete = 409,
    PlinthNotResource = 410,

    // In PlinthAppReader, 501 and 502 refuse a name before an update is asked for; 503 and 504
    // come from looking for the folder afterwards.
    PlinthReaderInvalidName = 501,
    PlinthReaderUnsupportedType = 502,
    PlinthReaderInstallFailed = 503,
    PlinthReaderFolderMissing = 504,

    PlinthDocumentNotJson = 701,
    PlinthDocumentWithoutVersion = 702,
    PlinthDocumentInvalidUrl = 703,
    PlinthWexoFailed = 705,
    PlinthInvalidRule = 801,
    PlinthAppNameMismatch = 903,

    PlinthArchiveDigest = 3001,
    PlinthImageWithoutEnd = 3101,
    PlinthImageTooShortBefore = 3102,
    PlinthImageLength = 3103,
    PlinthImageTooShortAfter = 3104,
    PlinthImageChecksum = 3105,
};

inline LQError plinthError(PlinthErrorCode code, const QString& message) {
    return {QStringLiteral("PlinthErrorDomain"), code, message, {}};
}
