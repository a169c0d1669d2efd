#include "platform/ThreadName.h"

#include <pthread.h>

namespace platform {

void setThreadName(const QString& name) {
    pthread_setname_np(pthread_self(), name.toUtf8().left(15).constData());
}

} // namespace platform
