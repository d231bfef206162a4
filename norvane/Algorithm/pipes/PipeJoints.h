#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "norvane/Algorithm/pipes/PipeJointGeometry.h"
#include "norvane/core/numeric/PieceEnds.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// One end of a straight piece: where it is, which way it points, and the radius of the tube. Lists of them
/// are numbered like any `PieceEnd`; the direction of a piece leads from its start to its end.
struct PipeEnd {
    RyGePoint3d position;
    RyGeVector3d outward;
    double radius = 0.0;
};

inline constexpr std::size_t noEnd = static_cast<std::size_t>(-1);

/// How far ahead of each of two ends the lines of their pieces come closest, and their distance there.
struct Crossing {
    double aheadOfA, aheadOfB, distance;
};
Crossing CrossingOf(const PipeEnd& a, const PipeEnd& b);

/// For each end the one of another piece with which the pipe goes on, or `noEnd`. Joins the nearest ends
/// first and keeps what `next` holds already. Pipes that run side by side or cross at a distance aren't
/// joined.
void JoinNearestEnds(std::span<const PipeEnd> ends, std::vector<std::size_t>& next);

enum class JointKind {
    /// Both ends meet in a corner or in line.
    Ends,
    /// The first end lies on the side of the second piece.
    Tee,
    /// The pieces run side by side, and an elbow turns back from one to the other.
    HalfTurn,
};
struct PipeJoint {
    std::size_t first, second;
    JointKind kind;
};

/// The joints between ends that follow each other, as far as the pieces there can be joined, and all tees.
std::vector<PipeJoint> FindJoints(std::span<const PipeEnd> ends, const std::vector<std::size_t>& next);

/// Moves and turns pieces until all runs that are about flat are flat, all joints turn by 0, 45 or 90 degrees
/// and the axes of joined pieces meet. The longest pieces move least.
void AlignPieces(std::vector<PipeAxis>& axes, std::span<const PipeJoint> joints);

}  // namespace Norvane::Ko::detail
