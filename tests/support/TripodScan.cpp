#include "tests/support/TripodScan.h"

#include <cmath>
#include <cstddef>
#include <numbers>

#include "norvane/core/data/ValueConversions.h"

TripodScan::TripodScan(double noise, unsigned seed) : random_(seed), noise_(noise) {}

int TripodScan::addRectangle(const RyGePoint3d& corner, const RyGeVector3d& side1, const RyGeVector3d& side2)
{
    surfaces_.push_back({corner, side1, side2, 0.0, {}});
    return static_cast<int>(surfaces_.size()) - 1;
}

void TripodScan::cutOpening(int rectangle, const RyGePoint2d& from, const RyGePoint2d& to)
{
    surfaces_[static_cast<std::size_t>(rectangle)].openings.insert(
        surfaces_[static_cast<std::size_t>(rectangle)].openings.end(), {from, to});
}

int TripodScan::addCylinder(const RyGePoint3d& base, const RyGeVector3d& axis, double radius)
{
    surfaces_.push_back({base, axis, {}, radius, {}});
    return static_cast<int>(surfaces_.size()) - 1;
}

int TripodScan::addBox(const RyGePoint3d& low, const RyGePoint3d& high)
{
    const RyGeVector3d x = {high.x - low.x, 0, 0}, y = {0, high.y - low.y, 0}, z = {0, 0, high.z - low.z};
    const int first = addRectangle(low, y, z);
    addRectangle(low + x, y, z);
    addRectangle(low, x, z);
    addRectangle(low + y, x, z);
    addRectangle(low, x, y);
    addRectangle(low + z, x, y);
    return first;
}

void TripodScan::takeFrom(const RyGePoint3d& station, double step)
{
    constexpr double pi = std::numbers::pi, lowest = -pi / 3.0;
    for (double height = lowest; height < pi / 2.0; height += step) {
        for (double turn = 0.5 * step; turn < 2.0 * pi; turn += step) {
            const RyGeVector3d ray = {std::cos(height) * std::cos(turn), std::cos(height) * std::sin(turn),
                                      std::sin(height)};
            double nearest = nothing;
            int label = 0;
            for (std::size_t i = 0; i < surfaces_.size(); ++i) {
                const double distance = surfaces_[i].distanceAlong(station, ray);
                if (!(distance < nearest)) continue;
                nearest = distance;
                label = static_cast<int>(i);
            }
            if (nearest == nothing) continue;
            points_.push_back(station + (nearest + noise_ * deviation_(random_)) * ray);
            labels_.push_back(label);
        }
    }
}

std::vector<Norvane::Ko::Point3d> TripodScan::hostPoints() const
{
    return Norvane::Ko::ToPoint3dVector(points_);
}

/// The way of a ray to the surface; `nothing` where it misses.
double TripodScan::Surface::distanceAlong(const RyGePoint3d& station, const RyGeVector3d& ray) const
{
    constexpr double nearest = 1e-6;
    if (radius > 0.0) {
        const double height = side1.length();
        const RyGeVector3d axis = 1.0 / height * side1, from = station - start;
        const RyGeVector3d across = ray - ray.dotProduct(axis) * axis;
        const RyGeVector3d off = from - from.dotProduct(axis) * axis;
        const double a = across.lengthSquared(), b = across.dotProduct(off);
        const double root = b * b - a * (off.lengthSquared() - radius * radius);
        if (!(a > 0.0) || root < 0.0) return nothing;
        for (const double sign : {-1.0, 1.0}) {
            const double distance = (sign * std::sqrt(root) - b) / a;
            const double place = (from + distance * ray).dotProduct(axis);
            if (distance > nearest && place >= 0.0 && place <= height) return distance;
        }
        return nothing;
    }
    const RyGeVector3d normal = side1.crossProduct(side2);
    const double distance = normal.dotProduct(start - station) / normal.dotProduct(ray);
    if (!(distance > nearest) || !std::isfinite(distance)) return nothing;
    const RyGeVector3d hit = station + distance * ray - start;
    const double u = hit.dotProduct(side1) / side1.lengthSquared();
    const double v = hit.dotProduct(side2) / side2.lengthSquared();
    if (!(u >= 0.0 && u <= 1.0 && v >= 0.0 && v <= 1.0)) return nothing;
    for (std::size_t i = 0; i + 1 < openings.size(); i += 2) {
        const RyGePoint2d &from = openings[i], &to = openings[i + 1];
        if (u > from.x && u < to.x && v > from.y && v < to.y) return nothing;
    }
    return distance;
}
