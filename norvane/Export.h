#pragma once

/// Marks what a host may call: everything else in the shared library is hidden.
#define NORVANE_API __attribute__((visibility("default")))
