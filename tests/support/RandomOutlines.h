/*
 * Makes random planar curves for tests. Most builders take their points from `corners`, which goes
 * around the origin at rising angles, and join them by segments, arcs or splines; `ellipse` draws
 * its shape directly. All draws come from one engine, so a curve depends on the seed and on
 * everything drawn before it, and a further draw anywhere changes all later curves. The caller
 * owns the curve it gets.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <random>

#include "norvane/geometry/arcs/Arcs.h"
#include "norvane/geometry/composite/RyGeImpCompositeCurve3d.h"
#include "norvane/geometry/lines/Lines.h"
#include "norvane/geometry/splines/RyGeImpNurbCurve3d.h"
#include "norvane/geometry/splines/RyGeImpPolyline3d.h"

/// Curves of all classes in the plane z = 0, about 10 across, that run around the origin counterclockwise
/// without crossing themselves. An open one ends before it is around.
struct RandomOutlines {
    using Curve = std::unique_ptr<RyGeImpCurve3d>;

    std::mt19937 engine;

    double between(double low, double high)
    {
        return std::uniform_real_distribution<double>(low, high)(engine);
    }

    /// Corners of a star. A closed one ends where it begins.
    std::vector<RyGePoint3d> corners(int count, bool isClosed)
    {
        // An open one covers 90 to 288 degrees.
        const double turn = (isClosed ? 2.0 : between(0.5, 1.6)) * std::numbers::pi;
        std::vector<RyGePoint3d> points;
        for (int i = 0; i < count; ++i) {
            // The shift stays below a whole step, so the angles rise by at least 0.3 of a step. Of
            // 10 corners of a closed star, number 3 lies between 108 and 133.2 degrees and number
            // 4 not before 144.
            const double angle = turn * (i + between(0.0, 0.7)) / count, radius = between(1.5, 5.0);
            points.push_back({radius * std::cos(angle), radius * std::sin(angle), 0.0});
        }
        // Closed ones therefore have `count` + 1 points.
        if (isClosed) points.push_back(points.front());
        return points;
    }

    Curve polyline(bool isClosed)
    {
        // The count loses its fraction: 4 to 14 corners.
        return std::make_unique<RyGeImpPolyline3d>(corners(between(4, 15), isClosed));
    }

    /// Segments whose corners are rounded, some of them.
    Curve roundedPolygon(bool isClosed)
    {
        const std::vector<RyGePoint3d> points = corners(between(4, 10), isClosed);
        auto result = std::make_unique<RyGeImpCompositeCurve3d>();
        RyGePoint3d from = points.front();
        for (std::size_t i = 1; i < points.size(); ++i) {
            const RyGePoint3d corner = points[i];
            // The last point has no next one to turn towards, so it stays sharp, as does about
            // every third of the others.
            if (i + 1 == points.size() || engine() % 3 == 0) {
                result->append(RyGeSegment3d(from, corner));
                from = corner;
                continue;
            }
            const RyGeVector3d in = (corner - from).normalized(), out = (points[i + 1] - corner).normalized();
            // `from` may be the end of the arc before. Taking less than half of what is left keeps
            // two arcs on one side apart.
            const double room = 0.45 * std::min(corner.distanceTo(from), corner.distanceTo(points[i + 1]));
            // Half the angle of the turn, positive to the left. An arc that touches both sides has
            // cut = radius * tan(half): for a right angle the tangent is 1, and the radius equals
            // the cut.
            const double half = 0.5 * std::atan2(in.crossProduct(out).z, in.dotProduct(out));
            const double cut = between(0.1, 1.0) * room, radius = cut / std::abs(std::tan(half));
            // The axis points down for a turn to the right, so that the arc always runs forwards
            // and `inward` points to its centre.
            const RyGeVector3d axis = {0.0, 0.0, half > 0.0 ? 1.0 : -1.0}, inward = axis.crossProduct(in);
            const RyGePoint3d start = corner - cut * in;
            result->append(RyGeSegment3d(from, start));
            result->append(
                RyGeCircularArc3d(start + radius * inward, axis, -inward, radius, 0.0, 2.0 * std::abs(half)));
            from = corner + cut * out;
        }
        return result;
    }

    /// Of degree 3. A closed one goes on smoothly at its seam.
    Curve spline(bool isClosed)
    {
        std::vector<RyGePoint3d> points = corners(between(6, 14), false);
        if (isClosed) {
            // Drawn afresh, with the first point again at the end, and one knot for each point.
            points = corners(between(6, 14), true);
            std::vector<double> knots;
            for (std::size_t i = 0; i < points.size(); ++i)
                knots.push_back(static_cast<double>(i));
            return std::make_unique<RyGeImpNurbCurve3d>(3, RyGeKnotVector(knots), points);
        }
        // Four equal knots at each end make it begin and end at its outer points. 6 points give 0
        // 0 0 0 1 2 3 3 3 3, which is points + degree + 1 = 10 knots.
        std::vector<double> knots = {0.0, 0.0, 0.0};
        for (std::size_t i = 0; i + 2 < points.size(); ++i)
            knots.push_back(static_cast<double>(i));
        knots.insert(knots.end(), 3, knots.back());
        return std::make_unique<RyGeImpNurbCurve3d>(3, RyGeKnotVector(knots), points);
    }

    /// Bezier curves that meet at corners.
    Curve splineWithCorners(bool isClosed)
    {
        const std::vector<RyGePoint3d> points = corners(between(3, 7), isClosed);
        auto result = std::make_unique<RyGeImpCompositeCurve3d>();
        for (std::size_t i = 1; i < points.size(); ++i) {
            // `left` is as long as `way`, so the inner controls lie up to a fifth of the chord
            // beside it.
            const RyGeVector3d way = points[i] - points[i - 1],
                               left = RyGeVector3d{0, 0, 1}.crossProduct(way);
            const RyGePoint3d controls[] = {
                points[i - 1], points[i - 1] + (between(0.2, 0.4) * way + between(-0.2, 0.2) * left),
                points[i - 1] + (between(0.6, 0.8) * way + between(-0.2, 0.2) * left), points[i]};
            result->append(RyGeImpNurbCurve3d(controls));
        }
        return result;
    }

    Curve ellipse(bool isClosed)
    {
        const double from = between(0.0, 6.0);
        // An open one covers at most 6 radians, less than a full turn.
        return std::make_unique<RyGeImpEllipArc3d>(
            RyGePoint3d{}, RyGeVector3d{1, 0, 0}, RyGeVector3d{0, 1, 0}, between(2.0, 5.0), between(0.5, 5.0),
            from, from + (isClosed ? 2.0 * std::numbers::pi : between(1.0, 6.0)));
    }
};
