/*
 * Holds the geometry with which joints are made regular: it snaps angles, brings axes into a
 * common line or plane, and builds the elbow between two ends. The functions keep no state, and
 * change only the axes that they are given to move.
 */
#include "norvane/Algorithm/pipes/PipeJointGeometry.h"

#include <cmath>
#include <numbers>

#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/fitting/Scatter.h"
#include "norvane/core/numeric/MatrixRoutines.h"

namespace Norvane::Ko::detail {

namespace {

constexpr double cosOf30Degrees = std::numbers::sqrt3 / 2.0;
constexpr double cosOf60Degrees = 0.5;

RyGeVector3d NormalOfCommonPlane(std::span<const PipeAxis> axes, const std::vector<std::size_t>& members,
                                 const RyGePoint3d& middle)
{
    // The ends count, not the middles: those of a zigzag lie on a line, which says nothing about the plane.
    Scatter scatter;
    for (const std::size_t k : members) {
        // For the ends m + d and m - d of a piece the products sum up to twice those of m and d,
        // so these two vectors stand for both ends.
        scatter.add(axes[k].middle - middle);
        scatter.add(axes[k].halfLength * axes[k].direction);
    }
    RyGeVector3d normal;
    double spread = 0.0;
    PlaneNormalFromCovariance(scatter.matrix().data(), normal, spread);
    return normal.normalized();
}

}  // namespace

bool AreInLine(const RyGeVector3d& a, const RyGeVector3d& b)
{
    return std::abs(a.dotProduct(b)) > cosOf30Degrees;
}

bool AreParallel(const RyGeVector3d& a, const RyGeVector3d& b)
{
    constexpr double cosOf5Degrees = 0.9961946980917455;
    return std::abs(a.dotProduct(b)) > cosOf5Degrees;
}

RyGeVector3d CorrectJointAngle(const RyGeVector3d& reference, const RyGeVector3d& direction)
{
    const double cosine = reference.dotProduct(direction);
    const RyGeVector3d along = std::copysign(1.0, cosine) * reference;
    if (AreInLine(reference, direction)) return along;
    const RyGeVector3d across = direction - cosine * reference;
    // Below 30 degrees the result is parallel, above 60 perpendicular, and diagonal in between.
    // With reference x, a direction at 50 degrees becomes (1, 1, 0), one at 65 becomes (0, 0.906,
    // 0). `along` has the sign of the cosine, which keeps the direction on its side.
    return std::abs(cosine) < cosOf60Degrees ? across : across.normalized() + along;
}

void CorrectCoplanarPair(const PipeAxis& fixed, PipeAxis& moved)
{
    const RyGeVector3d gap = moved.middle - fixed.middle;
    if (AreParallel(fixed.direction, moved.direction)) {
        moved.middle -= gap - gap.dotProduct(fixed.direction) * fixed.direction;
    } else {
        const RyGeVector3d normal = fixed.direction.crossProduct(moved.direction).normalized();
        // Only the distance between the two lines is taken away. For axes along x and y that pass
        // each other 0.1 apart in z, the piece moves by 0.1 in z.
        moved.middle -= gap.dotProduct(normal) * normal;
    }
}

void CorrectCoplanarGroup(std::span<PipeAxis> axes, const std::vector<std::size_t>& members,
                          const std::optional<RyGePoint3d>& anchor)
{
    // `members` must not be empty, as its first entry is read here and its size divides below.
    const RyGePoint3d first = axes[members.front()].middle;
    RyGeVector3d sum;
    for (const std::size_t k : members)
        sum += axes[k].middle - first;
    const RyGePoint3d middle = first + 1.0 / static_cast<double>(members.size()) * sum;

    const RyGeVector3d normal = NormalOfCommonPlane(axes, members, middle);
    // The anchor only shifts the plane; its tilt comes from the pieces.
    const RyGePoint3d onPlane = anchor.value_or(middle);
    for (const std::size_t k : members) {
        axes[k].middle -= (axes[k].middle - onPlane).dotProduct(normal) * normal;
        axes[k].direction -= axes[k].direction.dotProduct(normal) * normal;
    }
}

PipeElement BuildJointElbow(const RyGePoint3d& start, const RyGeVector3d& a, const RyGePoint3d& end,
                            const RyGeVector3d& b, double tubeRadius)
{
    // The chord gives the normal because `a` and `b` have no cross product at a half turn. It must
    // not run along `a`.
    const RyGeVector3d chord = end - start, normal = a.crossProduct(chord).normalized();
    PipeElement elbow;
    elbow.kind = PipeElement::elbow;
    elbow.radius = tubeRadius;
    // An arc of radius r has the chord r * |b - a|. From (0, 0, 0) along x to (0.3, 0.3, 0) along
    // y that is 0.424 / 1.414 = 0.3, with the centre at (0, 0.3, 0).
    elbow.bendRadius = chord.length() / (b - a).length();
    elbow.point = ToPoint3d(start + elbow.bendRadius * normal.crossProduct(a));
    elbow.vector = ToVector3d(normal);
    elbow.refDirection = ToVector3d(a);
    // The reference is the direction of travel, and the start lies a quarter turn behind it as
    // seen from the centre.
    elbow.startAngle = 1.5 * std::numbers::pi;
    elbow.endAngle = elbow.startAngle + std::atan2(a.crossProduct(b).length(), a.dotProduct(b));
    return elbow;
}

}  // namespace Norvane::Ko::detail
