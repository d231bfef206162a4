/*
 * Casts rays from a station at equal angles through the surfaces of the World and keeps a point
 * and a label for each ray that hits one.
 */
#include "tests/support/TripodScan.h"

#include <cmath>
#include <cstddef>
#include <numbers>

#include "norvane/core/data/ValueConversions.h"

TripodScan::TripodScan(double noise, unsigned seed) : random_(seed), noise_(noise) {}

void TripodScan::takeFrom(const RyGePoint3d& station, double step)
{
    constexpr double pi = std::numbers::pi, lowest = -pi / 3.0;
    for (double height = lowest; height < pi / 2.0; height += step) {
        for (double turn = 0.5 * step; turn < 2.0 * pi; turn += step) {
            const RyGeVector3d ray = {std::cos(height) * std::cos(turn), std::cos(height) * std::sin(turn),
                                      std::sin(height)};
            const Hit found = hit(station, ray);
            if (found.label == nothing) continue;
            // The noise moves a point along its ray only. Both lists grow together, so an index
            // means the same point in each.
            points_.push_back(station + (found.distance + noise_ * deviation_(random_)) * ray);
            labels_.push_back(found.label);
        }
    }
}

std::vector<Norvane::Ko::Point3d> TripodScan::hostPoints() const
{
    return Norvane::Ko::ToPoint3dVector(points_);
}
