#pragma once

#include "norvane/api/Records.h"
#include "norvane/core/data/DataBounds.h"
#include "norvane/core/outofcore/Stream.h"

namespace Norvane::Ko::detail {

/// Points in a file that vanishes with this object, and what adding them told about them.
struct TemporaryPoints {
    Stream<Point3d, Point3d> file;
    DataBounds bounds = DataBounds::Empty();
    bool areFinite = true;

    void add(const Point3d& p)
    {
        file.append(p);
        bounds.enclose(p);
        areFinite = areFinite && IsFinite(p);
    }
};

}  // namespace Norvane::Ko::detail
