#pragma once

#include "norvane/Export.h"

namespace Norvane::Ko {

/// What a host implements to receive log entries; no operation writes any. Sinks come and go only while no
/// operation runs.
class NORVANE_API KoLogger {
public:
    virtual void log(void* entry) = 0;

    /// Adds a sink, which stays the host's, and answers true. A sink may be added several times.
    static bool installLogger(KoLogger* sink);
    /// Removes a sink once; an unknown one changes nothing.
    static void uninstallLogger(KoLogger* sink);

protected:
    ~KoLogger() = default;
};

}  // namespace Norvane::Ko
