#pragma once

#include <vector>

#include "norvane/api/PointData.h"

namespace Norvane::Ko {

/// Point data in memory that lives as long as this object.
class TestData {
public:
    explicit TestData(const std::vector<Point3d>& points)
    {
        PCDataFactory::getFactory().initializePCData(handle, points, false, nullptr);
    }

    PCDataHandle handle;

private:
    ScopeDataHandle owner_{handle};
};

}  // namespace Norvane::Ko
