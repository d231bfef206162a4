#pragma once

#include <vector>

#include "norvane/api/PointData.h"
#include "tests/support/TemporaryFolder.h"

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

/// The same on disk.
class TestDataOnDisk {
    TemporaryFolder folder_;

public:
    explicit TestDataOnDisk(const std::vector<Point3d>& points)
    {
        const TemporaryFilesIn temporaryFiles(folder_.path());
        PCDataPointReader reader;
        reader.appendPoints(points);
        PCDataFactory::getFactory().initializePCData(handle, reader, "cloud", false, nullptr);
    }

    PCDataHandle handle;

private:
    ScopeDataHandle owner_{handle};
};

/// Point data that an operation makes, destroyed with this object.
struct NewData {
    NewData() = default;
    ~NewData()
    {
        for (PCDataHandle& handle : handles)
            PCDataFactory::getFactory().destroyPCData(handle);
    }
    NewData(const NewData&) = delete;
    NewData& operator=(const NewData&) = delete;

    std::vector<PCDataHandle> handles;
};

}  // namespace Norvane::Ko
