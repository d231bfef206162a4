#pragma once

#include <vector>

#include "norvane/core/diagnostics/KoLogger.h"

/// Passes each entry to every sink, in the order in which they were added.
class KoComposeLogger final : public Norvane::Ko::KoLogger {
public:
    /// The logger that holds the sinks of the host. It exists from its first use until the process ends.
    static KoComposeLogger& instance();

    void log(void* entry) override;

    std::vector<Norvane::Ko::KoLogger*> sinks;
};
