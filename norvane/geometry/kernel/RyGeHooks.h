#pragma once

#include <cstddef>

#include "norvane/Export.h"

struct RyGeVector3d;

/// The fixed services that the geometry library asks for: a constant table, the same for the life of the
/// process.
struct RyGeHooks {
    /// Nonzero would ask a long iteration to stop. It always answers 0, so no search asks: each ends by
    /// itself.
    int (*interruptCheck)();
    /// Answers null when no memory is left.
    void* (*allocate)(std::size_t size);
    void (*release)(void* pointer);
    /// Writes some vector perpendicular to the first one, not normalised.
    void (*perpendicularVector)(const RyGeVector3d& v, RyGeVector3d& out);

    static const RyGeHooks table;
};

/// Allocates and releases single objects through the table. A class gets these operators by deriving from it.
struct NORVANE_API RyGeHookedAllocation {
    /// Throws `std::bad_alloc` when no memory is left.
    static void* operator new(std::size_t size);
    static void* operator new(std::size_t, void* place) noexcept { return place; }
    static void operator delete(void* pointer) noexcept;
    static void operator delete(void*, void*) noexcept {}
};
