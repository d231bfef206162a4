/*
 * Checks a caller's pipe data, converts it to the types that the geometry helpers work on, lets
 * those correct it and writes the result back. A whole pipe goes through one of two handlers into
 * a separate output, whereas diameters, coplanar groups and a single joint angle are corrected in
 * place in the caller's lists. Input is checked before anything is written, so a call that returns
 * InvalidInput leaves those lists as they were.
 */
#include <algorithm>
#include <cstddef>
#include <optional>
#include <vector>

#include "norvane/Algorithm/pipes/PipeCorrectHandler.h"
#include "norvane/Algorithm/pipes/PipeJointGeometry.h"
#include "norvane/Algorithm/pipes/PipeSizes.h"
#include "norvane/api/Pipes.h"
#include "norvane/core/data/DataBounds.h"
#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/IsSize.h"
#include "norvane/core/operations/RequestFrame.h"

namespace Norvane::Ko {

using namespace detail;

namespace {

/// Axes of unknown length. They count as long as their middles lie apart, so that the unit doesn't matter.
std::vector<PipeAxis> ToPipeAxes(const std::vector<Point3d>& points, const std::vector<Vector3d>& directions)
{
    std::vector<PipeAxis> axes;
    double farthest = 0.0;
    for (std::size_t k = 0; k < points.size(); ++k) {
        axes.push_back({ToRyGePoint3d(points[k]), ToRyGeVector3d(directions[k]).normalized()});
        // Measured from the first middle only, so this isn't the largest distance between two
        // pieces: middles at 0, -3 and 4 on a line give 4, not 7.
        farthest = std::max(farthest, axes[k].middle.distanceTo(axes[0].middle));
    }
    // A single piece, or middles that all coincide, would otherwise get length zero.
    for (PipeAxis& axis : axes)
        axis.halfLength = farthest > 0.0 ? farthest : 1.0;
    return axes;
}

bool IsFiniteVector(const Vector3d& v)
{
    return IsFinite({v.x, v.y, v.z});
}

/// Whether there is a place and a direction for each piece.
bool AreAxes(const std::vector<Point3d>& points, const std::vector<Vector3d>& directions)
{
    // The sizes are compared first, so callers may index both lists by the same number once this
    // holds.
    return points.size() == directions.size() && std::ranges::all_of(points, IsFinite) &&
           std::ranges::all_of(directions, IsFiniteVector);
}

bool HasSizeAndPlace(const PipeElement& piece)
{
    return IsSize(piece.radius) && IsFinite(piece.point) && IsFiniteVector(piece.vector);
}

}  // namespace

ErrorCode CorrectPipe(const Pipe& input, bool standard, Pipe& output, IProgressCallback* callback)
{
    const RequestFrame frame(callback, "Pipe Correcting");
    if (!std::ranges::all_of(input.elements, HasSizeAndPlace)) return ErrorCode::InvalidInput;
    // Takes either handler through their common base. With `standard`, a failed correction returns
    // before `output` is touched; without it, the pipe is built from whatever the handler reached.
    const auto correct = [&](PipeCorrectHandler&& handler) {
        const bool isCorrected = handler.Correct();
        if (standard && !isCorrected) return ErrorCode::Failed;
        handler.ConstructPipeLine();
        output = handler.GetPipe();
        return ErrorCode::Success;
    };
    return standard ? correct(StandardPipeCorrectHandler(input))
                    : correct(NonStandardPipeCorrectHandler(input));
}

ErrorCode PipeDiametersCorrection(std::vector<double>& diameters, bool snap)
{
    return CorrectPipeDiameters(diameters, snap) ? ErrorCode::Success : ErrorCode::InvalidInput;
}

ErrorCode PipeCoPlanarCorrection(std::vector<Point3d>& points, std::vector<Vector3d>& directions,
                                 const std::vector<bool>& groups)
{
    // `groups` is a square table stored row by row, with a row for each piece and a column for
    // each group. With three pieces, entry 2 * 3 + 1 = 7 tells whether piece 2 belongs to group 1.
    const std::size_t count = points.size();
    if (count == 0 || groups.size() != count * count || !AreAxes(points, directions))
        return ErrorCode::InvalidInput;

    std::vector<PipeAxis> axes = ToPipeAxes(points, directions);
    for (std::size_t group = 0; group < count; ++group) {
        std::vector<std::size_t> members;
        for (std::size_t k = 0; k < count; ++k) {
            if (groups[k * count + group]) members.push_back(k);
        }
        // Two axes that aren't parallel only need to be made to meet, and the first of them stays
        // as it is. Two parallel ones go to the group correction below. A group of one or none
        // changes nothing.
        if (members.size() == 2 && !AreParallel(axes[members[0]].direction, axes[members[1]].direction)) {
            CorrectCoplanarPair(axes[members[0]], axes[members[1]]);
        } else if (members.size() > 1) {
            // An earlier group may have placed the piece after which a later one is named: it stays.
            CorrectCoplanarGroup(axes, members, group > 0 ? std::optional(axes[group].middle) : std::nullopt);
        }
    }
    // The axes were built with unit directions, so each result is scaled by the length of the
    // caller's vector, which is read before it is overwritten.
    for (std::size_t k = 0; k < count; ++k) {
        points[k] = ToPoint3d(axes[k].middle);
        directions[k] = ToVector3d(ToRyGeVector3d(directions[k]).length() * axes[k].direction);
    }
    return ErrorCode::Success;
}

ErrorCode PipeAngleCorrection(std::vector<Point3d>& points, std::vector<Vector3d>& directions, std::size_t i,
                              std::size_t j)
{
    if (i >= points.size() || j >= points.size() || !AreAxes(points, directions))
        return ErrorCode::InvalidInput;

    // Turns both directions to point from piece i towards piece j, since the caller's may have
    // either sign. With j at 5 along x from i, a direction of (-2, 0, 0) becomes the unit vector
    // (-1, 0, 0), its product with `way` is -5, and it is flipped to (1, 0, 0).
    const RyGeVector3d way = ToRyGePoint3d(points[j]) - ToRyGePoint3d(points[i]);
    const auto along = [&](const Vector3d& direction) {
        const RyGeVector3d unit = ToRyGeVector3d(direction).normalized();
        return way.dotProduct(unit) < 0.0 ? -unit : unit;
    };
    const RyGeVector3d reference = along(directions[i]);
    directions[j] = ToVector3d(CorrectJointAngle(reference, along(directions[j])));
    // Piece i is the reference: it is normalized and perhaps flipped, but not turned. The points
    // stay as they are.
    directions[i] = ToVector3d(reference);
    return ErrorCode::Success;
}

}  // namespace Norvane::Ko
