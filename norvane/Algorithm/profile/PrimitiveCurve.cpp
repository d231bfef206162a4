/*
 * Keeps the lines and arcs of a plane profile as a carrier, an infinite line or a full circle,
 * together with the two ends of the piece on it. Each end is held twice, as a point and as a
 * parameter or angle, and both are updated together. A point set from outside is stored as given,
 * while its parameter is that of the nearest place on the carrier, so the two may differ. Records
 * are made from the carrier values, not from the stored points.
 */
#include "norvane/Algorithm/profile/PrimitiveCurve.h"

#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

#include "norvane/core/fitting/ArcRange.h"
#include "norvane/core/fitting/CircleFit2d.h"
#include "norvane/core/fitting/LineFit2d.h"

using namespace Norvane::Ko;

namespace {

RyGeVector2d DirectionFromTo(const RyGePoint2d& a, const RyGePoint2d& b)
{
    RyGeVector2d direction = b - a;
    return direction.normalizeInPlace();
}

}  // namespace

// Members are initialised in the order of their declaration, so `origin_` and `direction_` are
// ready when `ParameterOf(b)` reads them; declaring them behind the parameters would break that.
// From (1, 1) to (4, 5) the direction is (0.6, 0.8) and the end parameter 5.
LinePrimitive::LinePrimitive(const RyGePoint2d& a, const RyGePoint2d& b)
    : origin_(a), direction_(DirectionFromTo(a, b)), startParameter_(0.0), endParameter_(ParameterOf(b))
{
    startPoint = a;
    endPoint = b;
}

LinePrimitive::LinePrimitive(const RyGePoint2d& origin, const RyGeVector2d& unitDirection,
                             double startParameter, double endParameter)
    : origin_(origin), direction_(unitDirection), startParameter_(startParameter), endParameter_(endParameter)
{
    startPoint = PointAt(startParameter);
    endPoint = PointAt(endParameter);
}

std::unique_ptr<LinePrimitive> LinePrimitive::LSFit(std::span<const RyGePoint2d> points)
{
    constexpr double anyDistance = std::numeric_limits<double>::infinity();
    RyGePoint2d origin;
    RyGeVector2d direction;
    double start = 0.0, end = 0.0;
    if (!detail::FitLineSegment2d(points, origin, direction, start, end, anyDistance)) return nullptr;
    return std::make_unique<LinePrimitive>(origin, direction, start, end);
}

void LinePrimitive::SetStartPoint(const RyGePoint2d& p)
{
    startPoint = p;
    startParameter_ = ParameterOf(p);
}

void LinePrimitive::SetEndPoint(const RyGePoint2d& p)
{
    endPoint = p;
    endParameter_ = ParameterOf(p);
}

void LinePrimitive::Reverse()
{
    std::swap(startPoint, endPoint);
    std::swap(startParameter_, endParameter_);
}

// The cross product with a unit vector is the distance itself, so there is no division; a
// direction of another length would scale it.
double LinePrimitive::Distance(const RyGePoint2d& p) const
{
    const RyGeVector2d d = p - origin_;
    return std::abs(d.x * direction_.y - d.y * direction_.x);
}

CurveRecord2d LinePrimitive::Record() const
{
    const RyGePoint2d start = PointAt(startParameter_), end = PointAt(endParameter_);
    return {CurveRecord2d::line, start.x, start.y, end.x, end.y, 0.0, 0};
}

ArcPrimitive::ArcPrimitive(const RyGePoint2d& centre, double radius, double startAngle, double endAngle)
    : centre_(centre), radius_(radius), startAngle_(startAngle), endAngle_(endAngle)
{
    startPoint = centre + radius * RyGeVector2d{std::cos(startAngle), std::sin(startAngle)};
    endPoint = centre + radius * RyGeVector2d{std::cos(endAngle), std::sin(endAngle)};
}

std::unique_ptr<ArcPrimitive> ArcPrimitive::LSFit(std::span<const RyGePoint2d> points)
{
    RyGePoint2d centre;
    double radius = 0.0;
    if (!detail::FitCircle2d(points, centre, radius)) return nullptr;
    const auto range = detail::EstimateArcAngleRange(points, centre, radius, true);
    if (!range) return nullptr;
    return std::make_unique<ArcPrimitive>(centre, radius, range->start, range->end);
}

double ArcPrimitive::AngleOf(const RyGePoint2d& p) const
{
    // `atan2` answers from -pi to pi; negative angles get a full turn more, so that -pi/2 becomes
    // 3 pi/2.
    const double angle = std::atan2(p.y - centre_.y, p.x - centre_.x);
    return angle < 0.0 ? angle + 2.0 * std::numbers::pi : angle;
}

void ArcPrimitive::SetStartPoint(const RyGePoint2d& p)
{
    startPoint = p;
    startAngle_ = AngleOf(p);
}

void ArcPrimitive::SetEndPoint(const RyGePoint2d& p)
{
    endPoint = p;
    endAngle_ = AngleOf(p);
}

void ArcPrimitive::Reverse()
{
    std::swap(startPoint, endPoint);
    std::swap(startAngle_, endAngle_);
    counterclockwise_ = !counterclockwise_;
}

double ArcPrimitive::Length() const
{
    // An arc that passes the x axis ends at a smaller angle than it starts: from 3 pi/2 to pi/2
    // the difference is -pi, and a turn more makes it pi. Equal angles give no length.
    const double sweep = endAngle_ - startAngle_;
    return (sweep < 0.0 ? sweep + 2.0 * std::numbers::pi : sweep) * radius_;
}

CurveRecord2d ArcPrimitive::Record() const
{
    return {CurveRecord2d::arc,
            centre_.x,
            centre_.y,
            startAngle_,
            endAngle_,
            radius_,
            static_cast<unsigned char>(counterclockwise_)};
}
