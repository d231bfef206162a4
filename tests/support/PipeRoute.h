#pragma once

#include <vector>

#include "norvane/api/Pipes.h"
#include "norvane/geometry/kernel/Vectors.h"
#include "tests/support/Scenes.h"

namespace Norvane::Ko {

RyGePoint3d StartOf(const PipeElement& element);
RyGePoint3d EndOf(const PipeElement& element);

/// Lays a pipe piece by piece.
///
///     PipeRoute route({0, 0, 0}, {1, 0, 0}, 0.05);
///     route.straight(2.0).bend({0, 1, 0}, 0.15).straight(1.0);
class PipeRoute {
public:
    PipeRoute(const RyGePoint3d& start, const RyGeVector3d& direction, double radius)
        : position_(start), direction_(direction.normalized()), radius_(radius)
    {
    }

    PipeRoute& straight(double length);
    /// Turns into the direction `towards`.
    PipeRoute& bend(const RyGeVector3d& towards, double bendRadius);
    PipeRoute& reduceTo(double radius)
    {
        radius_ = radius;
        return *this;
    }

    const Pipe& pipe() const { return pipe_; }
    const RyGePoint3d& position() const { return position_; }
    /// Adds the surface of the pipe to a scan.
    void addTo(Scene& scene) const;

private:
    RyGePoint3d position_;
    RyGeVector3d direction_;
    double radius_;
    Pipe pipe_;
};

/// The straight pieces of a pipe as a scan shows them: in any order and direction, with ends, axes and radii
/// a little off.
Pipe MeasuredPieces(const Pipe& pipe, double error, unsigned seed);

}  // namespace Norvane::Ko
