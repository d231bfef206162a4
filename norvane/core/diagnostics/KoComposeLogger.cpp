#include "norvane/core/diagnostics/KoComposeLogger.h"

#include <algorithm>

KoComposeLogger& KoComposeLogger::instance()
{
    // Never destroyed: a host may still remove its sinks while the process ends.
    static KoComposeLogger& logger = *new KoComposeLogger;
    return logger;
}

void KoComposeLogger::log(void* entry)
{
    for (Norvane::Ko::KoLogger* sink : sinks)
        sink->log(entry);
}

namespace Norvane::Ko {

bool KoLogger::installLogger(KoLogger* sink)
{
    KoComposeLogger::instance().sinks.push_back(sink);
    return true;
}

void KoLogger::uninstallLogger(KoLogger* sink)
{
    std::vector<KoLogger*>& sinks = KoComposeLogger::instance().sinks;
    const auto position = std::ranges::find(sinks, sink);
    if (position != sinks.end()) sinks.erase(position);
}

}  // namespace Norvane::Ko
