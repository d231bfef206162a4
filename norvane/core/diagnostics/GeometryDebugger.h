#pragma once

#include "norvane/Export.h"

namespace Norvane::Ko {

/// A host's view of the geometry that algorithms work on. The host declares the interface itself.
class IGeometryDebugger;

/// Keeps `debugger`, which stays the host's, in place of the one before. No operation calls it.
NORVANE_API void installGeometryDebugger(IGeometryDebugger* debugger);
NORVANE_API void uninstallGeometryDebugger();

namespace detail {

/// Null when there is none.
IGeometryDebugger* InstalledGeometryDebugger();

}  // namespace detail

}  // namespace Norvane::Ko
