/*
 * Fills the constant table of services and routes the allocation of single objects through it,
 * turning a null answer into `std::bad_alloc`.
 */
#include "norvane/geometry/kernel/RyGeHooks.h"

#include <cstdlib>
#include <new>

#include "norvane/geometry/kernel/Vectors.h"

namespace {

int DefaultInterruptCheck()
{
    return 0;
}

void* DefaultAllocHook(std::size_t size)
{
    return std::malloc(size);
}

void DefaultFreeHook(void* pointer)
{
    std::free(pointer);
}

}  // namespace

// `constinit` has the table filled before any dynamic initialisation runs, so constructors of
// static objects may already allocate through it.
constinit const RyGeHooks RyGeHooks::table = {DefaultInterruptCheck, DefaultAllocHook, DefaultFreeHook,
                                              RyGeVector3d::anyPerpendicular};

void* RyGeHookedAllocation::operator new(std::size_t size)
{
    if (void* pointer = RyGeHooks::table.allocate(size)) return pointer;
    throw std::bad_alloc();
}

void RyGeHookedAllocation::operator delete(void* pointer) noexcept
{
    RyGeHooks::table.release(pointer);
}
