#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "norvane/api/Pipes.h"
#include "norvane/geometry/kernel/Vectors.h"

namespace Norvane::Ko::detail {

/// A straight piece of pipe. Its direction may run either way.
struct PipeAxis {
    RyGePoint3d middle;
    RyGeVector3d direction;
    double halfLength = 0.0;
};

/// Whether two unit directions are so close to parallel that a joint makes them parallel.
bool AreInLine(const RyGeVector3d& a, const RyGeVector3d& b);

/// Whether two unit directions differ by no more than the axes of short scanned pieces that are parallel. The
/// common normal of such axes may point anywhere.
bool AreParallel(const RyGeVector3d& a, const RyGeVector3d& b);

/// `direction` turned to enclose 0, 45 or 90 degrees with `reference`, whichever is nearest. Both arguments
/// have unit length, the result need not.
RyGeVector3d CorrectJointAngle(const RyGeVector3d& reference, const RyGeVector3d& direction);

/// Moves `moved` sideways, so that its line meets that of `fixed`. Parallel pieces then share theirs.
void CorrectCoplanarPair(const PipeAxis& fixed, PipeAxis& moved);

/// Moves and turns pieces into one plane: the one through `anchor`, or else through the middle of them all,
/// that is nearest to them. Turned directions get a little shorter.
void CorrectCoplanarGroup(std::span<PipeAxis> axes, const std::vector<std::size_t>& members,
                          const std::optional<RyGePoint3d>& anchor = {});

/// The elbow from `start` to `end`, where the pipe runs in the unit directions `a` and `b`.
PipeElement BuildJointElbow(const RyGePoint3d& start, const RyGeVector3d& a, const RyGePoint3d& end,
                            const RyGeVector3d& b, double tubeRadius);

}  // namespace Norvane::Ko::detail
