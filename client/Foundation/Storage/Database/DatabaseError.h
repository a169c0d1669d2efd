#pragma once

#include "Base/Core/LQError.h"

// The database layer's error for one of the engine's result codes, or of its own:
enum DatabaseErrorCode {
    DatabaseArgumentError = -2,
    DatabaseTransactionInProgress = -6,
    DatabaseVersionTooLow = -8,
    DatabaseClosed = -9,
    DatabaseNotSupported = -11,
};

// `reason` is the engine's account of what went wrong; it goes into the details.
LQError databaseError(int code, const QString& reason = {});
