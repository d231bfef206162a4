/*
 * Holds one debugger pointer for the whole process; installing replaces it without deleting the
 * old one, and uninstalling leaves null.
 */
#include "norvane/core/diagnostics/GeometryDebugger.h"

namespace Norvane::Ko {

namespace {

constinit IGeometryDebugger* installed = nullptr;

}  // namespace

void installGeometryDebugger(IGeometryDebugger* debugger)
{
    installed = debugger;
}

void uninstallGeometryDebugger()
{
    installed = nullptr;
}

IGeometryDebugger* detail::InstalledGeometryDebugger()
{
    return installed;
}

}  // namespace Norvane::Ko
