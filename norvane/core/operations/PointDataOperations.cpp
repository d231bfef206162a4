/*
 * Serves requests about a point cloud: normals, the nearest point to a position, and curvatures.
 * The functions that answer them look up the data behind the handle, have it prepared where the
 * answer rests on that, and turn a null into an error code. Normals are appended to what the
 * caller's list holds, while nearest indices replace it.
 */
#include "norvane/api/PointDataOperations.h"

#include <cstddef>
#include <optional>
#include <utility>
#include <vector>

#include "norvane/core/data/NeighbourCountScope.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// Index of the nearest data point for each position; -1 without any.
void FindNearestIndices(PCDataBase& data, const std::vector<Point3d>& positions, std::vector<int>& indices)
{
    // A single neighbour is found faster than ten. An index of the host's own stays as it is.
    const auto* inMemory = dynamic_cast<const PCDataDefault*>(&data);
    // Lives until the function returns, so that it covers all the queries below. It stays empty
    // for data on disk and for an index of the host's own.
    std::optional<NeighbourCountScope> onlyTheNearest;
    if (inMemory != nullptr && !inMemory->hasHostIndex()) onlyTheNearest.emplace(data, 1);
    // In the order of space the queries run faster than in that of the list.
    PCDataDefault targets(positions);
    targets.buildIndex(1);
    // Filled first, so that a position without an answer keeps -1. The loop visits the positions
    // in another order but writes to the caller's index: if `spatialOrder` gives 2, 0, 1, the
    // first answer goes to `indices[2]`.
    indices.assign(positions.size(), -1);
    std::vector<std::size_t> nearest;
    for (const std::size_t i : targets.spatialOrder()) {
        nearest.clear();
        data.getKNN(positions[i], nearest, true);
        if (!nearest.empty()) indices[i] = static_cast<int>(nearest.front());
    }
}

}  // namespace

NormalEstimationOption defaultNormalEstimationOption()
{
    return {};
}

ErrorCode GetNormals(PCDataHandle& handle, NormalEstimationResult& result)
{
    constexpr std::size_t fewestPoints = 10, neighbourCount = 10;
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr || data->size() < fewestPoints) return ErrorCode::Failed;

    // The normals are estimated on a copy with its own neighbour count, so this preparation
    // doesn't touch the host's data.
    std::vector<Point3d> points(data->size());
    for (std::size_t i = 0; i < points.size(); ++i)
        points[i] = data->pointAt(i);
    PCDataDefault copy(std::move(points));
    const ErrorCode code = copy.prepare(DummyProgress::instance(), false, neighbourCount, true);
    if (code != ErrorCode::Success) return code;
    const std::vector<Vector3d>& normals = copy.getNormals();
    result.normals.insert(result.normals.end(), normals.begin(), normals.end());
    return ErrorCode::Success;
}

ErrorCode CalcNormals(PCDataHandle& handle, NormalEstimationOption option, NormalEstimationResult& result,
                      IProgressCallback* callback)
{
    constexpr std::size_t fewestNeighbours = 5;
    RequestFrame frame(callback, "Estimating normals");
    PCDataBase* data = GetPCData(handle);
    // Tested before any preparation starts. With a `k` of 10, 9 points are too few and 10 will do;
    // a `k` of 4 is refused whatever the size.
    if (data == nullptr || option.k < fewestNeighbours || data->size() < option.k) {
        return ErrorCode::InvalidInput;
    }
    // Only method 1 sets the last argument; all other values are treated alike.
    data = GetPreparedPCData(handle, frame.progress(), option.orient, option.k, option.method == 1);
    if (data == nullptr) return ErrorCode::Failed;

    const std::size_t n = data->size();
    result.normals.reserve(result.normals.size() + n);
    for (std::size_t i = 0; i < n; ++i)
        result.normals.push_back(data->normalAt(i));
    return ErrorCode::Success;
}

ErrorCode InitializePointIndex(PCDataHandle& handle, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Initializing");
    return GetPreparedPCData(handle, frame.progress()) != nullptr ? ErrorCode::Success : ErrorCode::Failed;
}

ErrorCode CheckPointIndex(PCDataHandle& handle, const std::vector<Point3d>& positions,
                          std::vector<int>& indices)
{
    // This request comes without a callback, hence the dummy progress.
    PCDataBase* data = GetPreparedPCData(handle, DummyProgress::instance());
    if (data == nullptr) return ErrorCode::Failed;
    FindNearestIndices(*data, positions, indices);
    return ErrorCode::Success;
}

ErrorCode CalcCurvatures(PCDataHandle& handle, CurvatureCalcOptions&)
{
    PCDataDefault* data = GetInMemoryPCData(handle);
    if (data == nullptr) return ErrorCode::InvalidInput;
    // Curvatures that are already there are kept, so a second call doesn't compute them again.
    return data->hasCurvatures() || data->computeCurvatures() ? ErrorCode::Success : ErrorCode::Failed;
}

MeshOption defaultMeshOption()
{
    return {};
}

ErrorCode ReconstructMesh(PCDataHandle&, const MeshOption&, SimpleMesh&, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Incremental mesh reconstruction working");
    return ErrorCode::Failed;
}

ErrorCode ReconstructPossionMesh(PCDataHandle&, SimpleMesh&, IProgressCallback* callback)
{
    RequestFrame frame(callback, "Mesh reconstruction");
    return ErrorCode::Failed;
}

}  // namespace Norvane::Ko
