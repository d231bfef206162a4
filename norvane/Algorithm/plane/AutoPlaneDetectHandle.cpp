/*
 * Translates an AutoPlaneOption into the rules of a PlaneSearch, runs it and settles which planes
 * are too small to report. Both entry points take their rules from `RulesOf`. `DetectAll` hands
 * its size limit to the search, whereas `ExtendOnePlane` lets the plane grow first, measures it
 * afterwards and puts the old centre and normal back if it doesn't count.
 */
#include "norvane/Algorithm/plane/AutoPlaneDetectHandle.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "norvane/Algorithm/plane/PlaneSearch.h"
#include "norvane/Algorithm/plane/ScanHits.h"
#include "norvane/core/data/MeanSpacing.h"
#include "norvane/core/progress/Progress.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

PlaneSearch::Rules RulesOf(PCDataBase& data, const AutoPlaneOption& option, bool useNormals)
{
    PlaneSearch::Rules rules;
    rules.distance = option.useAbsoluteDistance ? option.absoluteDistance
                                                : MeanSpacing(data, SpacingBy::ten) * option.distanceFactor;
    // At least 1, since a negative option would turn into a huge unsigned number.
    rules.fewestSeedPoints = static_cast<std::size_t>(std::max(option.minVoxelPoints, 1));
    // 60 degrees become 0.5. Without normals the cosine keeps the default of the rules.
    if (useNormals) rules.cosine = std::cos(option.angleTolerance * std::numbers::pi / 180.0);
    return rules;
}

}  // namespace

ErrorCode AutoPlaneDetectHandle::DetectAll(PCDataBase& data, const AutoPlaneOption& option, bool useNormals,
                                           std::vector<PlaneInfo>& planes, Progress& progress)
{
    constexpr std::size_t fewestPoints = 4;
    // Normals are those of neither face along an edge, so that small planes lack up to half of their points.
    const double smallestPlane = useNormals ? 500.0 : 1000.0;
    planes.clear();
    if (data.size() < fewestPoints) return ErrorCode::InvalidInput;

    const double share = static_cast<double>(CountHits(data)) * option.minPlaneSizePercent * 0.01;
    // With 300000 hits and 1 percent the share is 3000 and decides; with 20000 hits it is 200, and
    // the fixed limit decides.
    const double worthwhile = std::floor(std::max(smallestPlane, share));
    const ErrorCode code =
        PlaneSearch(data, RulesOf(data, option, useNormals))
            .findAll(option.filterSmallPlanes ? worthwhile : 0.0, worthwhile, planes, progress);
    if (code != ErrorCode::Success) return code;
    return planes.empty() ? ErrorCode::Failed : ErrorCode::Success;
}

ErrorCode AutoPlaneDetectHandle::ExtendOnePlane(PCDataBase& data, const AutoPlaneOption& option,
                                                const RyGePoint3d& point, const RyGeVector3d& normal,
                                                bool useNormals, PlaneInfo& plane, Progress& progress)
{
    const RyGePoint3d knownCentre = plane.centre;
    const RyGeVector3d knownNormal = plane.normal;
    // The search gets the wanted normal through the plane itself, which is why the old one was
    // saved above.
    plane.normal = normal;
    const ErrorCode code =
        PlaneSearch(data, RulesOf(data, option, useNormals)).extend(point, plane, progress);
    const double minSize = std::floor(static_cast<double>(data.size()) * option.minPlaneSizePercent * 0.01);
    const bool isTooSmall = option.filterSmallPlanes && static_cast<double>(plane.points.size()) <= minSize;
    if (code == ErrorCode::Success && !isTooSmall) return code;
    // A plane that is too small still answers Success; the caller can tell by the empty points.
    if (code == ErrorCode::Success) plane.points.clear();
    plane.centre = knownCentre;
    plane.normal = knownNormal;
    return code;
}

}  // namespace Norvane::Ko
