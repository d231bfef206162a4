/*
 * Translates fitted cylinders and tori into the elements of a pipe, and finds points on the centre
 * line of an elbow. Straight pieces are stored by their two end points, elbows by centre, axis,
 * reference direction and angles.
 */
#include "norvane/Algorithm/pipes/PipeElements.h"

#include <cmath>
#include <numbers>

#include "norvane/core/data/ValueConversions.h"
#include "norvane/core/numeric/PlaneFrame.h"

namespace Norvane::Ko::detail {

void AppendPipeElement(std::vector<PipeElement>& elements, const RyGePoint3d& start, const RyGePoint3d& end,
                       double radius)
{
    PipeElement& piece = elements.emplace_back();
    piece.kind = PipeElement::straight;
    piece.radius = radius;
    piece.point = ToPoint3d(start);
    // The position of the end, not a direction; readers subtract the start.
    piece.vector = ToVector3d(end.asVector());
}

void AppendPipeElement(std::vector<PipeElement>& elements, const PrimitiveShapesNS::Cylinder& cylinder)
{
    const RyGeVector3d half = cylinder.length / 2.0 * cylinder.axis;
    AppendPipeElement(elements, cylinder.axisPoint - half, cylinder.axisPoint + half, cylinder.radius);
}

void AppendPipeElement(std::vector<PipeElement>& elements, const PrimitiveShapesNS::Torus& torus)
{
    const PlaneFrame across(torus.centre, DirectionAngles{torus.alpha, torus.beta});
    const double start = torus.startAngle;
    double covered = torus.endAngle - start;
    // The arc may run through angle 0: from 350 to 20 degrees the difference is -330, and 30 are
    // covered.
    if (covered < 0.0) covered += 2.0 * std::numbers::pi;

    PipeElement& elbow = elements.emplace_back();
    elbow.kind = PipeElement::elbow;
    elbow.radius = torus.minorRadius;
    elbow.point = ToPoint3d(torus.centre);
    elbow.vector = ToVector3d(torus.axis);
    // Points at the start of the arc, so that the end angle alone tells how far it goes.
    elbow.refDirection = ToVector3d(std::cos(start) * across.u + std::sin(start) * across.v);
    // The angles of a torus run clockwise about its axis, those of an elbow counterclockwise.
    elbow.endAngle = -covered;
    elbow.bendRadius = torus.majorRadius;
}

RyGePoint3d PointOfElbow(const PipeElement& elbow, double angle)
{
    const RyGeVector3d reference = ToRyGeVector3d(elbow.refDirection).normalized();
    // Makes positive angles counterclockwise about the axis. With axis z and reference x, -90
    // degrees lies on the negative y side.
    const RyGeVector3d across = ToRyGeVector3d(elbow.vector).normalized().crossProduct(reference);
    return ToRyGePoint3d(elbow.point) +
           elbow.bendRadius * (std::cos(angle) * reference + std::sin(angle) * across);
}

}  // namespace Norvane::Ko::detail
