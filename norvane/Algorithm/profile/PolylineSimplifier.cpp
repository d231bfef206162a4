#include "norvane/Algorithm/profile/PolylineSimplifier.h"

#include <cmath>

namespace hull {

namespace {

/// The inner point farthest from the chord of a stretch, if it is farther than allowed; else null.
const RyGePoint2d* SplitPoint(const RyGePoint2d* first, const RyGePoint2d* last, double tolerance)
{
    const RyGeVector2d chord = *last - *first;
    const RyGePoint2d* farthest = nullptr;
    double largest = 0.0;  // distance times the length of the chord
    for (const RyGePoint2d* p = first + 1; p < last; ++p) {
        const RyGeVector2d d = *p - *first;
        const double measure = std::abs(chord.x * d.y - chord.y * d.x);
        if (measure <= largest) continue;
        largest = measure;
        farthest = p;
    }
    return largest * largest > chord.lengthSquared() * tolerance ? farthest : nullptr;
}

}  // namespace

bool PolylineSimplifier::DP()
{
    constexpr double coincidence = 4.930380657631324e-32;
    keys.clear();
    if (points.size() < 2) return false;
    const RyGePoint2d *first = &points.front(), *last = &points.back();
    if ((*last - *first).lengthSquared() < coincidence)
        throw L"PolylineSimplifier::DP failed: Start and end points are equal or at a distance < epsilon\n";

    keys.push_back(first);
    std::vector<const RyGePoint2d*> stretchEnds = {last};
    while (!stretchEnds.empty()) {
        const RyGePoint2d* end = stretchEnds.back();
        if (const RyGePoint2d* split = SplitPoint(keys.back(), end, tolerance)) {
            stretchEnds.push_back(split);
        } else {
            keys.push_back(end);
            stretchEnds.pop_back();
        }
    }
    return true;
}

}  // namespace hull
