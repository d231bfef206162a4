/*
 * Lays a pipe piece by piece, adds it to a scene as surfaces, and makes disturbed straight pieces
 * from it. Position and direction move on with each call, so a piece starts where the last one
 * ended. Both kinds of piece share one record, in which vector is the end point of a straight
 * piece but the axis of an elbow. StartOf and EndOf hide that difference.
 */
#include "tests/support/PipeRoute.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "norvane/core/data/ValueConversions.h"

namespace Norvane::Ko {

namespace {

RyGePoint3d PointAt(const PipeElement& elbow, double angle)
{
    const RyGeVector3d r = ToRyGeVector3d(elbow.refDirection);
    const RyGeVector3d across = ToRyGeVector3d(elbow.vector).crossProduct(r);
    return ToRyGePoint3d(elbow.point) + elbow.bendRadius * (std::cos(angle) * r + std::sin(angle) * across);
}

}  // namespace

RyGePoint3d StartOf(const PipeElement& element)
{
    return element.kind == PipeElement::elbow ? PointAt(element, element.startAngle)
                                              : ToRyGePoint3d(element.point);
}

RyGePoint3d EndOf(const PipeElement& element)
{
    return element.kind == PipeElement::elbow ? PointAt(element, element.endAngle)
                                              : RyGeOrigin3d + ToRyGeVector3d(element.vector);
}

PipeRoute& PipeRoute::straight(double length)
{
    PipeElement& piece = pipe_.elements.emplace_back();
    piece.kind = PipeElement::straight;
    piece.radius = radius_;
    piece.point = ToPoint3d(position_);
    // Moved between the two assignments, so that point gets the old position and vector the new
    // one.
    position_ += length * direction_;
    piece.vector = ToVector3d(position_.asVector());
    return *this;
}

PipeRoute& PipeRoute::bend(const RyGeVector3d& towards, double bendRadius)
{
    // From the origin along x, a bend towards y with radius 1 has the normal z, outward -y and the
    // centre (0, 1, 0), and ends at (1, 1, 0) after 90 degrees. A direction parallel to the
    // present one gives no normal and can't be used.
    const RyGeVector3d next = towards.normalized(), normal = direction_.crossProduct(next).normalized();
    const RyGeVector3d outward = direction_.crossProduct(normal);
    const RyGePoint3d centre = position_ - bendRadius * outward;
    PipeElement& elbow = pipe_.elements.emplace_back();
    elbow.kind = PipeElement::elbow;
    elbow.radius = radius_;
    elbow.point = ToPoint3d(centre);
    elbow.vector = ToVector3d(normal);
    elbow.refDirection = ToVector3d(outward);
    elbow.endAngle = std::acos(direction_.dotProduct(next));
    elbow.bendRadius = bendRadius;
    // EndOf reads the angle and the radius, so both must be set by now.
    position_ = EndOf(elbow);
    direction_ = next;
    return *this;
}

void PipeRoute::addTo(Scene& scene) const
{
    for (const PipeElement& element : pipe_.elements) {
        if (element.kind == PipeElement::straight) {
            scene.addCylinder(StartOf(element), EndOf(element) - StartOf(element), element.radius);
        } else {
            scene.addTorus(ToRyGePoint3d(element.point), ToRyGeVector3d(element.vector),
                           element.bendRadius * ToRyGeVector3d(element.refDirection), element.radius,
                           element.endAngle);
        }
    }
}

Pipe MeasuredPieces(const Pipe& pipe, double error, unsigned seed)
{
    std::mt19937 random(seed);
    std::normal_distribution<double> deviation;
    const auto moved = [&](const RyGePoint3d& p) {
        return p + error * RyGeVector3d{deviation(random), deviation(random), deviation(random)};
    };
    Pipe measured;
    for (const PipeElement& element : pipe.elements) {
        if (element.kind != PipeElement::straight) continue;
        RyGePoint3d start = moved(StartOf(element)), end = moved(EndOf(element));
        // Half of the pieces run backwards and the order is mixed below, so neither tells how the
        // pipe runs.
        if (random() % 2 == 0) std::swap(start, end);
        PipeElement piece = element;
        piece.point = ToPoint3d(start);
        piece.vector = ToVector3d(end.asVector());
        piece.radius += 0.2 * error * deviation(random);
        measured.elements.push_back(piece);
    }
    std::ranges::shuffle(measured.elements, random);
    return measured;
}

}  // namespace Norvane::Ko
