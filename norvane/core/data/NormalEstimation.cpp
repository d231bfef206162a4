#include "norvane/core/data/NormalEstimation.h"

#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko::detail {

bool EstimateNormalsViaPCData(const std::vector<RyGePoint3d>& points, std::vector<RyGeVector3d>& normals)
{
    constexpr std::size_t fewestPoints = 3, neighbours = 10;
    if (points.size() < fewestPoints) return false;
    PCDataDefault data(ToPoint3dVector(points));
    if (data.prepare(DummyProgress::instance(), false, neighbours, true) != ErrorCode::Success) return false;
    normals = ToRyGeVector3dVector(data.getNormals());
    return true;
}

}  // namespace Norvane::Ko::detail
