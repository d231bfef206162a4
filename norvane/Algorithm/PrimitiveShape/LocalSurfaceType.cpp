#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "norvane/api/Shapes.h"
#include "norvane/core/data/PCDataDefault.h"
#include "norvane/core/operations/DataAccess.h"

namespace Norvane::Ko {

namespace {

PrimitiveSurfaceType ClassifyCurvaturePair(double k1, double k2)
{
    constexpr double flatRadius = 6.0;
    const auto isFlat = [](double k) { return std::abs(k) < 1.0 / flatRadius; };
    const auto isBent = [](double k) { return std::abs(k) > 1.0 / flatRadius; };
    if (isFlat(k1) && isFlat(k2)) return PrimitiveSurfaceType::Flat;
    if (isBent(k1) && isBent(k2))
        return k1 * k2 > 0.0 ? PrimitiveSurfaceType::Dome : PrimitiveSurfaceType::Saddle;
    if ((isFlat(k1) && isBent(k2)) || (isBent(k1) && isFlat(k2))) return PrimitiveSurfaceType::Cylindrical;
    return PrimitiveSurfaceType::Unknown;
}

/// The class of most neighbours of point `i`; of classes with as many, the first.
PrimitiveSurfaceType ClassifyLocalSurface(PCDataDefault& data, std::size_t i, double radius)
{
    std::array<std::size_t, 5> counts = {};
    for (const auto& [larger, smaller] : data.curvaturesAround(i, radius))
        ++counts[static_cast<int>(ClassifyCurvaturePair(larger, smaller))];
    return static_cast<PrimitiveSurfaceType>(std::ranges::max_element(counts) - counts.begin());
}

}  // namespace

ErrorCode QuadricShapeExtract(PCDataHandle& handle, const Point3d& point, double radius, QuadricOption,
                              PrimitiveSurfaceType& type, void*, IProgressCallback*)
{
    constexpr double radiusFactor = 10.0;
    constexpr std::size_t neighbourCount = 10;
    PCDataBase* data = GetPCData(handle);
    if (data == nullptr || data->size() < 2) return ErrorCode::Failed;
    if (!data->isIndexBuilt()) data->buildIndex(neighbourCount);
    const std::size_t nearest = data->getNearestPointIndex(point);
    if (nearest >= data->size()) return ErrorCode::Failed;
    auto* inMemory = dynamic_cast<PCDataDefault*>(data);
    type = inMemory != nullptr ? ClassifyLocalSurface(*inMemory, nearest, radiusFactor * radius)
                               : PrimitiveSurfaceType::Unknown;
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
